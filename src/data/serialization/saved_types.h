#pragma once

#include <span>
#include <string_view>

#include "ecs/component.h"

namespace treadline {

/// Every component type that has a text form, in the order in which a record's text names them.
std::span<const ecs::ComponentInfo* const> SavedTypes();

/// The type whose name in texts this is ("HP"); null when there is none.
const ecs::ComponentInfo* FindSavedType(std::string_view key);

/// Place in `SavedTypes`; -1 for a type without a text form.
int SavedRank(const ecs::ComponentInfo& type);

}  // namespace treadline
