#pragma once

#include <cstdint>

namespace treadline {

/// Asset key of the template from which this record's objects are made; null when it has none.
const char* TemplateKeyOf(int64_t guid);

}  // namespace treadline
