#pragma once

#include <memory>

#include "components/file_reference.h"
#include "components/prelude.h"
#include "engine/ref.h"

namespace engine {
class SoundClip;
}

namespace treadline {

/// A sound: a record of the database, or one that plays.
FLAG(Audio)
SAVED(Audio)

/// A sound effect, and the volume setting for all of them.
FLAG(Sound)
SAVED(Sound)

/// A piece of music, and the volume setting for all of it.
FLAG(Music)
SAVED(Music)

/// A spoken line.
FLAG(Dialogue)
SAVED(Dialogue)

/// Asset key of the recording.
struct AudioLocationComponent {
  SharedText Value;
};
COMPONENT(AudioLocation, Value)
SAVED(AudioLocation)

/// A sound that belongs to a group; kept for old data.
FLAG(AudioGroup)
SAVED(AudioGroup)

/// The sound starts over when it ends.
FLAG(AudioLoop)
SAVED(AudioLoop)

/// Whether the sound is the same everywhere or comes from a place.
struct AudioSettingComponent {
  bool Is2D;
};
COMPONENT(AudioSetting, Is2D)
SAVED(AudioSetting)

/// Heard fully up to Min, not at all beyond Max.
struct AudioDistanceComponent {
  float Min, Max;
};
COMPONENT(AudioDistance, Min, Max)
SAVED(AudioDistance)

/// Volume of the recording.
struct AudioVolumeComponent {
  float Value;
};
COMPONENT(AudioVolume, Value)
SAVED(AudioVolume)

/// Volume of the recording before any fading.
struct BaseAudioVolumeComponent {
  float Value;
};
COMPONENT(BaseAudioVolume, Value)

/// The volume that the player chose.
struct AudioMasterVolumeComponent {
  float Value;
};
COMPONENT(AudioMasterVolume, Value)
SAVED(AudioMasterVolume)

/// The volume that is heard in the end.
struct AudioOverallVolumeComponent {
  float Value;
};
COMPONENT(AudioOverallVolume, Value)
SAVED(AudioOverallVolume)

/// Pitch of a sound that plays.
struct AudioPitchComponent {
  float Value;
};
COMPONENT(AudioPitch, Value)
SAVED(AudioPitch)

/// Lowest and highest pitch to draw from.
struct AudioRandomPitchComponent {
  float Min, Max;
};
COMPONENT(AudioRandomPitch, Min, Max)
SAVED(AudioRandomPitch)

/// Which source plays the sound; kept for old data.
struct AudioSourceIndexComponent {
  int Index;
};
COMPONENT(AudioSourceIndex, Index)
SAVED(AudioSourceIndex)

/// The authored file of the sound's source.
struct AudioSourceRefComponent {
  FileReference Reference;
};
COMPONENT(AudioSourceRef, Reference)
SAVED(AudioSourceRef)

/// On the way from one volume to another.
struct FadeAudioComponent {
  float From, To, Duration, Percentage;
};
COMPONENT(FadeAudio, From, To, Duration, Percentage)

/// The object that a sound comes from.
struct ParentTransformComponent {
  Ref<Object> Value;
};
COMPONENT(ParentTransform, Value)

/// What a tank's engine sounds like: two records of sounds.
struct EngineSoundsComponent {
  int Idle, Moving;
};
COMPONENT(EngineSounds, Idle, Moving)

/// The sound of the standing engine.
struct TankIdleSoundComponent {
  Entity Value;
};
COMPONENT(TankIdleSound, Value)

/// The sound of the driving engine.
struct TankMoveSoundComponent {
  Entity Value;
};
COMPONENT(TankMoveSound, Value)

/// The recording itself, once it is loaded.
struct AudioClipComponent {
  std::shared_ptr<SoundClip> Value;
};

/// Asks for every recording of the game.
struct LoadAllAudioAssets {};

}  // namespace treadline
