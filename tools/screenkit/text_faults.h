#pragma once

#include <string>
#include <vector>

/// What one can't read well, in words: texts that miss letters, are too small, leave the screen, a list or the plate
/// that they stand on, touch each other, or lie half under something. Looks at what the interface shows now.
std::vector<std::string> FindTextFaults();
