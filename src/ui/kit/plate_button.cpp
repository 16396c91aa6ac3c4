#include "ui/kit/plate_button.h"

namespace treadline {

/// Shows the state by the sprite of the plate (`Up`, `Down` or `Off`), the depth of `Face`, and the selection `Frame`.
void PlateButton::StateChanged(State state) {
  constexpr float PressedDepth = 4;
  const bool isPressed = state == State::Pressed;
  if (Image* plate = Owner().Find<Image>()) {
    const std::shared_ptr<Sprite>& enabledSprite = isPressed ? Down : Up;
    plate->sprite = state == State::Disabled ? Off : enabledSprite;
  }
  if (Face) Face->Find<UiRect>()->position = {0, isPressed ? -PressedDepth : 0};
  if (Frame) Frame->SetActive(state == State::Selected);
}

}  // namespace treadline
