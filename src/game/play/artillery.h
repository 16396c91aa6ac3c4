#pragma once

#include <span>
#include <vector>

#include "authoring/entity_listener.h"
#include "authoring/guide_lines.h"
#include "components/prelude.h"
#include "core/random.h"
#include "engine/scene.h"

namespace treadline {

/// A salvo that waits in a level until the player passes, or that he calls himself. Ranges are drawn from anew for each
/// shell.
class ArtilleryStrike final : public Component, public IEntityListener, public IGuideLines {
 public:
  float BombAngle = 0;  // degrees: 0 falls straight down, more slants to the right
  float BombSpeed = 30;
  bool UsePercentageDamage = false, UseTargetMaxHPDamage = false;
  Vec2 BombDamage{}, BombPercentageDamage{};  // the latter of the player's full hit points
  float TargetMaxHPDamageFraction = 0;
  float DelayBetweenBombs = 0, Delay = 0, WarningIconStep = 0.05f;
  Vec2 BackwardDistanceBetweenBombs{}, ForwardDistanceBetweenBombs{};
  int BackwardBombCount = 0, ForwardBombCount = 0;
  std::vector<float> ShellOffsets;  // instead of a pattern
  float RadioStartOffset = 0, RadioLastBombPastEdge = 0;

  void OnLinkEntity(Entity entity) override { entity.Set<ArtilleryStrike>(*this); }
  /// Where its shells will fall, at their closest.
  void DrawGuideLines() const override;
};

/// One falling shell, and the sign on the ground where it will land.
class ArtilleryBomb final : public Component, public IEntityListener {
 public:
  Vec2 Direction{};
  float Speed = 0, Delay = 0, WarningIconDelay = 0;
  Ref<Object> WarningIcon;

  void OnLinkEntity(Entity entity) override;
  /// One frame of its way.
  void OnUpdate(float seconds);

 private:
  void Destroyed() override;
  Entity entity_;
};

class ArtilleryStrikeUtility {
 public:
  /// Places of the shells for a salvo up to beyond an edge, the first at 0.
  static std::vector<float> GetBombOffsets(float start, float edge, float past, Vec2 spacing, Random& dice);
  /// How far from the middle a shell lies on its side: 0 in the middle, then 1, 2, 3.
  static int GetShellOrder(std::span<const float> offsets, size_t index);
  /// How many moments come before this one; shells that land together share one.
  static int GetLandingRank(std::span<const float> delays, size_t index);
};

}  // namespace treadline
