#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/engine.h"
#include "engine/task.h"

namespace engine {

class Texture;
class Sprite;
class SpriteAtlas;
enum class Detail : uint8_t;
class Material;
class SoundClip;
class Font;
struct TextFile {
  std::string text;
};

class AssetLoad;

/// What references to assets of every type have in common: a claim on one load.
class AssetHandle {
 public:
  AssetHandle() = default;
  explicit AssetHandle(std::string key, std::string part = {}) : key_(std::move(key)), part_(std::move(part)) {}
  AssetHandle(const AssetHandle&);
  AssetHandle(AssetHandle&&) noexcept = default;
  AssetHandle& operator=(const AssetHandle&);
  AssetHandle& operator=(AssetHandle&&) noexcept = default;
  ~AssetHandle() = default;

  const std::string& Key() const { return key_; }
  const std::string& Part() const { return part_; }
  /// Returns at once; what was loaded before is there at once.
  void Load();
  void Release() { claim_.reset(); }
  /// Started and not released.
  bool IsValid() const { return claim_ != nullptr; }
  /// Loaded or failed.
  bool IsDone() const;

 protected:
  friend class AssetLoad;
  /// One owner of a load. Its callbacks run at the end of the load, unless it was released before.
  struct Claim {
    explicit Claim(std::shared_ptr<AssetLoad>);
    ~Claim();
    Claim(const Claim&) = delete;
    Claim& operator=(const Claim&) = delete;
    std::shared_ptr<AssetLoad> load;
    std::vector<std::function<void()>> whenDone;
  };
  std::shared_ptr<void> Value(TypeTag type) const;
  void WhenDone(std::function<void()>) const;
  Task<> UntilDone() const;
  void FinishNow() const;

  std::string key_, part_;
  std::shared_ptr<Claim> claim_;
};

/// One owner of an asset; copies hold the same load. A sprite is named by its sheet and, as the part, its own name.
template <class T>
class AssetRef : public AssetHandle {
 public:
  using AssetHandle::AssetHandle;
  bool HasFailed() const { return IsDone() && !Get(); }
  /// None while it loads, and when it failed.
  std::shared_ptr<T> Get() const { return std::static_pointer_cast<T>(Value(TagOf<T>())); }
  /// Told inside the call when nothing is left to wait for.
  void OnDone(std::function<void(const AssetRef&)> tell) {
    WhenDone([tell = std::move(tell), key = key_, part = part_] {
      AssetRef loaded(key, part);
      loaded.Load();
      tell(loaded);
    });
  }
  Task<> Loaded() const { return UntilDone(); }
  /// Loads it on the spot.
  std::shared_ptr<T> Wait() {
    if (!IsValid()) Load();
    FinishNow();
    return Get();
  }
};

/// Assets of any type, held together: what a scene or a template needs.
class AssetSet {
 public:
  AssetSet() = default;
  explicit AssetSet(std::span<const std::string> keys);
  bool IsDone() const;
  Task<> Loaded() const;
  void Wait() const;

 private:
  std::vector<AssetRef<void>> assets_;
};

/// Where the bytes of assets come from. Tests put one in its place that is slow or broken.
struct AssetSource {
  virtual ~AssetSource() = default;
  virtual bool IsReady(const std::string& file) const;
  /// Called by several threads at once.
  virtual std::optional<std::vector<uint8_t>> Read(const std::string& file) const = 0;
};

/// Everything that is loaded by name. Files are decoded on other threads and handed over between two frames.
class Assets : public Subsystem {
 public:
  Assets();
  ~Assets() override;

  /// A line for each asset: key, kind, file, labels, with tabs between them. The pictures of a sheet with the label
  /// "late" take no room on the graphics card before they are drawn.
  bool LoadManifest(const std::filesystem::path&);  // false when any of it can't be read
  bool Has(std::string_view key) const;
  /// From now on the asset is found under another key as well. Does nothing when there is no such asset.
  void Alias(std::string key, std::string_view asset);
  std::vector<std::string> KeysWithLabel(std::string_view label) const;
  /// What was asked for in vain so far: keys, and sprites as "sheet: name".
  const std::set<std::string>& Missing() const { return missing_; }
  /// Frees what has no owner; done within two frames.
  Task<> ReleaseUnused();

  /// An asset that the game makes instead of reading it: materials, templates.
  template <class T>
  void Provide(std::string key, std::function<std::shared_ptr<T>()> make) {
    ProvideAs(std::move(key), TagOf<T>(), [make = std::move(make)] { return std::shared_ptr<void>(make()); });
  }

  template <class T>
  void RegisterSettings(std::function<T()> make) {
    settings_[TagOf<T>()].make = [make = std::move(make)] { return std::make_shared<T>(make()); };
  }
  /// The one record of this type, made when it is first asked for.
  template <class T>
  T& Settings() {
    Setting& setting = settings_[TagOf<T>()];
    if (!setting.value && !setting.make) {
      WarnOfDefaults(TypeName<T>());
      setting.make = [] { return std::make_shared<T>(); };
    }
    if (!setting.value) setting.value = setting.make();
    return *static_cast<T*>(setting.value.get());
  }
  void ResetSettings();

  void SetSource(std::shared_ptr<const AssetSource>);
  /// Loads that are in memory or on their way there.
  int Count() const { return static_cast<int>(loads_.size()); }

  void Complete() override;

 private:
  friend class AssetHandle;
  friend class AssetLoad;
  struct Entry {
    std::string key, kind, file, labels;
    std::function<std::shared_ptr<void>()> make;
    TypeTag made = nullptr;  // what `make` makes
    bool HasLabel(std::string_view label) const;
  };
  struct Setting {
    std::function<std::shared_ptr<void>()> make;
    std::shared_ptr<void> value;
  };
  class Workers;

  void ProvideAs(std::string key, TypeTag type, std::function<std::shared_ptr<void>()> make);
  void WarnOfDefaults(std::string_view type) const;
  std::shared_ptr<AssetLoad> Find(const std::string& key);
  void Finish(const std::shared_ptr<AssetLoad>&);
  void DecodeHere(AssetLoad&);
  void Miss(std::string what);
  void HandOver(const std::shared_ptr<AssetLoad>&);
  void Forget(const std::shared_ptr<AssetLoad>&);
  void FitPictures();
  void Refit(const std::shared_ptr<AssetLoad>&);

  std::vector<Entry> entries_;                               // in the order of the manifest
  std::map<std::string, size_t, std::less<>> byKey_;         // into entries_
  std::map<std::string, std::shared_ptr<AssetLoad>> loads_;  // by file: two names of one asset share it
  std::vector<std::shared_ptr<AssetLoad>> unfinished_;       // in order of asking
  std::set<std::string> missing_;
  std::map<TypeTag, Setting> settings_;
  std::shared_ptr<const AssetSource> source_;
  struct Refitted {
    std::shared_ptr<AssetLoad> load, fresh;
  };
  std::vector<Refitted> refits_;
  Detail detail_{};
  std::unique_ptr<Workers> workers_;  // none while the frames themselves are the clock
};

}  // namespace engine
