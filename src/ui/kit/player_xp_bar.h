#pragma once

#include <functional>

#include "components/prelude.h"
#include "engine/task.h"
#include "engine/text.h"
#include "game/common/player_xp.h"

namespace treadline {

/// The player's experience: his level, and how much of the next one he has.
class PlayerXpBarGUI final : public Component {
 public:
  Ref<UiRect> Star;  // pops with every level
  Ref<Label> LevelText, ValueText, RewardText;
  Ref<UiRect> Fill;  // as wide as the share of the level that is reached
  Ref<Object> RewardRoot;
  Ref<Button> InfoButton;
  /// Held in the middle of its height, at the side of the corner.
  static PlayerXpBarGUI& Build(Object& parent, Vec2 corner, Vec2 position, float width = 700);

  void SetState(PlayerXpUtility::State state);
  /// The button asks this world for what experience is good for.
  void BindInfo(World simulationWorld);
  /// Fills the bar by what was gained, level by level, and reports the share that is shown so far.
  Task<> PlayGain(PlayerXpUtility::State start, int gained, std::function<void(float)> onProgress, CancelToken token);

 private:
  void SetValue(int xp, int required);
  Task<bool> PlayLevelUp(int level, int fromReward, int toReward, CancelToken token);
};

}  // namespace treadline
