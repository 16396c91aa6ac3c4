#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "engine/scene.h"

namespace engine {

struct DisplayMode {
  int width = 0, height = 0, rateNumerator = 60, rateDenominator = 1;
};
struct Overlay {
  virtual ~Overlay() = default;
  virtual void Build(Scene&) = 0;
  virtual bool Tick(float seconds) = 0;
};  // false ends the interruption
class App {
 public:
  Signal<bool> appPaused, focused;
  Signal<> quitting;
  bool HasFocus() const;
  bool IsPlaying() const;
  CancelToken ExitToken() const;
  void RequestQuit(int exitCode = 0);
  Task<> Interrupt(std::unique_ptr<Overlay>);
  bool OpenAddress(std::string_view);
  void KeepAwake(bool);
  std::vector<DisplayMode> Modes() const;
  Vec2 ScreenSize() const;
  Rect SafeArea() const;
};

}  // namespace engine
