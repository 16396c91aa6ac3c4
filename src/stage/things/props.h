#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene.h"

namespace treadline {

/// Of what is collected.
inline constexpr float BoxWidth = 1.7f;

/// Boxes to collect, barrels that explode, rocks in the way.
void RegisterProps();

/// What else may stand in the way than a rock: "logs", "crates", "snow". Empty for a prop that has no other looks.
std::vector<std::string_view> LooksOf(int64_t prop);
/// How high such a wall stops tanks and shells; 0 for what is no wall.
float HeightOfWall(std::string_view look);
/// The drawings and sounds that such a look takes.
std::vector<std::string> NeedsOfLook(int64_t prop, std::string_view look);
/// Gives a prop of this record one of its looks, with the size and what it breaks into.
void Dress(engine::Object& prop, int64_t record, std::string_view look);

}  // namespace treadline
