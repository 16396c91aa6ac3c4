#pragma once

#include <array>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "core/names.h"
#include "toolbox/forward.h"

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

 private:
  std::string type_;
};

/// Settings that a file may change. T is a plain record; `NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT` tells its
/// fields, and one that a file lacks keeps its default.
template <class T>
class JsonSettingsLoader {
 public:
  /// Read when first asked for: the player's own, else those of the game, else the defaults.
  T& Instance() {
    if (!instance_) instance_ = Load();
    return *instance_;
  }
  void AssignInstance(std::optional<T> instance) { instance_ = std::move(instance); }
  /// False when there is nothing to save or it could not be written; then the settings stay as they are.
  bool SavePersistentFile() {
    if (!instance_ || !text_.Write(nlohmann::json(*instance_).dump(4))) return false;
    instance_.reset();
    return true;
  }

 private:
  T Load() const {
    for (const auto source : std::array{SettingsText::Source::Persistent, SettingsText::Source::Shipped}) {
      const std::optional<std::string> text = text_.Read(source);
      if (!text) continue;
      try {
        return nlohmann::json::parse(*text).template get<T>();
      } catch (const nlohmann::json::exception& failure) {
        text_.Reject(source, failure.what());
      }
    }
    return {};
  }
  SettingsText text_{core::TypeName<T>()};
  std::optional<T> instance_;
};

}  // namespace toolbox
