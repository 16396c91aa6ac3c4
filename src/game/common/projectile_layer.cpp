#include "game/common/projectile_layer.h"

#include "components/layers.h"
#include "engine/scene.h"

namespace treadline {

void SetProjectileLayer(Object& projectile, bool isPlayer) {
  if (projectile.Layer() != Layers::ShellStop)
    projectile.SetLayer(isPlayer ? Layers::PlayerShells : Layers::OtherShells);
  for (Object* part : projectile.Children()) SetProjectileLayer(*part, isPlayer);
}

}  // namespace treadline
