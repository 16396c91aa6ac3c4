#include "game/common/sound_fades.h"

#include "components/audio.h"

namespace treadline {

void FadeIn(Entity sound, float seconds) {
  if (!sound.IsAlive()) return;
  SetAudioVolume(sound, {0});  // else its first moment is heard in full
  SetFadeAudio(sound, {0, 1, seconds, 0});
}

void FadeTo(Entity sound, float share, float seconds) {
  if (!sound.IsAlive()) return;
  const float whole = HasBaseAudioVolume(sound) ? GetBaseAudioVolume(sound).Value : 0;
  const float now = whole > 0 && HasAudioVolume(sound) ? GetAudioVolume(sound).Value / whole : 1;
  SetFadeAudio(sound, {now, share, seconds, 0});
}

void FadeOut(Entity sound, float seconds) { FadeTo(sound, 0, seconds); }

}  // namespace treadline
