#pragma once

#include "authoring/entity_listener.h"
#include "engine/drawables.h"

namespace treadline {

/// The icon on a tank with broken tracks, in a ring that empties while they are repaired.
class CaterpillarIndicator final : public Component, public IEntityListener {
 public:
  static void Build(Object& root);
  Ref<SpriteDrawable> Icon;
  Ref<MeshDrawable> Ring;
  Color RepairFlashColor{1, .55f, .55f, 1};
  float RepairFlashFrequency = 1.2f;

  void Created() override { Hide(); }
  void Show();
  void Hide();
  void SetProgress(float progress);
  /// The ring flashes during a repair.
  void SetRepairing(bool repairing);
  /// Moves icon and ring from their usual position at the tracks to another one in the world.
  void MoveTo(Vec3 position);
  void OnLinkEntity(Entity entity) override { entity.Set<CaterpillarIndicator>(Ref<CaterpillarIndicator>(this)); }
  void OnFrame() override;

 private:
  bool isRepairing_ = false;
  float flashTime_ = 0;
  Color ringColor_;  // while the ring doesn't flash
};

}  // namespace treadline
