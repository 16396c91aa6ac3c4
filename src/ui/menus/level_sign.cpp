#include "ui/menus/level_sign.h"

#include "game/common/level_difficulty.h"
#include "ui/kit/screen_gui.h"
#include "ui/menus/map_selector.h"

namespace treadline {

void MainMenuLevelButton::Setup(MapSelectorController& controller, int levelIndex) {
  controller_ = controller;
  Text->text.Set(std::to_string(levelIndex + 1));
  clicked.Keep([this, levelIndex] { controller_->OnMapPressed(levelIndex); });
}

void MainMenuLevelButton::SetState(StateEnum state) {
  State = state;
  Text->Owner().SetActive(state != StateEnum::Disabled);  // a lock hangs in its place
  if (state == StateEnum::Selected) {
    Background->sprite = SelectedBackground;
    return;
  }
  Background->sprite = state == StateEnum::Enabled ? EnabledBackground : DisabledBackground;
  SetDifficulty({});
  if (state == StateEnum::Disabled)
    for (const Ref<Image>& star : Stars) star->Owner().SetActive(false);
}

void MainMenuLevelButton::SetStarCount(int value) {
  for (size_t i = 0; i < Stars.size(); ++i) {
    Stars[i]->Owner().SetActive(true);
    Stars[i]->sprite = static_cast<int>(i) < value ? EarnedStar : EmptyStar;
  }
  IsUnlocked = true;
}

void MainMenuLevelButton::SetDifficulty(std::optional<LevelDifficultyEnum> difficulty) {
  DifficultyText->Owner().SetActive(difficulty.has_value());
  if (!difficulty) return;
  DifficultyText->text.Set(LevelDifficultyUtility::Label(*difficulty));
  DifficultyText->text.style.color = LevelDifficultyUtility::Color(*difficulty);
}

/// Sideways along the road; up and down to the buttons at the edge of the screen.
bool MainMenuLevelButton::OnMove(Vec2 direction) {
  if (direction.x != 0)
    controller_->Step(direction.x > 0 ? 1 : -1);
  else
    SelectForKeys(direction.y < 0 ? controller_->PlayButton : controller_->BackButton);
  return true;
}

}  // namespace treadline
