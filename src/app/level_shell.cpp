#include "app/level_shell.h"

#include <array>

#include "authoring/scene_type.h"
#include "engine/engine.h"
#include "engine/templates.h"
#include "presentation/camera.h"

namespace treadline {

namespace {

constexpr std::string_view CameraAddress = "MainCamera";
constexpr std::array<std::string_view, 2> LevelShellAddresses{CameraAddress, "Canvas"};

void PlaceAtCameraSpawnPoint(const Scene& scene, Object& cameraRoot) {
  for (const Object* root : scene.Roots()) {
    if (auto* point = root->FindBelow<CameraSpawnPoint>()) return point->Place(cameraRoot);
  }
}

}  // namespace

Task<> SpawnLevelShellAsync(Ref<Scene> scene) {
  if (!HasSceneType(*scene.Get(), SceneTypeEnum::Game)) co_return;
  for (const std::string_view key : LevelShellAddresses) {
    const Ref<Object> made = co_await Engine::Current().Get<Templates>().MakeLater(std::string(key));
    scene->Adopt(*made.Get());
    if (key == CameraAddress) PlaceAtCameraSpawnPoint(*scene.Get(), *made.Get());
  }
  co_await NextFrame();
}

}  // namespace treadline
