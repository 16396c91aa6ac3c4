#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <limits>
#include <map>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

#include "engine/files.h"
#include "toolbox/forward.h"

namespace toolbox {

/// Moments and spans of time as text, and as the milliseconds since 1970 that servers speak. Spans are in ticks.
struct DateHelper {
  static constexpr int64_t TicksPerMillisecond = WallClock::TicksPerSecond / 1000;

  static int64_t GetCurrentUTCTimeTicks();
  /// The same as text.
  static std::string GetRealTime() { return std::to_string(GetCurrentUTCTimeTicks()); }
  /// 20240131170509
  static std::string GetTimeStamp(UtcTime time);
  /// 2024_01_31_17_05_09, for names of files.
  static std::string GetPathFormatted(UtcTime time);
  /// 2024-01-31 17:05:09
  static std::string GetFormattedTime(UtcTime time) { return WallClock::Text(time); }
  /// 26:03:04; as many hours as there are.
  static std::string GetFormattedTime(int64_t span);
  /// The minutes and seconds beside the hours.
  static std::string GetTimeInMinSec(int64_t span);
  /// What is still to come when all parts take as long as those that are done.
  static int64_t CalculateRemainingTime(int64_t timeElapsed, int64_t processedCount, int64_t maxCount) {
    return processedCount == 0 ? 0 : timeElapsed / processedCount * (maxCount - processedCount);
  }
  static int64_t ToEpochTime(UtcTime time) { return (time.ticks - WallClock::UnixEpoch) / TicksPerMillisecond; }
  static UtcTime EpochToTime(int64_t time) { return {time * TicksPerMillisecond + WallClock::UnixEpoch}; }
};

/// How long something takes that is done again and again, in nanoseconds.
class SWProfiler {
 public:
  int64_t Min = 0, Max = 0, Last = 0, Total = 0, TotalFrames = 0;
  float Avg = 0;

  void Start() { start_ = WallClock::Steady(); }
  void Stop() { Collect(static_cast<int64_t>((WallClock::Steady() - start_) * 1e9)); }
  void Measure(const std::function<void()>& action);
  void Collect(int64_t nanoseconds);
  void ResetStatistics() { *this = SWProfiler(); }
  std::string ToString() const;

 private:
  double start_ = 0;
};

/// Lines in the log that players never get.
struct ZarvLogger {
  static void Log(std::string_view text, const Object* about = nullptr) { Write(LogLevel::Info, text, about); }
  static void LogWarning(std::string_view text, const Object* about = nullptr) {
    Write(LogLevel::Warning, text, about);
  }
  static void LogError(std::string_view text, const Object* about = nullptr) { Write(LogLevel::Error, text, about); }
  static void LogException(const std::exception& failure, const Object* about = nullptr) {
    LogError(failure.what(), about);
  }

 private:
  static void Write(LogLevel level, std::string_view text, const Object* about);
};

struct DebugHelper {
  /// How long each timed run took, by the name of its group.
  using Times = std::map<std::string, std::vector<float>, std::less<>>;
  static inline Times Ticks, Milliseconds;

  /// How long it takes, in ticks of 100 nanoseconds.
  static int64_t TimeMethodTick(const std::function<void()>& method);
  /// "Tick: 41000 Ms: 4"
  static std::string TimeMethod(const std::function<void()>& method);
  /// Adds the time to those of a group.
  static void TimeMethod(const std::function<void()>& method, const std::string& group);
  static std::string_view CurrentMethodName(const char* method = __builtin_FUNCTION()) { return method; }
  /// Names this line of the program by a number.
  static int32_t GetLineNumber(std::source_location place = std::source_location::current());
  /// Notes in the log that the program came by here.
  static void LogMethodName(std::string_view message = {}, const char* method = __builtin_FUNCTION());
};

struct DebugDrawExtension {
  /// The outline of a place in the world, for one frame.
  static void DrawRect(const Rect& rect, Color color = {1, 1, 1, 1});
};

}  // namespace toolbox
