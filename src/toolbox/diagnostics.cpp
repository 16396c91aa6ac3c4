#include "toolbox/diagnostics.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/engine.h"
#include "engine/graphics.h"
#include "toolbox/fast_string.h"
#include "toolbox/text.h"

namespace toolbox {

int64_t DateHelper::GetCurrentUTCTimeTicks() { return Engine::Current().Get<WallClock>().Now().ticks; }

std::string DateHelper::GetTimeStamp(UtcTime time) {
  std::string text = WallClock::Text(time);
  std::erase_if(text, [](char c) { return c < '0' || c > '9'; });
  return text;
}

std::string DateHelper::GetPathFormatted(UtcTime time) {
  std::string text = WallClock::Text(time);
  std::ranges::replace_if(
      text, [](char c) { return c < '0' || c > '9'; }, '_');
  return text;
}

std::string DateHelper::GetFormattedTime(int64_t span) {
  return FastString().AppendTickAsTimeHH_MM_SS(span).ToString();
}

std::string DateHelper::GetTimeInMinSec(int64_t span) {
  constexpr int64_t TicksPerHour = 3600 * WallClock::TicksPerSecond;
  return FastString().AppendTickAsTime(span % TicksPerHour).ToString();
}

void SWProfiler::Measure(const std::function<void()>& action) {
  Start();
  action();
  Stop();
}

void SWProfiler::Collect(int64_t nanoseconds) {
  Last = nanoseconds;
  Min = TotalFrames == 0 ? Last : std::min(Min, Last);
  Max = TotalFrames == 0 ? Last : std::max(Max, Last);
  Total += Last;
  Avg = static_cast<float>(Total) / static_cast<float>(++TotalFrames);
}

std::string SWProfiler::ToString() const {
  return fmt::format("Last: {} | Min: {} | Max: {} | AVG: {} | Total: {} | Frames: {}", Last, Min, Max, Avg, Total,
                     TotalFrames);
}

void ZarvLogger::Write(LogLevel level, std::string_view text, const Object* about) {
  if (Engine::Current().Config().devBuild) Engine::Current().Get<engine::Log>().Write(level, text, about);
}

int64_t DebugHelper::TimeMethodTick(const std::function<void()>& method) {
  SWProfiler profiler;
  profiler.Measure(method);
  return profiler.Last / 100;
}

std::string DebugHelper::TimeMethod(const std::function<void()>& method) {
  const int64_t ticks = TimeMethodTick(method);
  return fmt::format("Tick: {} Ms: {}", ticks, ticks / DateHelper::TicksPerMillisecond);
}

void DebugHelper::TimeMethod(const std::function<void()>& method, const std::string& group) {
  const auto ticks = static_cast<float>(TimeMethodTick(method));
  Ticks[group].push_back(ticks);
  Milliseconds[group].push_back(ticks / DateHelper::TicksPerMillisecond);
}

int32_t DebugHelper::GetLineNumber(std::source_location place) {
  return StringExtension::GetStableHashCode(fmt::format("{}{}", place.file_name(), place.line()));
}

void DebugHelper::LogMethodName(std::string_view message, const char* method) {
  Engine::Current().Get<Log>().Write(LogLevel::Info, fmt::format("{} {}", method, message));
}

void DebugDrawExtension::DrawRect(const Rect& rect, Color color) {
  Graphics& graphics = Engine::Current().Get<Graphics>();
  const Vec2 low = rect.min, high = rect.Max();
  const auto line = [&](Vec2 from, Vec2 to) { graphics.DebugLine(Vec3(from, 0), Vec3(to, 0), color); };
  line(low, {high.x, low.y});
  line(low, {low.x, high.y});
  line({low.x, high.y}, high);
  line({high.x, low.y}, high);
}

}  // namespace toolbox
