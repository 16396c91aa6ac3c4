#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/files.h"
#include "messages/analytics.h"

namespace treadline {

using SaveBytes = std::shared_ptr<const std::vector<uint8_t>>;

struct LocalSaveLoadResult {
  LocalSaveStateEnum State = LocalSaveStateEnum::Missing;
  SaveBytes Data;
  bool IsAltered = false;  // the game has not written it so, but nothing better is there
};

/// Tells one save from all others, and from itself after damage: the time played and the rest have a sum each, and one
/// changed byte can't spoil both.
struct SaveSeal {
  uint64_t Hash = 0, PlayTimeAt = 0, PlayTimeLength = 0, PlayTime = 0, Rest = 0;
  static SaveSeal Of(std::span<const uint8_t> bytes);
  /// These bytes were the sealed save once, and are no longer.
  bool IsBrokenBy(std::span<const uint8_t> bytes) const;
  friend bool operator==(const SaveSeal&, const SaveSeal&) = default;
};

/// Stands on the player's world while the last save could not be written.
struct SaveFailure {
  engine::FileProblem Problem;
};

/// Stands on the player's world when the save that was there could not be continued as it was, until the player is
/// told.
struct SaveLost {
  bool HasRest = false;  // what could still be read goes on; else a new player has begun
};

/// The save on this device and its companions: the save before it (.bak), the one being written (.tmp), the seals of
/// what was written lately (.seals), and whatever was moved aside.
///
/// Only two files are ever replaced: what this run has read or written itself, and the backup of it.
class LocalSaveFile {
 public:
  using Path = std::filesystem::path;

  /// The last save that is whole, or else the better one of those that can be read at all. What is damaged is moved
  /// aside; what can't be reached now stays.
  static LocalSaveLoadResult Load(const Path& path);

  /// Returns when the text is on the device. `mine` is the save that the text continues; anything else found in its
  /// place is moved aside first. After a failure the files are as they were.
  static engine::FileResult Write(const Path& path, std::string_view text, const SaveSeal& mine);

  /// What was played since the last save that succeeded is on no device.
  static bool HasLastWriteFailed() { return hasFailed_; }

  /// Keeps a save from elsewhere that is not played here. False when this device has written it.
  static bool KeepStranger(const Path& path, std::span<const uint8_t> bytes);

  /// Keeps these bytes beside the save, under its name and the reason. The first copy of a name stays; `KeepEachCopy`
  /// numbers those that differ from it.
  static void KeepCopy(const Path& path, std::string_view why, std::span<const uint8_t> bytes);
  static void KeepEachCopy(const Path& path, std::string_view why, std::span<const uint8_t> bytes);
  /// The same for the backup, which the next saves replace.
  static void KeepBackup(const Path& path);

  /// Gives a file another name that says why, when, and if need be how often.
  static void MoveAside(const Path& path, std::string_view why = ".unreadable_");

 private:
  static inline std::atomic<bool> hasFailed_ = false;
};

}  // namespace treadline
