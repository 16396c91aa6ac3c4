#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace sources {

/// Names of animations that code may use, one class for each entry.
struct CachedAnimationGeneratorSettings {
  struct CachedAnimationGeneratorEntry {
    std::string OutputDirectory, ClassName = "AnimatorConstants", Tag;
    std::vector<std::string> AnimationEntries;
  };
  std::vector<CachedAnimationGeneratorEntry> Entries;
};

/// Parameters of shaders that code may use.
struct ShaderConstantGeneratorSettings {
  struct ShaderPropertyEntry {
    std::string ShaderPropertyName, VariableName;
    std::string GeneratedVariableName() const {
      return VariableName.empty() ? ShaderPropertyName + "Id" : VariableName;
    }
    int CompareTo(const ShaderPropertyEntry& other) const {
      return GeneratedVariableName().compare(other.GeneratedVariableName());
    }
  };
  struct CachedAnimationGeneratorEntry {
    std::string OutputDirectory, ClassName = "ShaderConstants", Tag = "Mobile";
    std::vector<ShaderPropertyEntry> ShaderPropertyEntries;
  };
  std::vector<CachedAnimationGeneratorEntry> Entries;
};

/// The owner of a folder of sources.
enum class AssemblyGroupType {
  Unspecified,
  External,
  ExternalEditor,
  LocalPlugins,
  LocalPluginsEditor,
  Local,
  LocalEditor
};
struct AssemblyGroupTypeHelper {
  static std::string_view ToPath(AssemblyGroupType group);
  static AssemblyGroupType ToAssemblyGroupType(std::string_view assembly);
};

struct BuildTargetHelper {
  static constexpr std::string_view GlobalTarget = "global", WebPlayerTarget = "webplayer", IPhoneTarget = "iphone",
                                    AndroidTarget = "android", MetroTarget = "metro", DummyTarget = "dummy",
                                    ConsoleTarget = "console";
  std::string CurrentBuildTarget{AndroidTarget};
  static constexpr std::string_view GetGlobalBuildTarget() { return GlobalTarget; }
};

}  // namespace sources
