#pragma once

#include <memory>
#include <string>

#include "engine/forward.h"

namespace engine {

/// A player can't make the window smaller: its letters would have too few pixels.
constexpr int SmallestWindowWidth = 960, SmallestWindowHeight = 540;

/// A place for pictures with a graphics context: a window, or nothing but memory. Throws when there is no driver.
class Screen {
 public:
  virtual ~Screen() = default;
  /// In pixels; empty while the window is minimised.
  virtual Vec2 Size() const = 0;
  /// Without a surface pictures go to a target instead.
  virtual bool HasSurface() const = 0;
  virtual void Show() {}
  /// Hands events of the player to the input, and those of the system to the app.
  virtual void ReadEvents() {}

  /// As large as the engine is told, or as the player left it.
  static std::unique_ptr<Screen> OpenWindow(const std::string& title);
  static std::unique_ptr<Screen> OpenInMemory(int width, int height);
};

}  // namespace engine
