#include "stage/things/model_looks.h"

#include <sstream>

#include "data/database/database_world.h"
#include "data/database/record_names.h"
#include "engine/assets.h"

namespace treadline {

ecs::Entity ModelLook::Record() const { return DatabaseWorld::GetEntityByGUID(guid); }

/// Reads art/looks-of-models.txt: in each line the name of a record, and how that vehicle is drawn.
std::vector<ModelLook> ReadModelLooks() {
  const auto table = engine::AssetRef<engine::TextFile>("art/looks-of-models").Wait();
  std::istringstream lines(table ? table->text : std::string());
  std::vector<ModelLook> looks;
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string name, paint;
    ModelLook vehicle;
    words >> name >> vehicle.look >> paint >> vehicle.emblem >> vehicle.strengthMark;
    if (name == "//" || words.fail()) continue;  // a comment, or an incomplete line
    if (vehicle.strengthMark == "-") vehicle.strengthMark.clear();
    vehicle.guid = GuidOfRecord(name);
    vehicle.camouflage = "camo-" + paint;
    looks.push_back(std::move(vehicle));
  }
  return looks;
}

}  // namespace treadline
