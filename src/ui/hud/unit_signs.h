#pragma once

#include "components/prelude.h"

namespace treadline {

class BunkerGUI;

/// The bars and signs that float above units.
void RegisterUnitSigns();
/// The sign that shows while a bunker reloads.
BunkerGUI& AddBunkerGUI(Object& bunker, Vec2 place);

}  // namespace treadline
