#pragma once

#include <algorithm>
#include <cctype>
#include <string>

#include "components/records.h"
#include "ecs/entity.h"

namespace treadline {

/// The name of a tank for a title. Titles in Turkish would put dots on its capitals, as if it were a Turkish word.
inline std::string TankTitle(ecs::Entity tank) {
  std::string name = GetDisplayName(tank).Value.String();
  std::ranges::transform(name, name.begin(),
                         [](unsigned char letter) { return static_cast<char>(std::toupper(letter)); });
  return name;
}

}  // namespace treadline
