#include "services/version_gate.h"

#include <fmt/format.h>

#include <charconv>

#include "components/prelude.h"
#include "engine/engine.h"
#include "engine/files.h"
#include "engine/services.h"

namespace treadline {

namespace {

void Note(LogLevel level, std::string_view text) { Engine::Current().Get<Log>().Write(level, text); }

/// -1 for what is no number.
int64_t ReadNumber(std::string_view text) {
  constexpr std::string_view Blanks = " \t\r\n";
  const size_t start = std::min(text.find_first_not_of(Blanks), text.size());
  text = text.substr(start, text.find_last_not_of(Blanks) + 1 - start);
  int64_t number = -1;
  const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), number);
  return problem == std::errc() && end == text.data() + text.size() ? number : -1;
}

int64_t InstalledVersionCode() {
  const Files& files = Engine::Current().Get<Files>();
  std::vector<uint8_t> text;
  if (!files.Read(files.ShippedDir() / "pipeline_version.txt", text)) {
    Note(LogLevel::Warning, "[VersionGate] Could not read pipeline_version.txt: there is none");
    return -1;
  }
  return ReadNumber({reinterpret_cast<const char*>(text.data()), text.size()});
}

Task<> Evaluate() {
  constexpr std::chrono::minutes CacheWindow{15};
  constexpr std::chrono::seconds Patience{5};
  Services& services = Engine::Current().Get<Services>();
  RemoteConfig& config = services.Get<RemoteConfig>();
  const std::optional<MaybeText> fetched = co_await WithTimeout(config.Fetch(CacheWindow), Patience);
  if (!fetched) throw std::runtime_error("no answer");
  if (*fetched) throw std::runtime_error(**fetched);
  co_await config.Activate();
  const int64_t required = ReadNumber(config.Value("min_version_number_android").value_or(""));
  if (config.Value("version_filter_enabled_android") != "true" || required < 1) co_return;
  const int64_t installed = InstalledVersionCode();
  if (installed < 0 || installed >= required) co_return;
  Note(LogLevel::Info, fmt::format("[VersionGate] Installed versionCode {} is below required {} — forcing update.",
                                   installed, required));
  const MaybeText problem = co_await services.Get<Updates>().StartNow();
  if (problem) Note(LogLevel::Warning, "[AppUpdate] Immediate update did not complete: " + *problem);
}

}  // namespace

Task<> VersionGateController::EvaluateAndEnforceAsync() {
  try {
    co_await Evaluate();
  } catch (const std::exception& failure) {
    Note(LogLevel::Warning, fmt::format("[VersionGate] Skipping version gate because of an error: {}", failure.what()));
  }
}

}  // namespace treadline
