#pragma once

#include "components/prelude.h"

namespace treadline {

/// What to press, beside the buttons that do the same.
void AddControlHints(Object& hud);
/// The key of the map "Hud" on the edge of its button.
void AddKeyHint(Object& button, std::string_view map, std::string_view action);

}  // namespace treadline
