#include "app/level_shell.h"

#include <array>

#include "authoring/scene_type.h"
#include "engine/engine.h"
#include "engine/templates.h"

namespace treadline {

namespace {
constexpr std::array<std::string_view, 2> LevelShellAddresses{"MainCamera", "Canvas"};
}

Task<> SpawnLevelShellAsync(Ref<Scene> scene) {
  if (!HasSceneType(*scene.Get(), SceneTypeEnum::Game)) co_return;
  for (const std::string_view key : LevelShellAddresses) {
    const Ref<Object> made = co_await Engine::Current().Get<Templates>().MakeLater(std::string(key));
    scene->Adopt(*made.Get());
  }
  co_await NextFrame();
}

}  // namespace treadline
