#pragma once

#include <string>

namespace bake {

/// The same font with the Ukrainian capitals, if it lacks them and has the Russian ones that they are made of. One
/// without these gets all Cyrillic capitals of the font that lends them, where there is one.
std::string WithMissingLetters(std::string font, const std::string& lender);

}  // namespace bake
