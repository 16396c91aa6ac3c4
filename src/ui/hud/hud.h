#pragma once

#include "components/prelude.h"

namespace treadline {

class BunkerGUI;

/// Everything that lies over a level while it is played.
void BuildHud(Object& canvas);

/// The bars and signs that float above units.
void RegisterUnitSigns();
/// The sign that shows while a bunker reloads.
BunkerGUI& AddBunkerGUI(Object& bunker, Vec2 place);

}  // namespace treadline
