#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/task.h"

namespace engine {

class Texture;
class Sprite;
class Material;
class SoundClip;
class Font;
struct TextFile {
  std::string text;
};
template <class T>
class AssetRef {  // one holder; copies hold the same load
 public:
  AssetRef() = default;
  explicit AssetRef(std::string key, std::string part = {});
  const std::string& Key() const;
  const std::string& Part() const;
  void Load();
  void Release();
  bool IsValid() const;
  bool IsDone() const;
  bool HasFailed() const;
  std::shared_ptr<T> Get() const;
  void OnDone(std::function<void(const AssetRef&)>);
  Task<> Loaded() const;
  std::shared_ptr<T> Wait();
};

class Assets {
 public:
  void LoadManifest(const std::filesystem::path&);
  std::vector<std::string> KeysWithLabel(std::string_view label) const;
  Task<> ReleaseUnused();
  template <class T>
  void RegisterSettings(std::function<T()> make);
  template <class T>
  T& Settings();
  void ResetSettings();
};

}  // namespace engine
