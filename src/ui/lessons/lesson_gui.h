#pragma once

#include "authoring/entity_initializer.h"
#include "components/prelude.h"
#include "components/tutorial.h"
#include "data/database/story_list.h"
#include "engine/localization.h"
#include "engine/text.h"
#include "presentation/herp_element.h"

namespace treadline {

/// What the commander says in a lesson, while the game goes on. A press of its button, or beside it on the panel, marks
/// its entity as clicked. While a fight goes on, what fires is for the gun alone.
class TutorialMessageGUI final : public Component,
                                 public IUniverseInitializationCompletedListener,
                                 public PointerTarget {
 public:
  Ref<Image> HeadImage;
  Ref<Label> Text, NameText;
  Ref<HerpElement> Herp;
  Ref<Button> CloseButton;
  static void Build(Object& canvas);

  void Created() override;
  void OnFrame() override;
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void SetSpeaker(const StoryCharacter& character);
  /// Both count from the next `Show`.
  void Draw(const TutorialEntry& entry);
  void Draw(const std::string& text);
  /// A press from an earlier line is forgotten.
  void Show();
  void Hide();
  void SetCloseButtonState(bool isActive);
  void OnCloseButton();
  bool IsClicked() const;
  /// It explains something, and orders nothing.
  bool CanClose() const { return isShown_ && canClose_; }
  /// The mouse has come to it, perhaps on its way to the button. One that was left lying there doesn't count.
  bool IsPointedAt() const;
  uint16_t Handles() const override { return static_cast<uint16_t>(UiEvent::Click); }
  void OnPointer(PointerEvent&) override { CloseButton->clicked(); }

 private:
  void LowerPopups() const;
  Entity entity_;
  Vec2 defaultPosition_{}, place_{};
  bool isShown_ = false;
  float shownSeconds_ = 0;  // for this line
  Vec2 pointerBefore_{};    // where it was when this line came
  bool canClose_ = false;
  TextKey name_, line_;  // no line while it shows another text
  Signal<const Locale&>::Connection language_;
};

/// A hand that shows what to touch, and how. The tip of its finger is the place where it stands.
class PointerGUI final : public Component, public IUniverseInitializationCompletedListener {
 public:
  Ref<Image> Picture;
  static void Build(Object& canvas);

  void OnUniverseInitializationCompleted(Universe& universe) override;
  void OnFrame() override;
  void OnLate() override;
  void Show();
  /// Keys and gamepads have hints of their own instead.
  void ShowToFingers();
  /// It fades where it is.
  void Hide();
  bool StandsAt(const Ref<UiRect>& widget, Vec2 point) const { return widget_ == widget && point_ == point; }
  /// Places count from this point of a widget, wherever it goes: {0, 0} is its lower left corner, {1, 1} its upper
  /// right one. Without a widget they count from the middle of the screen.
  void StandAt(const Ref<UiRect>& widget, Vec2 point = {.5f, .5f});
  void Move(Vec2 place);
  /// At 0 it points down, at -90 to the left.
  void Rotate(float degrees) { Picture->Owner().SetAngle(180 + degrees); }
  /// To and fro until `Stop`: a way takes 1 / speed seconds, and the first one begins at `current`, from 0 to 1.
  void Lerp(Vec2 from, Vec2 to, float current, float speed) { Sweep({from, to, current, speed, false}); }
  /// The same, but it starts slowly and arrives quickly.
  void EaseIn(Vec2 from, Vec2 to, float current, float speed) { Sweep({from, to, current, speed, true}); }
  void Stop() { way_.speed = 0; }

 private:
  struct Way {
    Vec2 from{}, to{};
    float current = 0, speed = 0;
    bool arrivesQuickly = false, returns = false;
  };
  void Sweep(const Way& way);
  void Swing(float seconds);
  void FollowWidget();
  Way way_;
  Ref<UiRect> widget_;
  Vec2 point_{}, origin_{}, place_{};
  float percentage_ = 0;
  bool isShown_ = false, isForFingers_ = false;
};

}  // namespace treadline
