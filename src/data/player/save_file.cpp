#include "data/player/save_file.h"

#include <fmt/chrono.h>
#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <sstream>
#include <thread>

#include "data/player/save_text.h"

namespace treadline {

using namespace engine;

namespace {

using Path = LocalSaveFile::Path;

Files& Disk() { return Engine::Current().Get<Files>(); }

Path With(Path path, std::string_view suffix) { return path += suffix; }

uint64_t HashOf(std::string_view text) {
  uint64_t hash = 0xCBF29CE484222325u;
  for (const char c : text) hash = (hash ^ static_cast<uint8_t>(c)) * 0x100000001B3u;
  return hash;
}

std::string_view TextOf(std::span<const uint8_t> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

constexpr std::string_view BetweenRecords = "}{";

size_t RecordCount(std::span<const uint8_t> bytes) {
  const std::string_view text = TextOf(bytes);
  size_t count = 1;
  for (size_t at = 0; (at = text.find(BetweenRecords, at)) != text.npos; ++at) ++count;
  return count;
}

// The text of a save has no end mark: cut between two records it still reads well. The seals of the last saves tell.

constexpr size_t SealsKept = 8;

std::vector<SaveSeal> ReadSeals(const Path& path) {
  std::vector<uint8_t> text;
  Disk().Read(With(path, ".seals"), text);
  std::istringstream lines{std::string(TextOf(text))};
  std::vector<SaveSeal> seals;
  for (SaveSeal seal; seals.size() < SealsKept && lines >> seal.Length >> seal.Hash >> seal.Player;)
    seals.push_back(seal);
  return seals;
}

void AddSeal(const Path& path, const SaveSeal& seal) {
  std::vector<SaveSeal> seals = ReadSeals(path);
  std::erase(seals, seal);
  seals.insert(seals.begin(), seal);
  std::string text;
  for (size_t i = 0; i < std::min(seals.size(), SealsKept); ++i)
    text += fmt::format("{} {} {}\n", seals[i].Length, seals[i].Hash, seals[i].Player);
  Disk().Write(With(path, ".seals"), {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

enum class Condition : uint8_t { Missing, OutOfReach, Damaged, Unknown, Sealed };

struct Examined {
  Condition condition = Condition::Missing;
  SaveBytes bytes;
  bool IsWhole() const { return condition >= Condition::Unknown; }
};

Condition Judge(std::span<const uint8_t> bytes, const std::vector<SaveSeal>& seals) {
  const SaveSeal seal = SaveSeal::Of(bytes);
  const bool isSealed = std::ranges::find(seals, seal) != seals.end();
  const bool isKnown = std::ranges::find(seals, seal.Player, &SaveSeal::Player) != seals.end();
  if ((isKnown && !isSealed) || !SaveFileDeserializer::IsComplete(bytes)) return Condition::Damaged;
  return isSealed ? Condition::Sealed : Condition::Unknown;
}

Examined Examine(const Path& path, const std::vector<SaveSeal>& seals) {
  constexpr uintmax_t MostBytes = 64 << 20;
  std::error_code problem;
  if (const uintmax_t size = std::filesystem::file_size(path, problem); !problem && size > MostBytes)
    return {Condition::Damaged, {}};
  std::vector<uint8_t> bytes;
  FileResult read = Disk().Read(path, bytes);
  for (int again = 0; again < 3 && !read && read.problem != FileProblem::Missing; ++again) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // it may be a moment's trouble
    read = Disk().Read(path, bytes);
  }
  if (!read) return {read.problem == FileProblem::Missing ? Condition::Missing : Condition::OutOfReach, {}};
  const Condition condition = Judge(bytes, seals);
  return {condition, std::make_shared<const std::vector<uint8_t>>(std::move(bytes))};
}

/// Most of what the backup holds is gone, though nothing ever goes.
bool HasLostRecords(const Examined& main, const Examined& backup) {
  return backup.IsWhole() && RecordCount(*main.bytes) < RecordCount(*backup.bytes) * 3 / 4;
}

}  // namespace

SaveSeal SaveSeal::Of(std::span<const uint8_t> bytes) {
  const std::string_view text = TextOf(bytes);
  // The player's record holds the time that was played, so no two saves have the same.
  const size_t player = text.find("\"Player\":true"), before = text.rfind(BetweenRecords, player);
  const size_t start = before == text.npos ? 0 : before + 1;
  const size_t end = std::min(text.find(BetweenRecords, player), text.size() - 1);
  return {text.size(), HashOf(text), player == text.npos ? 0 : HashOf(text.substr(start, end - start))};
}

LocalSaveLoadResult LocalSaveFile::Load(const Path& path) {
  using enum LocalSaveStateEnum;
  const Path backupPath = With(path, ".bak");
  const std::vector<SaveSeal> seals = ReadSeals(path);
  Examined main = Examine(path, seals);
  if (main.condition == Condition::Missing) {
    // The last run may have ended when the old save was put away and the new one not yet in its place.
    const Path next = With(path, ".tmp");
    if (Examine(next, seals).condition == Condition::Sealed && Disk().Replace(next, path)) main = Examine(path, seals);
  }
  if (main.condition == Condition::Sealed) return {Main, main.bytes};
  const Examined backup = Examine(backupPath, seals);
  if (main.condition == Condition::Unknown && !HasLostRecords(main, backup)) return {Main, main.bytes};
  if (main.condition == Condition::Missing && backup.condition == Condition::Missing) return {Missing, {}};

  if (main.condition != Condition::OutOfReach) MoveAside(path);
  if (backup.IsWhole()) return {Backup, backup.bytes};
  if (backup.condition != Condition::OutOfReach) MoveAside(backupPath);
  return {Unreadable, {}};
}

FileResult LocalSaveFile::Write(const Path& path, std::string_view text, const SaveSeal& mine) {
  const Path temporary = With(path, ".tmp"), backup = With(path, ".bak");
  const std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(text.data()), text.size());
  FileResult result = Disk().WriteFlushed(temporary, bytes);
  if (result) {
    AddSeal(path, SaveSeal::Of(bytes));
    std::vector<uint8_t> present;
    const bool isMine = Disk().Read(path, present) && SaveSeal::Of(present) == mine;
    if (isMine) {
      result = Disk().Replace(path, backup);
    } else {
      MoveAside(path, ".replaced_");
      if (mine == SaveSeal{}) MoveAside(backup, ".replaced_");
      if (Disk().Exists(path)) result = {FileProblem::Io, EEXIST};
    }
    if (result) result = Disk().Replace(temporary, path);
    if (!result && isMine && !Disk().Exists(path)) Disk().Replace(backup, path);
  }
  if (!result) Disk().Delete(temporary);
  return result;
}

void LocalSaveFile::KeepStranger(const Path& path, std::span<const uint8_t> bytes) {
  const SaveSeal seal = SaveSeal::Of(bytes);
  const std::vector<SaveSeal> mine = ReadSeals(path);
  if (std::ranges::find(mine, seal) == mine.end()) KeepCopy(path, fmt::format(".cloud_{:016x}", seal.Hash), bytes);
}

void LocalSaveFile::KeepCopy(const Path& path, std::string_view why, std::span<const uint8_t> bytes) {
  const Path copy = With(path, why);
  if (!Disk().Exists(copy) && !Disk().Write(copy, bytes))
    ecs::Log("LocalSaveFile", "Could not keep " + copy.string(), ecs::LogKind::AlwaysError);
}

void LocalSaveFile::MoveAside(const Path& path, std::string_view why) {
  if (!Disk().Exists(path)) return;
  const auto now = std::chrono::time_point_cast<std::chrono::seconds>(std::chrono::system_clock::now());
  const Path name = With(path, fmt::format("{}{:%Y%m%d_%H%M%S}", why, now));
  Path free = name;
  for (int next = 1; Disk().Exists(free); ++next) free = With(name, "_" + std::to_string(next));
  if (!Disk().Move(path, free) && Disk().Copy(path, free, false)) Disk().Delete(path);
}

}  // namespace treadline
