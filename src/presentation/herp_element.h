#pragma once

#include <cstdint>
#include <functional>

#include "authoring/entity_listener.h"
#include "components/prelude.h"
#include "engine/scene.h"
#include "engine/task.h"
#include "engine/ui.h"

namespace treadline {

/// A part of a screen that is told when the screen comes and goes.
struct IGUI {
  virtual ~IGUI() = default;
  virtual void OnShow(Universe& universe) = 0;
  virtual void OnHide(Universe& universe) = 0;
};

/// Where a widget comes from when it is shown, and goes to when it is hidden.
enum class ShowDirection : uint8_t { Scale, Up, Down, Left, Right, Auto_ClosestEdge, Fall, Fade };
bool MovesPosition(ShowDirection direction);

/// Widgets move between a hidden and a shown pose: 0 is hidden, 1 is shown. Where they stand when they are created is
/// the shown one.
class ShownPose : public Component {
 public:
  ShowDirection Direction = ShowDirection::Scale;
  /// A new one counts from the next step of a motion.
  Vec3 VisibleScale{1};
  Vec2 VisiblePosition{};
  /// Seconds from hidden to shown, whatever the game's clock does.
  float Duration = 0.3f;

 protected:
  /// Takes the place where the widget stands as the shown one.
  void TakePose();
  void Apply(float percentage);
  /// One frame towards the target; true when it has arrived.
  bool Step(float target);
  float percentage_ = 0;

 private:
  ShowDirection ClosestEdge() const;
  Ref<UiRect> rect_;
  ShowDirection resolved_ = ShowDirection::Auto_ClosestEdge;
};

/// Shows and hides a screen, a popup or a widget. While it hides, nothing below it can be touched.
class HerpElement : public ShownPose {
 public:
  /// What becoming invisible does to its object.
  enum class StateChange : uint8_t { None, Active, Scale };
  StateChange HerpStateChangeAction = StateChange::Active;

  void Show(bool startFromZero = false) { Detach(ShowAsync(startFromZero), "show"); }
  void Show(std::function<void()> onFinish) { Detach(ShowAsync(false, std::move(onFinish)), "show"); }
  void Hide(std::function<void()> onFinish = {}) { Detach(HideAsync(std::move(onFinish)), "hide"); }
  /// It stays where it is.
  void forceStop();
  /// These end when the motion ended, or another one took its place. A call for what is already on its way
  /// waits with the others, and only the first one's callback is called.
  Task<> ShowAsync(bool startFromZero = false, std::function<void()> onFinish = {});
  Task<> HideAsync(std::function<void()> onFinish = {});
  /// From the start of a show to the end of a hide.
  bool IsVisible() const { return isVisible_; }

  void Created() override;
  void Disabled() override;

 private:
  void Init();
  void ChangeState();
  Task<> Move(float target, std::function<void()> onFinish);
  /// Or is replaced by another one.
  FrameWait UntilMotionEnds();
  Ref<UiGroup> group_;
  float target_ = 0;
  int motion_ = 0;  // counts them: the latest one counts
  bool isMoving_ = false, isVisible_ = false, isReady_ = false;
};

/// The light form for buttons of a level: it only moves.
class GUIAnimator final : public ShownPose, public IEntityListener {
 public:
  explicit GUIAnimator(bool shown = true) : State(shown) {}
  /// Shown from the start.
  bool State;
  void Show() { target_ = 1; }
  void Hide() { target_ = 0; }
  void ForceShow() { Jump(1); }
  void ForceHide() { Jump(0); }
  float Percentage() const { return percentage_; }
  void OnLinkEntity(Entity entity) override { entity.Set<GUIAnimator>(*this); }
  void Created() override;
  void Disabled() override;
  void OnFrame() override;

 private:
  void Jump(float percentage);
  float target_ = 0;
};

/// Lets a widget that only comes and goes follow its screen.
class HerpKorvathBridge final : public Component, public IGUI {
 public:
  void OnShow(Universe&) override { Show(); }
  void OnHide(Universe&) override { Hide(); }
  void Show();
  void Hide();
};

}  // namespace treadline
