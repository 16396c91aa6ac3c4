#pragma once

#include "components/prelude.h"

namespace treadline {

/// How loud a sound is: as loud as it was recorded, times what the player has set for music or for sounds.
class AudioVolumeRule {
 public:
  explicit AudioVolumeRule(const Universe& universe);
  /// Once in a frame: looks at sounds and settings that have changed.
  void Apply();

 private:
  static float ValueOf(const ecs::EntitySet& settings);
  float SettingFor(Entity sound) const;
  /// The logo is heard before the save is read, so the device remembers how loud sounds are.
  float SceneryVolume() const;
  void OnSettingChanged(ecs::EntitySet& changed, const ecs::EntitySet& sounds);
  ecs::EntitySet changedSounds_, changedMusicSetting_, changedSoundSetting_, music_, sounds_;
  ecs::EntitySet musicSettings_, soundSettings_;
};

}  // namespace treadline
