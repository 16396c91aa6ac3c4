#include "stage/things/sounds.h"

#include <string>

#include "components/visibility.h"
#include "engine/assets.h"

namespace treadline {

SoundSource& AddSound(Object& object, std::string_view clip, float reach) {
  constexpr float FarAway = 0.3f;
  SoundSource& sound = object.Add<SoundSource>();
  sound.clip = AssetRef<SoundClip>(std::string(clip)).Wait();
  sound.positional = reach > 0;
  if (sound.positional) {
    sound.maxDistance = reach;
  } else {
    sound.volume = FarAway;
  }
  return sound;
}

void Snores::OnLinkEntity(Entity sleeper) {
  constexpr float Reach = 24;
  SoundSource& snoring = AddSound(Owner(), Snoring, Reach);
  snoring.loop = true;
  snoring.Play();
  awake_ = sleeper.GetWorld().SubscribeEntityComponentAdded<VisibleComponent>(
      [sleeper, sound = Ref<SoundSource>(snoring)](Entity awake, VisibleComponent) {
        if (awake == sleeper && sound) sound->Stop();
      });
}

}  // namespace treadline
