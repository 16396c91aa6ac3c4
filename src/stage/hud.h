#pragma once

#include "components/prelude.h"

namespace treadline {

/// Everything that lies over a level while it is played.
void BuildHud(Object& canvas);

/// The bars and signs that float above units.
void RegisterUnitSigns();

}  // namespace treadline
