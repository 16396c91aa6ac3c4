#pragma once

#include "components/prelude.h"

namespace treadline {

class ControlHint;

/// What to press, beside the buttons that do the same.
void AddControlHints(Object& hud);
/// The key of the map "Hud" on the edge of its button.
void AddKeyHint(Object& button, std::string_view map, std::string_view action);
/// The same for a button that repairs while it is held. It stays until something was mended.
ControlHint& AddHoldHint(Object& button, std::string_view map, std::string_view action);

}  // namespace treadline
