#pragma once

#include <optional>
#include <string>

#include "components/prelude.h"
#include "core/random.h"
#include "players/hands.h"
#include "players/person.h"

namespace treadline {

/// How a run went.
struct RunResult {
  bool isWon = false;
  float seconds = 0, damageTaken = 0;
  int stars = 0, shots = 0, hits = 0;
  float x = 0;  // where it ended
  /// "won 92.4 s, 85 damage, 2 stars, 24 shots, 18 hits"
  std::string ToString() const;
};

/// How well a level is played: by a gunner that hardly misses, by a person that errs and reacts late, by a masher that
/// only holds "forward" and taps "fire", or by a bystander that never fires, gives each enemy time to act, and drives
/// on.
enum class Player : uint8_t { Gunner, Person, Masher, Bystander };

/// Plays a level: drives on, stops when an enemy is in reach, aims at the nearest, and
/// repairs while no enemy shoots.
class Autoplay {
 public:
  explicit Autoplay(Universe& worlds, Player player = Player::Gunner, PlayerDevice device = Device::Gamepad,
                    const Person& person = People.front(), uint64_t luck = 0);
  /// After every frame, until there is a result.
  void Play();
  void LetGo() { device_.LetGo(); }
  const std::optional<RunResult>& Result() const { return result_; }
  /// The nearest enemy on the way that can be hurt.
  static Entity FindEnemy(const World& level, float x);
  /// The same, or a mine or the scenery of a goal that stands before it.
  static Entity FindTarget(const World& level, float x);

 private:
  void Watch(const World& level);
  void End(bool isWon, int stars);
  Hands Decide(Entity tank);
  Entity ChooseTarget(Entity tank, Entity nearest);
  Entity ChooseEnemy(float x);
  float ReachFor(Entity enemy) const;
  void ChooseZone();
  Hands Fight(Entity tank, Entity enemy);
  Hands Travel(Entity tank);
  Hands Mash(Entity tank);
  Hands StandBy(Entity tank);
  void TapLaunchers(Hands& hands);
  void HideFromBombers(Entity tank, Hands& hands);
  void CallShells(Entity tank, Hands& hands);
  void HelpBuddy(Entity tank, bool hasEnemy, Hands& hands);
  void Meet(Entity enemy);
  bool IsLeftToArmour();
  bool NeedsRoom(float delta);
  bool FiresInVain(Entity enemy);
  bool LetsGo(Entity tank, Entity enemy);
  void SayNo();
  void Move(const Hands& hands);

  Universe& worlds_;
  Player player_;
  PlayerDevice device_;
  Person person_;
  core::Random dice_;
  World level_;
  ecs::Subscription won_, died_;
  std::optional<RunResult> result_;
  Hands last_;
  float seconds_ = 0, x_ = 0, stuckSeconds_ = 0, pushSeconds_ = 0;
  float untilThought_ = 0, loadedSeconds_ = 0, metAt_ = 0;
  std::optional<float> wantedAngle_;  // of the barrel against the hull
  Entity target_;
  float harmedAt_ = 0, itsHP_ = 0;       // the target's
  float misjudgement_ = 0, spread_ = 0;  // degrees; each shot teaches
  float untilSeen_ = 0, markSeconds_ = 0, huntedSeconds_ = 0, shellsFall_ = 0, untilForward_ = 0,
        untilChange_ = 0;  // of shells
  int frames_ = 0, retreats_ = 0, framesOfNo_ = 0;
  bool isLeft_ = false, isEnemyOpen_ = false, hidesInSmoke_ = false, ignoresBombers_ = false, aimsAtBest_ = false;
};

}  // namespace treadline
