#include "game/common/scene_request.h"

#include "messages/level.h"

namespace treadline {

void ScheduleSceneLoad(const Universe& universe, std::string_view scene) {
  universe.AppWorld.Publish(OpenSceneCommand{scene});
}

}  // namespace treadline
