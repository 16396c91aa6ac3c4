#include "toolbox/asset_archive.h"

#include "engine/ui.h"

namespace toolbox {

Task<> LoadAssetByNameBehaviour::LoadAssetByName() {
  const Ref<LoadAssetByNameBehaviour> self = this;
  picture_ = AssetRef<Texture>(Name);
  picture_.Load();
  co_await picture_.Loaded();
  if (!self) co_return;
  if (Image* image = Owner().Find<Image>()) image->texture = picture_.Get();
}

}  // namespace toolbox
