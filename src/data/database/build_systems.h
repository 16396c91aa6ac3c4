#pragma once

#include <memory>

#include "ecs/system.h"

namespace treadline {

/// The systems that finish the records, once: links to parents, texts to show, lists of upgrades.
std::shared_ptr<ecs::SequentialSystem> GetDatabaseSystems(const ecs::World& world);

}  // namespace treadline
