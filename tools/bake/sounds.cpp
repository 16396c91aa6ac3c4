#include "sounds.h"

#include <fmt/format.h>
#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <sstream>
#include <stdexcept>

#include "synth.h"

namespace bake {

namespace {

constexpr int Version = 5;  // raise it when the same recipe sounds different

constexpr double LongEffect = 15;  // seconds: what lasts longer stays compressed in memory

struct Clip {
  std::string key, name;
  double seconds = 0;
};

/// The lines of a recipe without comments. "like tank-fire cylinders=8" takes over another recipe, in which
/// $cylinders stands for 8.
std::string Recipe(const Path& folder, const std::string& name, const Step& values, int depth = 0) {
  if (depth > 4) throw std::runtime_error("recipes that are like one another without end");
  std::istringstream lines(ReadFile(folder / (name + ".txt")));
  std::string recipe;
  for (std::string line; std::getline(lines, line);) {
    if (const size_t comment = line.find("//"); comment != std::string::npos) line.resize(comment);
    for (size_t dollar = line.find('$'); dollar != std::string::npos; dollar = line.find('$')) {
      size_t end = dollar + 1;
      while (end < line.size() && (std::isalnum(static_cast<unsigned char>(line[end])) || line[end] == '-')) ++end;
      const auto value = values.values.find(line.substr(dollar + 1, end - dollar - 1));
      if (value == values.values.end())
        throw std::runtime_error("nothing says what " + line.substr(dollar, end - dollar) + " is");
      line.replace(dollar, end - dollar, value->second);
    }
    const Step step(line);
    if (step.verb == "like") {
      recipe += Recipe(folder, step.Word(0), step, depth + 1);
    } else if (!step.verb.empty()) {
      recipe += line + '\n';
    }
  }
  return recipe;
}

struct MemoryFile {
  std::string bytes;
  sf_count_t at = 0;
};

std::string Encode(const std::vector<float>& samples, int channels, bool small) {
  SF_VIRTUAL_IO memory{};
  memory.get_filelen = [](void* user) { return static_cast<sf_count_t>(static_cast<MemoryFile*>(user)->bytes.size()); };
  memory.seek = [](sf_count_t offset, int from, void* user) {
    auto& file = *static_cast<MemoryFile*>(user);
    file.at = offset + (from == SEEK_CUR ? file.at : from == SEEK_END ? static_cast<sf_count_t>(file.bytes.size()) : 0);
    return file.at;
  };
  memory.read = [](void* to, sf_count_t count, void* user) {
    auto& file = *static_cast<MemoryFile*>(user);
    count = std::clamp<sf_count_t>(static_cast<sf_count_t>(file.bytes.size()) - file.at, 0, count);
    std::memcpy(to, file.bytes.data() + file.at, static_cast<size_t>(count));
    file.at += count;
    return count;
  };
  memory.write = [](const void* from, sf_count_t count, void* user) {
    auto& file = *static_cast<MemoryFile*>(user);
    const auto end = static_cast<size_t>(file.at + count);
    if (end > file.bytes.size()) file.bytes.resize(end);
    std::memcpy(file.bytes.data() + file.at, from, static_cast<size_t>(count));
    file.at += count;
    return count;
  };
  memory.tell = [](void* user) { return static_cast<MemoryFile*>(user)->at; };

  MemoryFile file;
  SF_INFO info{};
  info.samplerate = SampleRate;
  info.channels = channels;
  info.format = small ? SF_FORMAT_OGG | SF_FORMAT_VORBIS : SF_FORMAT_FLAC | SF_FORMAT_PCM_16;
  SNDFILE* sound = sf_open_virtual(&memory, SFM_WRITE, &info, &file);
  if (!sound) throw std::runtime_error(sf_strerror(nullptr));
  double quality = .5;
  if (small) sf_command(sound, SFC_SET_VBR_ENCODING_QUALITY, &quality, sizeof quality);
  // The Vorbis encoder keeps its window on the stack: long pieces in one go would overflow it.
  const auto frames = static_cast<sf_count_t>(samples.size()) / channels;
  for (sf_count_t at = 0; at < frames; at += 4096)
    sf_writef_float(sound, samples.data() + at * channels, std::min<sf_count_t>(4096, frames - at));
  sf_close(sound);
  return file.bytes;
}

std::string Render(const std::string& recipe, double seconds, uint64_t seed) {
  Synth synth(seconds, seed);
  std::istringstream lines(recipe);
  for (std::string line; std::getline(lines, line);) {
    try {
      synth.Follow(Step(line));
    } catch (const std::exception& error) {
      throw std::runtime_error(fmt::format("\"{}\": {}", line, error.what()));
    }
  }
  const std::vector<float> samples = synth.Finish();
  return Encode(samples, synth.Channels(), seconds > LongEffect);
}

}  // namespace

void BakeSounds(const Path& sounds, const Cache& cache, Output& output) {
  std::vector<Clip> clips;
  std::istringstream lines(ReadFile(sounds / "clips.txt"));
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    Clip clip;
    if (words >> clip.key && clip.key != "//" && words >> clip.seconds >> clip.name) clips.push_back(std::move(clip));
  }
  InParallel(clips.size(), [&](size_t i) {
    const Clip& clip = clips[i];
    if (!std::filesystem::exists(sounds / (clip.name + ".txt"))) {
      output.Add(clip.key, "silence", fmt::format("{}", clip.seconds), clip.name);
      return;
    }
    try {
      const std::string recipe = Recipe(sounds, clip.name, Step(""));
      const std::string source = fmt::format("sound {} {} {}\n{}", Version, clip.seconds, clip.name, recipe);
      const std::string file = "sounds/" + clip.name + (clip.seconds > LongEffect ? ".ogg" : ".flac");
      if (output.IsStale(file, Hash(source)))
        WriteFile(output.In(file), cache.Get(source, [&] { return Render(recipe, clip.seconds, Hash(clip.name)); }));
      output.Add(clip.key, "sound", file, clip.name);
    } catch (const std::exception& error) {
      throw std::runtime_error("sound " + clip.name + ": " + error.what());
    }
  });
}

}  // namespace bake
