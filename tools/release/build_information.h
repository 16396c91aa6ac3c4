#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "release/command_line.h"

namespace release {

/// Where, when and as what a build was made.
struct BuildInformationData {
  static constexpr std::string_view FILE_NAME = "buildinfo.txt";
  static constexpr std::string_view KEY_RELEASETYPE = "-releaseType", KEY_VERSION = "-versionNumber",
                                    KEY_APPEND = "-append", KEY_OUTPUT_FILE = "-outputFile",
                                    KEY_PIPELINE_NUMBER = "-pipelineNumber", KEY_BUILD_PIPELINE = "-buildPipeline",
                                    KEY_MACHINE_NAME = "-machineName";

  std::string OSVersion;
  std::string MachineName;  // personal: only what the command line says
  int64_t Tick = 0;         // of 100 nanoseconds, since the year 1
  std::string Time;         // 2024-01-31 17:05:09Z
  std::string ReleaseType, Version, OutputFile, PipelineNumber, BuildPipeline;
  bool Append = false;

  /// Made now, on this machine.
  BuildInformationData();
  void ParseCommandLine(const CommandLineArgParser& options);
  static BuildInformationData CreateFromCommandLine(const CommandLineArgParser& options);
  /// The build in progress, or none when no tool has said so.
  static std::optional<BuildInformationData>& Current();
  static BuildInformationData GetCurrent(const CommandLineArgParser& options);
  /// False when the option is missing or empty.
  static bool TryGetBuildPipeline(const CommandLineArgParser& options, std::string& name);

  /// A line for each field.
  std::string ToText() const;
  /// Beside the output file. Throws std::runtime_error when it can't be written.
  std::filesystem::path Write() const;
};

}  // namespace release
