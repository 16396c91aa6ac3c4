#pragma once

#include <filesystem>
#include <span>

#include "names.h"

/// Draws whole roads as the game shows them, one below the other in one picture, and below each its outline with what
/// stands there and where a person is hurt.
int DrawLevels(std::span<const LevelText> levels, const std::filesystem::path& file, int jobs);
