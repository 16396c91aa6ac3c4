#include "release/settings.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <fstream>
#include <map>
#include <nlohmann/json.hpp>
#include <set>
#include <stdexcept>

#include "core/parse.h"

namespace release {

using Package = AddPackageSetting::Package;
using DependencyFile = AndroidDependencySetting::DependencyFile;
using FileEntry = EnableFileSetting::FileEntry;
using FileMapping = FileCopySetting::FileMapping;

#define FIELDS NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT
FIELDS(Package, Type, Key, URL)
FIELDS(DependencyFile, Name, GUID, Enabled)
FIELDS(FileEntry, FileGuid, Enabled)
FIELDS(FileMapping, SourcePath, DestinationPath)
FIELDS(AddPackageSetting, Packages)
FIELDS(AndroidBuildSetting, Compression, TextureTypes, ConnectProfiler, DeepProfile, CreateAAB, CreateSymbolsFile,
       GooglePlayGamesOnPC, ARMv7, ARM64, X86_64, MinSdkVersion, TargetSdkVersion)
FIELDS(AndroidKeystoreSetting, KeyPath, KeyAlias)
FIELDS(BuildPathSettings, BuildPath)
FIELDS(DefineSetting, Value)
FIELDS(EnableDirectorySetting, Directories)
FIELDS(EnableFileSetting, Files)
FIELDS(FileCopySetting, Files)
FIELDS(NativeCodeBuildSetting, CompilerConfigurationType, CodeGenerationType)
FIELDS(PhysicsLayerGeneratorSettings, OutputDirectory, GeneratedNamespace, GeneratedClassName)
FIELDS(ReleaseTypeSetting, IsDevelopmentBuild, IsNativeCodeBuild)
FIELDS(StoreApplicationIdentifierSetting, ApplicationIdentifier)
FIELDS(StoreIdSetting, Value)
FIELDS(StoreVersionSetting, MainVersion, SubVersion, PatchVersion, OverridePipelineNumber, PipelineNumber,
       UseLegacyVersionCode, AndroidVersionCodeBase)
FIELDS(CompilerDirectiveSetting, AlwaysOn, Flags)
FIELDS(ComponentSettings, AndroidStoreID, iOSStoreID, iOSBundleID, AppBuild, IsGameScriptsInPluginsFolder, AppVersion,
       AppName)
#undef FIELDS

void from_json(const nlohmann::json& json, AndroidDependencySetting& setting) {
  setting.Dependencies = json.value("Dependencies", setting.Dependencies);
  setting.isValid = json.value("IsValid", setting.isValid);
}

namespace {

using Reader = std::shared_ptr<const IBuildConfig> (*)(const nlohmann::json&);
template <class T>
std::shared_ptr<const IBuildConfig> ReadAs(const nlohmann::json& json) {
  return std::make_shared<const T>(json.get<T>());
}

const std::map<std::string, Reader, std::less<>>& Readers() {
#define RECORD(Name) \
  { #Name, &ReadAs < Name> }
  static const std::map<std::string, Reader, std::less<>> readers{RECORD(AddPackageSetting),
                                                                  RECORD(AndroidBuildSetting),
                                                                  RECORD(AndroidDependencySetting),
                                                                  RECORD(AndroidKeystoreSetting),
                                                                  RECORD(BuildPathSettings),
                                                                  RECORD(DefineSetting),
                                                                  RECORD(EnableDirectorySetting),
                                                                  RECORD(EnableFileSetting),
                                                                  RECORD(FileCopySetting),
                                                                  RECORD(NativeCodeBuildSetting),
                                                                  RECORD(PhysicsLayerGeneratorSettings),
                                                                  RECORD(ReleaseTypeSetting),
                                                                  RECORD(StoreApplicationIdentifierSetting),
                                                                  RECORD(StoreIdSetting),
                                                                  RECORD(StoreVersionSetting),
                                                                  RECORD(CompilerDirectiveSetting),
                                                                  RECORD(ComponentSettings)};
#undef RECORD
  return readers;
}

int GroupOf(const Configuration::Record& record) {
  const auto* group = dynamic_cast<const IBuildConfigGroup*>(record.config.get());
  return group ? group->Group() : 0;
}

void ReplaceAll(std::string& text, std::string_view searched, std::string_view with) {
  for (size_t at = 0; (at = text.find(searched, at)) != std::string::npos; at += with.size())
    text.replace(at, searched.size(), with);
}

}  // namespace

std::string BuildPathSettings::ResolvedBuildPath(const std::filesystem::path& project) const {
  std::string path = BuildPath;
  ReplaceAll(path, "{ProjectPath}", project.generic_string() + "/");
  ReplaceAll(path, "\\", "/");
  ReplaceAll(path, "//", "/");
  return path;
}

bool EnableDirectorySetting::IsValid() const {
  return !Directories.empty() && std::ranges::none_of(Directories, &std::string::empty);
}

bool EnableFileSetting::IsValid() const {
  return !Files.empty() && std::ranges::none_of(Files, &std::string::empty, &FileEntry::FileGuid);
}

bool FileCopySetting::IsValid() const {
  return !Files.empty() && std::ranges::none_of(Files, &std::string::empty, &FileMapping::SourcePath);
}

bool FileCopySetting::IsGuid(std::string_view value) {
  return value.size() == 32 && value.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos;
}

void FileCopySetting::CopyDirectory(const std::filesystem::path& from, const std::filesystem::path& to) {
  using std::filesystem::copy_options;
  std::filesystem::create_directories(to);
  std::filesystem::copy(from, to, copy_options::recursive | copy_options::overwrite_existing);
}

int StoreVersionSetting::VersionCode(std::string_view pipelineNumber, int processor, int textures) const {
  const std::string pipeline = OverridePipelineNumber ? PipelineNumber : std::string(pipelineNumber);
  const auto checkedNumber = [](std::string_view text) {
    const int64_t value = core::ParseNumber<int64_t>(text).value_or(-1);
    if (value < 0 || value > HighestVersionCode) throw std::invalid_argument("no version code: " + std::string(text));
    return value;
  };
  if (UseLegacyVersionCode)
    return static_cast<int>(
        checkedNumber(fmt::format("{}{}{}{}{}", MainVersion, SubVersion, processor, textures, pipeline)));
  const int64_t code = AndroidVersionCodeBase + checkedNumber(pipeline) * 100 + textures * 10 + processor;
  return static_cast<int>(checkedNumber(std::to_string(code)));
}

void CompilerDirectiveSetting::OnSwitchConfig(bool on) const {
  fmt::print("Is on: {}, {}\n", on || AlwaysOn ? "True" : "False", fmt::join(Flags, ","));
}

namespace {

void AddRecords(const nlohmann::json& group, std::vector<Configuration::Record>& records) {
  for (const auto& [name, json] : group.items()) {
    const auto reader = Readers().find(name);
    if (reader == Readers().end()) throw std::runtime_error("no such record: " + name);
    for (const nlohmann::json& each : json.is_array() ? json : nlohmann::json::array({json}))
      records.push_back({name, reader->second(each)});
  }
}

}  // namespace

Configuration Configuration::Read(const std::filesystem::path& file) {
  std::ifstream stream(file);
  if (!stream) throw std::runtime_error("can't read " + file.string());
  Configuration read;
  try {
    std::set<std::string> names;
    const auto rejectDuplicates = [&](int depth, nlohmann::json::parse_event_t event, const nlohmann::json& parsed) {
      if (event == nlohmann::json::parse_event_t::key && depth == 1 && !names.insert(parsed).second)
        throw std::runtime_error(file.string() + " has " + parsed.get<std::string>() + " twice; write a list of them");
      return true;
    };
    const nlohmann::json all = nlohmann::json::parse(stream, rejectDuplicates);
    for (const nlohmann::json& group : all.is_array() ? all : nlohmann::json::array({all}))
      AddRecords(group, read.records);
  } catch (const nlohmann::json::exception& failure) {
    throw std::runtime_error(file.string() + ": " + failure.what());
  }
  std::ranges::stable_sort(read.records, {}, GroupOf);
  return read;
}

std::vector<std::string> Configuration::Incomplete() const {
  std::vector<std::string> names;
  for (const Record& each : records) {
    if (!each.config->IsValid()) names.push_back(each.name);
  }
  return names;
}

}  // namespace release
