#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <span>
#include <string>

#include "diary.h"
#include "findings.h"
#include "names.h"
#include "players/person.h"
#include "run.h"

/// What a level was to a person that has played all levels before it and owns what he earned.
struct RowLevel {
  static constexpr int MostTries = 12;  // then he is moved on, so that one wall doesn't hide the others
  using Name = std::array<char, 40>;    // of a record

  int tries = 0, stars = 0;
  bool isWon = false;
  bool wasEmpty = false;  // without a shell when a run should begin
  bool brokeOff = false;  // by a crash
  int waits = 0;          // for fuel
  int revivals = 0;       // for a video each
  int boxesTaken = 0, boxesLost = 0;
  std::array<Rest, 2> rests{};  // the longest ones of the last run
  int64_t tank = 0, boughtTank = 0;
  int boughtSteps = 0;
  float maxHP = 0;
  int silver = 0, gold = 0, science = 0, kits = 0, shells = 0;  // left when the last run began
  std::array<float, MostTries> lostAt{};
  std::array<Name, MostTries> killers{};
  static constexpr int Again = 20, FewestWins = 14;
  int winsAgain = 0;  // of so many further runs, when it took too many tries

  /// It took too many tries, and that was no bad luck.
  bool IsTooHard(const treadline::Person& who) const {
    return (!isWon || tries > who.mostTries) && winsAgain < FewestWins;
  }
};

/// Plays levels one after the other, with the save in this folder, and hands each to `tell` when it is done.
void PlayRow(std::span<const LevelText> levels, const treadline::Person& who, uint64_t seed,
             const std::filesystem::path& save, const std::function<void(size_t, const RowLevel&)>& tell);

/// A folder for a save, gone with this.
class RowFolder {
 public:
  RowFolder();
  ~RowFolder();
  RowFolder(const RowFolder&) = delete;
  RowFolder& operator=(const RowFolder&) = delete;
  const std::filesystem::path& Path() const { return path_; }

 private:
  std::filesystem::path path_;
};

/// For authors: one row as a table, level by level. Without a folder it begins with a new save.
Findings TellRow(std::span<const LevelText> levels, const treadline::Person& who, uint64_t seed,
                 const std::string& save);

/// Several rows of each person at once, and what they say about each campaign.
Findings ProveRows(std::span<const LevelText> levels, std::span<const treadline::Person> people, Seeds seeds, int jobs);
