#pragma once

#include <array>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "core/names.h"
#include "toolbox/file_tools.h"

namespace toolbox {

/// Where the text of some settings lies: a copy of the player's own, and one that came with the game.
class SettingsText {
 public:
  enum class Source { Persistent, Shipped };
  explicit SettingsText(std::string_view type) : type_(type) {}
  /// None when there is no such copy.
  std::optional<std::string> Read(Source source) const;
  /// Tells that a copy makes no sense. The player's own is put aside, so that the next start finds the other.
  void Reject(Source source, std::string_view why) const;
  bool Write(const std::string& text) const;
  std::filesystem::path PathOf(Source source) const;

 private:
  std::string type_;
};

/// Records as JSON files.
struct JsonFileSerializer {
  static constexpr uint8_t VersionNumber = 2;
  template <class T>
  static bool Save(const T& record, const std::filesystem::path& file) {
    return FileHelper::TryWriteAllText(file, nlohmann::json(record).dump());
  }
  /// None when there is no such file or nothing in it.
  template <class T>
  static std::optional<T> TryLoad(const std::filesystem::path& file) {
    if (!std::filesystem::exists(file)) return {};
    const std::string text = FileHelper::ReadAllText(file);
    if (text.find_first_not_of(" \t\r\n") == std::string::npos) return {};
    return DeserializeObject<T>(text);
  }
  /// Throws when it is no JSON of a T.
  template <class T>
  static T DeserializeObject(std::string_view text) {
    return nlohmann::json::parse(text).template get<T>();
  }
  template <class T>
  static T DeepClone(const T& record) {
    return nlohmann::json(record).template get<T>();
  }
};

template <class T>
class Loader;

/// Settings that a file may change, one record of each kind for the whole program. T is a plain record;
/// `NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT` tells its fields, and one that a file lacks keeps its default.
template <class T>
class JsonSettingsLoader {
 public:
  /// Read when first asked for: the player's own, else those of the game, else the defaults.
  static T& Instance() {
    if (!instance) AssignInstance(Load());
    return *instance;
  }
  static void AssignInstance(std::optional<T> settings) {
    instance = std::move(settings);
    isNew = true;
  }
  /// False when there is nothing to save or it could not be written; then the settings stay as they are.
  static bool SavePersistentFile() {
    if (!instance || !SettingsText(core::TypeName<T>()).Write(nlohmann::json(*instance).dump(4))) return false;
    instance.reset();
    return true;
  }

 private:
  friend class Loader<T>;
  static T Load() {
    const SettingsText settings(core::TypeName<T>());
    for (const auto source : std::array{SettingsText::Source::Persistent, SettingsText::Source::Shipped}) {
      const std::optional<std::string> text = settings.Read(source);
      if (!text) continue;
      try {
        return nlohmann::json::parse(*text).template get<T>();
      } catch (const nlohmann::json::exception& failure) {
        settings.Reject(source, failure.what());
      }
    }
    return {};
  }
  static inline std::optional<T> instance;
  static inline bool isNew = true;  // nothing has told them yet that they have been read
};

/// Settings that are told when they have been read: T may have an `OnAfterLoad()`.
template <class T>
class Loader {
 public:
  static T& Instance() {
    T& settings = JsonSettingsLoader<T>::Instance();
    const bool isNew = std::exchange(JsonSettingsLoader<T>::isNew, false);
    if constexpr (requires { settings.OnAfterLoad(); })
      if (isNew) settings.OnAfterLoad();
    return settings;
  }
  /// The next question reads them again.
  static void RecacheInstance() { AssignInstance({}); }
  static void AssignInstance(std::optional<T> settings) {
    const bool isThere = settings.has_value();
    JsonSettingsLoader<T>::AssignInstance(std::move(settings));
    if (isThere) Instance();
  }
  /// They stay as they are.
  static bool SavePersistentFile() {
    const SettingsText text(core::TypeName<T>());
    return JsonSettingsLoader<T>::instance &&
           JsonFileSerializer::Save(JsonSettingsLoader<T>::Instance(), text.PathOf(SettingsText::Source::Persistent));
  }
};

}  // namespace toolbox
