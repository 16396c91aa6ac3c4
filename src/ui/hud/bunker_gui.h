#pragma once

#include <vector>

#include "authoring/entity_listener.h"
#include "components/widgets.h"
#include "engine/drawables.h"

namespace treadline {

/// Shows over a bunker how long its machine gun still reloads: the moment to drive up to it.
class BunkerGUI final : public Component, public IReloadUI, public IEntityListener {
 public:
  static BunkerGUI& Build(Object& bunker, Vec2 place);
  Ref<MeshDrawable> Circle;
  std::vector<Ref<MeshDrawable>> Lines;  // behind the shell; they come and go while it moves
  Ref<SpriteDrawable> Bullet;
  Vec3 BulletStartPosition, BulletEndPosition;

  void OnLinkEntity(Entity entity) override;
  void Show() override { isShown_ = true; }
  void UpdateUI(float percentage) override;
  void Hide() override { isShown_ = false; }

 private:
  void Created() override { Fade(0); }
  void OnFrame() override;
  void Fade(float alpha);
  bool isShown_ = false;
  float alpha_ = 0, clock_ = 0;
};

}  // namespace treadline
