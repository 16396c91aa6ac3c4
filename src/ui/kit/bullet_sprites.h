#pragma once

#include <map>
#include <memory>
#include <string>

#include "components/prelude.h"
#include "engine/assets.h"

namespace treadline {

/// The pictures of the kinds of shells, loaded while the game goes on.
class BulletSpriteCache {
 public:
  /// The small ones of these records, and those of the fire button.
  void Load(ecs::EntitySet& databaseBullets, bool includeOnOff);
  bool IsDone() const;
  /// None while it loads.
  std::shared_ptr<Sprite> Get(std::string_view name) const;
  void Release() { spriteMap_.clear(); }

 private:
  void TryAddReference(const SharedText& atlas, const SharedText& name);
  std::map<std::string, AssetRef<Sprite>, std::less<>> spriteMap_;
};

}  // namespace treadline
