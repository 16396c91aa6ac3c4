#include "authoring/scene_type.h"

#include "authoring/entity_listener.h"

namespace treadline {

bool HasSceneType(const Scene& scene, SceneTypeEnum type) {
  for (const Object* root : scene.Roots()) {
    for (const auto* marker : root->FindAllBelow<SceneAuthoringBehaviour>()) {
      if (marker->Value.Value == type) return true;
    }
  }
  return false;
}

}  // namespace treadline
