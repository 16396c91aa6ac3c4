#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/names.h"
#include "engine/assets.h"
#include "engine/files.h"
#include "toolbox/forward.h"

namespace toolbox {

/// Settings that have to be there before the first scene asks for them.
struct IAsyncPreload {
  virtual ~IAsyncPreload() = default;
  virtual void Preload() = 0;
  /// Told when all the others are there, too.
  virtual void OnLoadFinished() {}
};

/// The preloaded settings of one type. T is any record that the game registers as settings.
template <class T>
class PreloadedDataAsset : public IAsyncPreload {
 public:
  static bool IsInitialized() { return instance_ != nullptr; }
  /// None, and a line in the log, when they were not loaded.
  static T* Instance() {
    if (!instance_)
      Engine::Current().Get<Log>().Write(LogLevel::Error, std::string(TypeName<T>()) + " must be preloaded");
    return instance_.get();
  }
  static void AssignInstance(std::shared_ptr<T> instance) { instance_ = std::move(instance); }
  /// Loads them on the spot if they aren't there.
  static void Load(const std::function<void(T&)>& tell = {}) {
    if (!instance_) PreloadedDataAsset().Preload();
    if (tell) tell(*instance_);
  }
  void Preload() override { instance_ = std::make_shared<T>(Engine::Current().Get<Assets>().Settings<T>()); }

 private:
  static inline std::shared_ptr<T> instance_;
};

/// Loads all settings that a program names, once. After a failure the next call tries again.
class BuildConfigLoader {
 public:
  void Add(std::unique_ptr<IAsyncPreload> settings) { settings_.push_back(std::move(settings)); }
  void InitializeAsync() {
    if (isDone_) return;
    for (const auto& each : settings_) each->Preload();
    for (const auto& each : settings_) each->OnLoadFinished();
    isDone_ = true;
  }

 private:
  std::vector<std::unique_ptr<IAsyncPreload>> settings_;
  bool isDone_ = false;
};

/// A service without settings: made when it is first asked for, and never again.
template <class T>
struct BasicSingleton {
  static T& Instance() {
    static T instance;
    return instance;
  }
};

}  // namespace toolbox
