#pragma once

#include <functional>
#include <string>

#include "authoring/entity_initializer.h"
#include "engine/ui.h"

namespace engine {
class InputAction;
}

namespace treadline {

/// A button of the running game. Arrow keys and sticks never get to it, since they belong to the tank; it may have a
/// key of its own instead.
class TouchButton final : public Button {
 public:
  /// The action of the map "Hud" that does the same; empty for none.
  explicit TouchButton(std::string action = {});
  /// True when it is pressed, false when it is let go or taken away.
  Signal<bool> held;
  /// Its key is heard while the game stands, too, but not through another screen.
  bool worksInPause = false;
  /// Whether its key does something now.
  bool HearsKey() const;
  bool IsHeld() const { return finger_ || key_; }

  uint16_t Handles() const override { return Button::Handles() | UiEvent::Down | UiEvent::Up; }
  void OnPointer(PointerEvent&) override;
  void Created() override;
  void Disabled() override;
  void OnFrame() override;

 private:
  void Press(bool& by, bool down);
  std::string actionName_;
  InputAction* action_ = nullptr;
  bool finger_ = false, key_ = false;
};

/// Tells when the button beside it begins to be held and when that ends, by finger or key.
class PointerHoldForwarder final : public Component {
 public:
  std::function<void()> OnHoldStarted, OnHoldEnded;
  void Created() override;
};

/// A click on the button beside it is heard.
class ButtonClickSoundBehaviour final : public WorldAuthoringBehaviour {
 public:
  void Created() override;
  void OnButtonClick();
};

/// Grows and shrinks to be noticed.
class UIPulsing : public Component {
 public:
  float Amp = 0.05f, Speed = 3;  // share of the size; radians a second
  bool Unscaled = false;
  bool CanCanvasOverride = false;  // rests while nothing here can be touched
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  void OnFrame() override;

 protected:
  Vec3 original_{1};
};

/// About a given size: for what is created while it still grows.
class KorvathUIPulsing final : public UIPulsing {
 public:
  explicit KorvathUIPulsing(Vec3 referenceSize = Vec3(1)) : ReferenceSize(referenceSize) {}
  const Vec3 ReferenceSize;
  void Created() override { original_ = ReferenceSize; }
};

}  // namespace treadline
