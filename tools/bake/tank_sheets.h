#pragma once

#include "drawing.h"
#include "output.h"

namespace bake {

/// A sheet and a description for each row of looks.json, and a sheet for what all tanks roll on.
void BakeTanks(const Path& art, const Parts&, const Cache&, Output&);

}  // namespace bake
