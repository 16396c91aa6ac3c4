#pragma once

#include <string_view>

#include "authoring/entity_listener.h"
#include "components/prelude.h"
#include "ecs/world.h"
#include "engine/audio.h"

// Sounds that belong to a thing of the scene. They need no record: a line in sounds/clips.txt is enough. A scene that
// has one names the clip among its needs.

namespace treadline {

/// A clip that the object plays, heard so far away; without that, everywhere, as from behind the hills.
engine::SoundSource& AddSound(engine::Object& object, std::string_view clip, float reach = 0);

/// Its crew snores until it wakes.
class Snores final : public Component, public IEntityListener {
 public:
  void OnLinkEntity(Entity sleeper) override;

 private:
  ecs::Subscription awake_;
};
inline constexpr const char* Snoring = "snoring";

}  // namespace treadline
