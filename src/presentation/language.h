#pragma once

#include <string_view>

#include "engine/task.h"

namespace treadline {

/// Letters that a text's own font hasn't got come from these fonts. Once for a run, before anything is written.
engine::Task<> LoadTextSettings();
/// The font that a language wants to be asked first; none for most.
const char* LocaleFontOf(std::string_view code);

}  // namespace treadline
