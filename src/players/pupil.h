#pragma once

#include "players/autoplay.h"

namespace treadline {

/// Does what hand and words of a lesson say, and nothing else. When it has learned to shoot, or where nothing is
/// taught, it plays by itself.
class Pupil {
 public:
  Pupil(Universe& worlds, PlayerDevice device);
  /// After every frame, until there is a result.
  void Play();
  void LetGo();
  const std::optional<RunResult>& Result() const { return player_.Result(); }

 private:
  void Obey(const World& level);
  float AimAtLineOf(Entity tank, const World& level);
  void Close(const World& level);

  Universe& worlds_;
  PlayerDevice device_;
  Autoplay player_;
  float aim_ = 0, seconds_ = 0;
  bool wasPraised_ = false, hasLearned_ = false, isAlone_ = false;
};

}  // namespace treadline
