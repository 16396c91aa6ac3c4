#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "engine/engine.h"

namespace treadline {

/// What the command line asks for.
struct Options {
  struct Screenshot {
    int64_t frame;
    std::filesystem::path file;
  };
  engine::EngineConfig engine;
  bool help = false, dumpDatabase = false, dumpSchedule = false, checkAssets = false, autoplay = false, garage = false,
       lessons = false;
  int64_t frames = -1;  // endless
  int switchSoak = 0;
  float from = 0;       // where a level begins; 0 for its start
  int randomPlay = -1;  // milliseconds between two taps; never
  std::string scene, level, language;
  std::string evening;  // what a new player holds on his way through the whole game
  std::filesystem::path inputScript, cloudDir, sound;
  std::vector<Screenshot> screenshots;
  struct {
    float every = 0;  // seconds; 0 takes none
    std::filesystem::path folder;
  } film;
  std::string problem;  // why these options make no sense; empty when they do

  /// A level is tried with a tank that fits, not with the player's own.
  bool IsTrialOfLevel() const { return !level.empty() && !lessons && !garage; }
};

/// Without the name of the program.
Options ReadOptions(std::span<const char* const> arguments);
/// In the developers' build, the settings file of this machine counts where the command line says nothing.
void UseOwnSettings(Options& options);
extern const char* const HelpText;

}  // namespace treadline
