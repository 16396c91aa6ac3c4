#pragma once

#include "engine/audio.h"

namespace treadline {

/// Stands on the app world once the mixer is there: the groups into which sounds go.
struct AudioMixerData {
  engine::SoundGroup MasterGroup = engine::SoundGroup::Master, MusicGroup = engine::SoundGroup::Music,
                     SoundGroup = engine::SoundGroup::Sfx, DialogueGroup = engine::SoundGroup::Voice;
};

}  // namespace treadline
