#pragma once

#include <functional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "components/prelude.h"
#include "players/ui_navigator.h"

namespace treadline {

struct DamageEvent;

/// Reports whatever would annoy a player in fights and on screens: each complaint once per scene.
class AnnoyanceDetector {
 public:
  explicit AnnoyanceDetector(std::function<void(const std::string&)> complain) : complain_(std::move(complain)) {}
  /// Call after every frame. Complains if errors were logged since the last call; the first call counts all before it.
  void WatchLog();
  /// Call after every frame of a fight.
  void Watch(const World& level);
  /// Call after every frame. Complains if a popup is dismissed before the player could notice it. Returns true when a
  /// popup has appeared that the player didn't request.
  bool WatchScreens(const World& level);
  /// Call at intervals with keys and gamepads. Complains if no visible button is selected for a second.
  void CheckSelection(const std::vector<VisibleButton>& seen, float seconds);
  /// Whether no button is selected, but one may still be within that second.
  bool AwaitsSelection() const { return unselectedSeconds_ > 0 && unselectedSeconds_ <= MaxUnselectedSeconds; }
  /// Call at the end of each run. Complains about a level that takes far more tries than the levels before.
  void CountRun(bool isWon);

 private:
  /// A popup, or the screen after a victory or defeat.
  struct Screen {
    Ref<Component> gui;
    double shownAt = 0;
    float pressDelay = 0;  // seconds in which it should ignore presses; 0 once it was dismissed
    bool isVisible = false;
    std::vector<Signal<>::Connection> buttons{};
  };
  static constexpr float MaxUnselectedSeconds = 1;
  void FindScreens();
  void OnOpened(Screen& screen);
  void OnPressedOrClosed(Screen& screen);
  void StartLevel(const World& level);
  void OnShot(Entity shooter);
  void OnRocket(Entity soldier);
  void OnDamage(const DamageEvent& hit);
  void WatchLaunchers(float seconds);
  void WatchTank(float seconds);
  void WatchAngle(const Object& hull, float seconds);
  void WatchProgress(Entity tank, float seconds);
  void WatchTutorialText(float seconds);
  /// Complains, unless it has reported the same problem in this scene before.
  void Report(const std::string& problem, const std::string& details = {});

  std::function<void(const std::string&)> complain_;
  std::set<std::string> reported_;
  World level_, screensLevel_;
  std::vector<Screen> screens_;
  ecs::Subscription shots_, hits_;
  /// For each rocket soldier, how long his marker has been visible since he appeared or fired.
  std::unordered_map<Entity, float> markerSeconds_;
  int loggedErrors_ = 0;
  std::string lastText_;                      // the explanation that was shown in the last frame
  float lastTextSeconds_ = 0;                 // how long it had been visible
  float tankHP_ = 0;                          // before this frame
  float lastMovedX_ = 0, stuckSeconds_ = 0;   // where the tank got stuck, and for how long it has been
  float steepSeconds_ = 0, steepStartY_ = 0;  // how long the tank has been steep, and its height before
  float unselectedSeconds_ = 0;               // for how long no button has been selected although one could be
  int tries_ = 0;
  std::vector<int> triesOfWonLevels_;
};

}  // namespace treadline
