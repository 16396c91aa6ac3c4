#pragma once

#include "components/enums.h"
#include "components/prelude.h"
#include "engine/scene.h"

namespace treadline {

/// Says what kind of scene it stands in.
class SceneAuthoringBehaviour : public Component {
 public:
  explicit SceneAuthoringBehaviour(SceneTypeEnum value) : Value(value) {}
  SceneTypeEnum Value;
};

inline bool HasSceneType(const Scene& scene, SceneTypeEnum type) {
  for (const Object* root : scene.Roots()) {
    for (const auto* marker : root->FindAllBelow<SceneAuthoringBehaviour>()) {
      if (marker->Value == type) return true;
    }
  }
  return false;
}

}  // namespace treadline
