#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "components/prelude.h"
#include "engine/services.h"

namespace treadline {

/// Lies beside the save or the game's data and never in the sources, since it holds a key.
struct AmplitudeSettings {
  enum class ServerZone { US, EU };
  std::string AndroidApiKey, IOSApiKey;
  ServerZone Zone = ServerZone::US;
  bool TrackSessionEvents = true;
  int MinTimeBetweenSessionsMillis = 0, EventUploadPeriodSeconds = 0;  // 0 leaves it to the service
  bool OptOut = false, Logging = false;
  const std::string& ApiKey() const { return AndroidApiKey; }
};

/// Statistics of single players: events, and what each of them is like. Silent when the service did not start.
class AmplitudeService {
 public:
  using Key = std::string_view;
  using Value = Properties::value_type::second_type;

  AmplitudeService();
  /// Once; later calls do nothing.
  void Initialize();
  void TrackEvent(std::string_view name, const Properties& = {});

  void SetUserProperty(Key key, Value value) { ChangeUser("set", {{std::string(key), std::move(value)}}); }
  void SetUserProperties(const Properties& all) { ChangeUser("set", all); }
  /// Unless the player has one already.
  void SetUserPropertyOnce(Key key, Value value) { ChangeUser("setOnce", {{std::string(key), std::move(value)}}); }
  void IncrementUserProperty(Key key, Value by) { ChangeUser("add", {{std::string(key), std::move(by)}}); }
  void UnsetUserProperty(Key key) { ChangeUser("unset", {{std::string(key), ""}}); }
  void ClearUserProperties() { ChangeUser("clearAll", {}); }

  void SetUserId(std::string_view user);
  void SetOptOut(bool isOut);
  void Flush();
  std::string DeviceId() const { return isStarted_ ? client_.DeviceId() : std::string(); }
  int64_t SessionId() const { return isStarted_ ? client_.RunId() : 0; }
  void RegenerateDeviceId();

  /// What every seen advertisement is told with.
  std::function<Properties()> CommonPropertiesProvider;
  /// What is there already stays as it is.
  void MergeCommonProperties(Properties& all) const;

  /// The form in which a key may be shown.
  static std::string MaskKey(std::string_view key);
  /// "Stars=3" for each; texts of several words stand in quotes.
  static std::vector<std::string> FormatProps(const Properties& all);

 private:
  void ChangeUser(std::string_view operation, const Properties& values);
  void OnImpressionDataReady(const AdImpression& seen);
  static void Log(std::string_view text, LogLevel level = LogLevel::Info);

  Analytics& client_;
  Signal<AdImpression>::Connection impressions_;
  bool isInitialized_ = false, isStarted_ = false;
};

}  // namespace treadline
