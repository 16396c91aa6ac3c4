#pragma once

#include <string>
#include <vector>

#include "ecs/entity.h"

namespace treadline {

/// A row of art/looks-of-models.txt: how a vehicle of the database is drawn.
struct ModelLook {
  int64_t guid = 0;
  std::string look, camouflage;  // keys of the assets that `AddTankModel` needs
  std::string emblem;            // name of the emblem that the look already includes
  std::string strengthMark;      // sprite on the turret of a stronger variant; empty for others
  ecs::Entity Record() const;
};
std::vector<ModelLook> ReadModelLooks();

}  // namespace treadline
