#pragma once

#include "players/autoplay.h"

namespace treadline {

/// Does what hand and words of a lesson say, and nothing else. Where nothing is taught it plays by itself.
class Pupil {
 public:
  /// Reads each line for so many seconds.
  Pupil(Universe& worlds, PlayerDevice device, float reading = 0, const Person& person = People.front(),
        uint64_t luck = 0);
  /// After every frame, until there is a result.
  void Play();
  void LetGo();
  const std::optional<RunResult>& Result() const { return player_.Result(); }

 private:
  void Obey(const World& level);
  float AimAtLineOf(Entity tank, const World& level);
  /// Once it was read.
  void Close(const Component& button);

  Universe& worlds_;
  PlayerDevice device_;
  Autoplay player_;
  float reading_, read_ = 0, aim_ = 0, seconds_ = 0;
  bool isAlone_ = false, isClosing_ = false;
};

}  // namespace treadline
