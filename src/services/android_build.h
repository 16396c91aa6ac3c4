#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace treadline {

// How the package for phones is put together. The game itself reads none of it.

struct AndroidBuildSetting {
  std::string Compression;
  std::vector<std::string> TextureTypes;
  bool ConnectProfiler = false, DeepProfile = false;
  bool CreateAAB = false, CreateSymbolsFile = false, GooglePlayGamesOnPC = false;
  bool ARMv7 = false, ARM64 = false, X86_64 = false;
  int MinSdkVersion = 23, TargetSdkVersion = 0;  // 0: the newest one
  bool EffectiveCreateAAB() const { return CreateAAB || GooglePlayGamesOnPC; }
  bool EffectiveARMv7() const { return ARMv7; }
  bool EffectiveARM64() const { return ARM64 || CreateAAB || GooglePlayGamesOnPC; }
  bool EffectiveX86_64() const { return X86_64 || GooglePlayGamesOnPC; }
};

struct AndroidDependencySetting {
  static constexpr std::string_view TAG_DISABLE = ".DISABLED";
  struct DependencyFile {
    std::string Name, GUID;
    bool Enabled = false;
  };
  std::vector<DependencyFile> Dependencies;
  bool IsValid = true;
};

/// Where the signing key lies. Its passwords are asked for when a package is signed, and are kept nowhere.
struct AndroidKeystoreSetting {
  std::string KeyPath, KeyAlias;
  bool IsValid() const { return !KeyPath.empty() && !KeyAlias.empty(); }
};

struct AndroidExtensions {
  /// Without its last part: 1.4.2 of 1.4.2.318.
  static std::string GetVersionNumberFromBuildID(std::string_view id) {
    return std::string(id.substr(0, id.rfind('.') == id.npos ? 0 : id.rfind('.')));
  }
};

struct AndroidRuntimeUtility {
  /// The phone's game in the frame of a computer; this one is a computer's own.
  static constexpr bool IsGooglePlayGamesOnPC = false;
};

}  // namespace treadline
