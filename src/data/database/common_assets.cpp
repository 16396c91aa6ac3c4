#include "components/universe.h"
#include "data/database/medal_list.h"
#include "ecs/system.h"

namespace treadline {

/// Loads what the whole application needs, once, and shows it on an entity of the application's world.
class LoadCommonAssetsSystem final : public ecs::ExecuteSystem {
 public:
  explicit LoadCommonAssetsSystem(Universe& universe) : ExecuteSystem(universe.AppWorld), medals_(MedalSettingsKey) {
    medals_.Load();
    // The reference goes with the system, and no callback runs for a load that ends later.
    medals_.OnDone([entity = CreateSystemEntity()](const engine::AssetRef<MedalSettings>& loaded) {
      if (loaded.Get()) entity.Set(*loaded.Get());
    });
  }

 private:
  engine::AssetRef<MedalSettings> medals_;
};
SYSTEM(LoadCommonAssetsSystem)

}  // namespace treadline
