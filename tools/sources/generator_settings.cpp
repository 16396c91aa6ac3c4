#include "sources/generator_settings.h"

namespace sources {

std::string_view AssemblyGroupTypeHelper::ToPath(AssemblyGroupType group) {
  switch (group) {
    case AssemblyGroupType::ExternalEditor:
      return "Editor/";
    case AssemblyGroupType::LocalPlugins:
      return "Assets/Plugins/Scripts/";
    case AssemblyGroupType::LocalPluginsEditor:
      return "Assets/Plugins/Scripts/Editor/";
    case AssemblyGroupType::Local:
      return "Assets/Scripts/";
    case AssemblyGroupType::LocalEditor:
      return "Assets/Scripts/Editor";
    default:
      return "";
  }
}

AssemblyGroupType AssemblyGroupTypeHelper::ToAssemblyGroupType(std::string_view assembly) {
  const bool isExternal = assembly.find("External") != std::string_view::npos || assembly.starts_with("lib");
  return isExternal ? AssemblyGroupType::External : AssemblyGroupType::Local;
}

}  // namespace sources
