#pragma once

#include "engine/task.h"

namespace treadline {

/// Letters that a text's own font hasn't got come from these fonts. Once for a run, before anything is written.
engine::Task<> LoadTextSettings();

}  // namespace treadline
