#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "toolbox/forward.h"

namespace toolbox {

struct IntIntPair {
  int Key = 0, Value = 0;
};

/// Reads a file line by line; it is opened by the first step.
class FileByLines {
 public:
  explicit FileByLines(std::filesystem::path path) : path_(std::move(path)) {}
  /// None when all have been read.
  std::optional<std::string> Next();

 private:
  std::filesystem::path path_;
  std::ifstream file_;
};

/// Whole files. What fails is thrown, except where it says Try.
struct FileHelper {
  using Path = std::filesystem::path;
  using Lines = std::vector<std::string>;

  static std::vector<uint8_t> ReadAllBytes(const Path&);
  static std::string ReadAllText(const Path&);
  static Lines ReadAllLines(const Path&);
  static FileByLines GetFileByLines(const Path& path) { return FileByLines(path); }
  static bool ContainsString(const Path&, std::span<const std::string_view> searched);

  static void WriteAllBytes(const Path&, std::span<const uint8_t>);
  static void WriteAllText(const Path&, std::string_view);
  /// Each with its end.
  static void WriteAllLines(const Path&, const Lines&);
  /// Ends between them only.
  static void WriteLinesToFile(const Lines&, const Path&);
  /// On a line of its own.
  static void AppendText(const Path&, std::string_view);
  static bool TryWriteAllText(const Path&, std::string_view);
  static bool TryWriteAllBytes(const Path&, std::span<const uint8_t>);
};

struct PathHelper {
  static std::filesystem::path ShippedRawFilesFolder();
  /// Where the player's own files lie. Made at the first question.
  static std::filesystem::path Documents();
};

/// Whole folders.
struct DirectoryHelper {
  using Path = std::filesystem::path;
  /// True when it did not exist.
  static bool CreateIfNotExists(const Path& folder);
  /// True when it existed.
  static bool DeleteIfExists(const Path& folder);
  /// Without files; folders do not count.
  static bool IsEmpty(const Path& folder);
  /// All files below it whose names fit, such as "*.txt".
  static std::vector<Path> GetFiles(const Path& folder, const std::string& filter = "*");
  /// Copies files over those of the same name, but none that end like this. Never into itself.
  static void Copy(const Path& from, const Path& to, bool withFolders, std::string_view exceptExtension = {});
  /// Takes away what such a copy has brought.
  static void Delete(const Path& from, const Path& to, bool withFolders, std::string_view exceptExtension = {});
};

}  // namespace toolbox
