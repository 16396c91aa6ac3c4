#pragma once

#include "engine/assets.h"
#include "engine/scene.h"
#include "toolbox/forward.h"

namespace toolbox {

struct AssetArchiveExtension {
  /// What an archive has under this name, or under the name of its type. Loaded on the spot; none when it isn't there.
  template <class T>
  static std::shared_ptr<T> Load(std::string_view archive, std::string_view name = TypeName<T>()) {
    return AssetRef<T>(std::string(archive) + "/" + std::string(name)).Wait();
  }
};

/// Shows a picture on the image beside it, by the key of its asset; one of a sheet as "sheet/picture".
class LoadAssetByNameBehaviour : public Component {
 public:
  std::string Name;
  /// There is such a picture, or at least such a sheet.
  bool IsKnown() const;
  Task<> LoadAssetByName();
  void UnloadUnused();

 private:
  AssetRef<Texture> picture_;
  AssetRef<Sprite> part_;
};

}  // namespace toolbox
