#include "release/build_information.h"

#include <fmt/chrono.h>
#include <fmt/format.h>
#include <sys/utsname.h>

#include <chrono>
#include <fstream>

namespace release {

namespace {

constexpr int64_t TicksBeforeUnix = 621'355'968'000'000'000;

}  // namespace

BuildInformationData::BuildInformationData() {
  const auto now = std::chrono::system_clock::now();
  using Ticks = std::chrono::duration<int64_t, std::ratio<1, 10'000'000>>;
  Tick = std::chrono::duration_cast<Ticks>(now.time_since_epoch()).count() + TicksBeforeUnix;
  Time = fmt::format("{:%Y-%m-%d %H:%M:%S}Z", fmt::gmtime(std::chrono::system_clock::to_time_t(now)));
  if (utsname system{}; uname(&system) == 0) OSVersion = fmt::format("{} {}", system.sysname, system.release);
}

void BuildInformationData::ParseCommandLine(const CommandLineArgParser& options) {
  ReleaseType = options.GetStringKey(KEY_RELEASETYPE);
  Version = options.GetStringKey(KEY_VERSION);
  Append = options.HasKey(KEY_APPEND);
  OutputFile = options.GetStringKey(KEY_OUTPUT_FILE);
  PipelineNumber = options.GetStringKey(KEY_PIPELINE_NUMBER);
  BuildPipeline = options.GetStringKey(KEY_BUILD_PIPELINE);
  MachineName = options.GetStringKey(KEY_MACHINE_NAME);
}

BuildInformationData BuildInformationData::CreateFromCommandLine(const CommandLineArgParser& options) {
  BuildInformationData made;
  made.ParseCommandLine(options);
  return made;
}

std::optional<BuildInformationData>& BuildInformationData::Current() {
  static std::optional<BuildInformationData> current;
  return current;
}

BuildInformationData BuildInformationData::GetCurrent(const CommandLineArgParser& options) {
  return Current() ? *Current() : CreateFromCommandLine(options);
}

bool BuildInformationData::TryGetBuildPipeline(const CommandLineArgParser& options, std::string& name) {
  name = options.GetStringKey(KEY_BUILD_PIPELINE);
  return !name.empty();
}

std::string BuildInformationData::ToText() const {
  return fmt::format(
      "OSVersion: {}\nMachineName: {}\nTick: {}\nTime: {}\nReleaseType: {}\nVersion: {}\nOutputFile: {}\n"
      "PipelineNumber: {}\nBuildPipeline: {}\nAppend: {}\n",
      OSVersion, MachineName, Tick, Time, ReleaseType, Version, OutputFile, PipelineNumber, BuildPipeline, Append);
}

std::filesystem::path BuildInformationData::Write() const {
  const std::filesystem::path file = std::filesystem::path(OutputFile).replace_filename(FILE_NAME);
  std::ofstream stream(file);
  stream << ToText();
  stream.close();
  if (!stream) throw std::runtime_error("can't write " + file.string());
  return file;
}

}  // namespace release
