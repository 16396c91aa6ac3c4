#pragma once

#include <string>

namespace bake {

/// The same font with the Ukrainian capitals, if it lacks them and has the Russian ones that they are made of.
std::string WithMissingLetters(std::string font);

}  // namespace bake
