#pragma once

#include <map>
#include <vector>

#include "core/random.h"
#include "engine/input.h"
#include "toolbox/forward.h"

namespace toolbox {

/// Touches and presses, also those that no hand makes: down in the next frame, up in the one after it. Meanwhile no
/// real finger counts.
struct ZarvInput {
  static int touchCount();
  /// An empty one beyond their number.
  static Touch GetTouch(int index);
  /// The left button went down in this frame.
  static bool GetMouseButtonDown();
  static bool mousePresent() { return GetMouseButtonDown(); }
  /// A finger, on any pixel of the screen.
  static void SimulateTouchClick(core::Random& dice);
  /// The mouse, where it is.
  static void SimulateMouseButtonDown();
};

/// Hears all that the player does in a level: when it starts, when it changes and when it ends.
struct IGameActions {
  virtual ~IGameActions() = default;
  virtual void OnMove(const InputAction&) = 0;
  virtual void OnAttack(const InputAction&) = 0;
  virtual void OnPause(const InputAction&) = 0;
  virtual void OnTouchPosition(const InputAction&) = 0;
  virtual void OnPointerPosition(const InputAction&) = 0;
  virtual void OnTouchStarted(const InputAction&) = 0;
};

/// The receivers of what the player does. None and known ones are ignored.
class GameActions {
 public:
  GameActions();
  void AddCallbacks(IGameActions* receiver);
  void RemoveCallbacks(IGameActions* receiver) { receivers_.erase(receiver); }
  /// This one alone.
  void SetCallbacks(IGameActions* receiver);

 private:
  ActionMap& map_;
  std::map<IGameActions*, std::vector<Signal<const InputAction&>::Connection>> receivers_;
};

}  // namespace toolbox
