#include "ui/kit/bullet_sprites.h"

#include <algorithm>

#include "components/economy.h"

namespace treadline {

void BulletSpriteCache::Load(ecs::EntitySet& databaseBullets, bool includeOnOff) {
  for (const Entity bullet : databaseBullets) {
    const BulletImageAddressComponent& images = GetBulletImageAddress(bullet);
    TryAddReference(images.AtlasGUID, images.Mini);
    if (!includeOnOff) continue;
    TryAddReference(images.AtlasGUID, images.On);
    TryAddReference(images.AtlasGUID, images.Off);
  }
}

void BulletSpriteCache::TryAddReference(const SharedText& atlas, const SharedText& name) {
  const auto [entry, isNew] =
      spriteMap_.try_emplace(std::string(name.View()), std::string(atlas.View()), std::string(name.View()));
  if (isNew) entry->second.Load();
}

bool BulletSpriteCache::IsDone() const {
  return std::all_of(spriteMap_.begin(), spriteMap_.end(), [](const auto& sprite) { return sprite.second.IsDone(); });
}

std::shared_ptr<Sprite> BulletSpriteCache::Get(std::string_view name) const {
  const auto found = spriteMap_.find(name);
  return found == spriteMap_.end() ? nullptr : found->second.Get();
}

}  // namespace treadline
