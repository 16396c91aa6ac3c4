#include "game/common/sound_fades.h"

#include "components/audio.h"

namespace treadline {

void FadeIn(Entity sound, float seconds) {
  if (!sound.IsAlive()) return;
  SetAudioVolume(sound, {0});  // else its first moment is heard in full
  SetFadeAudio(sound, {0, 1, seconds, 0});
}

void FadeOut(Entity sound, float seconds) {
  if (!sound.IsAlive()) return;
  const float gone = HasFadeAudio(sound) ? 1 - GetFadeAudio(sound).Percentage : 0;
  SetFadeAudio(sound, {1, 0, seconds, gone});
}

}  // namespace treadline
