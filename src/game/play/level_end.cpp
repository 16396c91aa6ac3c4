#include "game/play/level_end.h"

#include <chrono>

#include "messages/level.h"

namespace treadline {

void LevelEnd::TriggerBegin(const Contact& contact) {
  if (isTriggered_ || !IsPlayer(contact)) return;
  isTriggered_ = true;
  Detach(Complete(), "finish");
}

Task<> LevelEnd::Complete() {
  const World world = world_;
  if (co_await engine::Delay(std::chrono::milliseconds(static_cast<int>(Delay * 1000)), Clock::Game, AliveToken()))
    world.Publish(LevelCompletedCommand{false});
}

}  // namespace treadline
