#include "toolbox/asset_archive.h"

#include "engine/engine.h"
#include "engine/files.h"
#include "engine/ui.h"

namespace toolbox {

namespace {

void Note(std::string_view text, const Object& about) {
  Engine::Current().Get<Log>().Write(LogLevel::Info, text, &about);
}

}  // namespace

bool LoadAssetByNameBehaviour::IsKnown() const {
  return Engine::Current().Get<Assets>().Has(std::string_view(Name).substr(0, Name.find('/')));
}

Task<> LoadAssetByNameBehaviour::LoadAssetByName() {
  const Ref<LoadAssetByNameBehaviour> self = this;
  UnloadUnused();
  const size_t slash = Name.find('/');
  if (slash == std::string::npos) {
    picture_ = AssetRef<Texture>(Name);
    picture_.Load();
  } else {
    part_ = AssetRef<Sprite>(Name.substr(0, slash), Name.substr(slash + 1));
    part_.Load();
  }
  Note("Loading started", Owner());
  const auto isLoading = [](const AssetHandle& asset) { return asset.IsValid() && !asset.IsDone(); };
  co_await Until([self, isLoading] { return !self || (!isLoading(self->picture_) && !isLoading(self->part_)); });
  if (!self) co_return;
  Note("Loading finished", Owner());
  if (Image* image = Owner().Find<Image>()) {
    image->texture = picture_.Get();
    image->sprite = part_.Get();
  }
}

void LoadAssetByNameBehaviour::UnloadUnused() {
  picture_.Release();
  part_.Release();
}

}  // namespace toolbox
