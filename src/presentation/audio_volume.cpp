#include "presentation/audio_volume.h"

#include <cmath>

#include "components/audio.h"
#include "engine/audio.h"
#include "engine/engine.h"
#include "engine/files.h"

namespace treadline {

AudioVolumeUpdater::AudioVolumeUpdater(const Universe& universe)
    : changedSounds_(universe.SimulationWorld.GetEntities()
                         .WhenAdded<AudioVolumeComponent>()
                         .WhenChanged<AudioVolumeComponent>()
                         .AsSet()),
      changedMusicSetting_(
          universe.PlayerWorld.GetEntities().WhenChanged<AudioMasterVolumeComponent>().With<MusicComponent>().AsSet()),
      changedSoundSetting_(
          universe.PlayerWorld.GetEntities().WhenChanged<AudioMasterVolumeComponent>().With<SoundComponent>().AsSet()),
      music_(universe.SimulationWorld.GetEntities().With<MusicComponent>().With<AudioVolumeComponent>().AsSet()),
      sounds_(universe.SimulationWorld.GetEntities().With<SoundComponent>().With<AudioVolumeComponent>().AsSet()),
      musicSettings_(
          universe.PlayerWorld.GetEntities().With<AudioMasterVolumeComponent>().With<MusicComponent>().AsSet()),
      soundSettings_(
          universe.PlayerWorld.GetEntities().With<AudioMasterVolumeComponent>().With<SoundComponent>().AsSet()) {}

float AudioVolumeUpdater::ValueOf(const ecs::EntitySet& settings) {
  return settings.IsEmpty() ? 1 : GetAudioMasterVolume(settings.GetFirstEntity()).Value;
}
float AudioVolumeUpdater::SettingFor(Entity sound) const {
  return ValueOf(HasSound(sound) ? soundSettings_ : musicSettings_);
}

void AudioVolumeUpdater::Apply() {
  for (const Entity sound : changedSounds_.Buffered())
    if (HasAudioVolume(sound)) SetAudioOverallVolume(sound, {SettingFor(sound) * GetAudioVolume(sound).Value});
  changedSounds_.Complete();
  ApplySettingIfChanged(changedMusicSetting_, music_);
  ApplySettingIfChanged(changedSoundSetting_, sounds_);
  UpdateSceneryVolume();
}

/// Sets the volume of `SoundGroup::Scenery` to the player's setting for sounds. Stores that on this device, where it is
/// read before the save is loaded.
void AudioVolumeUpdater::UpdateSceneryVolume() const {
  constexpr std::string_view Key = "sound_percent";
  constexpr float FullPercent = 100;
  Preferences& device = Engine::Current().Get<Preferences>();
  const int storedPercent = device.GetInt(Key, static_cast<int>(FullPercent));
  const bool isSaveLoaded = !soundSettings_.IsEmpty();
  const float storedVolume = static_cast<float>(storedPercent) / FullPercent;
  const float volume = isSaveLoaded ? ValueOf(soundSettings_) : storedVolume;  // from 0 to 1
  const int percent = static_cast<int>(std::lround(volume * FullPercent));
  if (percent != storedPercent) device.Set(Key, percent);
  Engine::Current().Get<Audio>().SetGroupVolume(SoundGroup::Scenery, volume);
}

void AudioVolumeUpdater::ApplySettingIfChanged(ecs::EntitySet& changed, const ecs::EntitySet& sounds) {
  if (changed.IsEmpty()) return;
  changed.Complete();
  for (const Entity sound : sounds.Buffered())
    SetAudioOverallVolume(sound, {SettingFor(sound) * GetAudioVolume(sound).Value});
}

}  // namespace treadline
