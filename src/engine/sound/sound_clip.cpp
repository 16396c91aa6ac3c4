#include "engine/audio.h"
#include "engine/sound/sound_reader.h"

namespace engine {

std::shared_ptr<SoundClip> SoundClip::Open(std::string name, const Bytes& file, std::function<Bytes()> readAgain) {
  const SoundReader reader(file);
  if (!reader.file || reader.info.frames <= 0 || reader.info.channels > 2) return {};
  auto clip = std::make_shared<SoundClip>();
  clip->name = std::move(name);
  clip->channels_ = reader.info.channels;
  clip->seconds = static_cast<float>(static_cast<double>(reader.info.frames) / reader.info.samplerate);
  constexpr float LongestEffect = 2;  // seconds that are decoded at once, in the frame in which they are first heard
  const bool isEffect = (reader.info.format & SF_FORMAT_SUBMASK) != SF_FORMAT_VORBIS;
  clip->streams_ = !isEffect || clip->seconds > LongestEffect;
  clip->read_ = std::move(readAgain);
  return clip;
}

std::shared_ptr<const SoundClip::Bytes> SoundClip::File() {
  std::shared_ptr<const Bytes> file = file_.lock();
  if (!file) file_ = file = std::make_shared<const Bytes>(read_());
  return file;
}

std::shared_ptr<SoundClip> SoundClip::Silence(std::string name, float seconds) {
  auto clip = std::make_shared<SoundClip>();
  clip->name = std::move(name);
  clip->seconds = seconds;
  return clip;
}

}  // namespace engine
