#include "game/common/projectile_layer.h"

#include "engine/scene.h"

namespace treadline {

void SetProjectileLayer(Object& projectile, bool isPlayer) {
  constexpr int PlayerShells = 20, OtherShells = 21, ShellStop = 22;
  if (projectile.Layer() != ShellStop) projectile.SetLayer(isPlayer ? PlayerShells : OtherShells);
  for (Object* part : projectile.Children()) SetProjectileLayer(*part, isPlayer);
}

}  // namespace treadline
