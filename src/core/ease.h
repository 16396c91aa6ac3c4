#pragma once

#include <algorithm>

namespace core {

/// The ease with which everything on the screens comes and goes: it arrives softly, a little too far at first.
inline float Herp(float start, float end, float share, float amplitude = 0.2f) {
  const float v = std::clamp(share, 0.0f, 1.0f);
  return start + (end - start) * (v * (2 - v) + amplitude * v * (1 - v));
}

/// The curves of the menus, the garage and the pointer that teaches.
struct KorvathMathUtil {
  static float EaseIn(float t) { return t * t; }
  static float EaseInOutQuad(float start, float end, float value) {
    const float v = 2 * value, half = (end - start) / 2;
    return v < 1 ? start + half * v * v : start - half * ((v - 1) * (v - 3) - 1);
  }
  /// Cubic, whatever its name says.
  static float EaseOutQuart(float t) { return 1 - (1 - t) * (1 - t) * (1 - t); }
};

}  // namespace core
