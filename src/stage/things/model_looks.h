#pragma once

#include <string>
#include <vector>

#include "ecs/entity.h"

namespace treadline {

/// A row of art/looks-of-models.txt: how a vehicle of the database is drawn.
struct ModelLook {
  int64_t guid = 0;
  std::string look, paint;
  std::string emblem;  // a part of the look already
  std::string sign;    // of its strength; "-" for none
  ecs::Entity Record() const;
};
std::vector<ModelLook> ReadModelLooks();

}  // namespace treadline
