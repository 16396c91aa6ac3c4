#pragma once

#include <array>
#include <filesystem>
#include <span>
#include <string>

/// One level in the curve of a campaign.
struct CurvePoint {
  std::string name;
  bool isLandmark = false;
  std::array<float, 3> wins{};  // share of the runs that each hand wins, in the order of Player
  float stars = 0;              // of a person's win
};

/// Draws how hard levels are, one after the other, as an SVG file.
void DrawCurve(std::span<const CurvePoint> points, const std::filesystem::path& file);
