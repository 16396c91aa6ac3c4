#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "components/prelude.h"

namespace treadline {

/// Registers how a record's scene object is built. What it fires and leaves behind is loaded with it.
void RegisterRecord(int64_t guid, std::vector<std::string> needs, std::function<void(Object&)> build);

/// The template of a record.
std::string TemplateOf(int64_t guid);

/// Asset keys of what a unit fires and leaves behind.
std::vector<std::string> NeedsOfRecord(Entity record);

}  // namespace treadline
