#include "authoring/system_log.h"

#include <cstdio>

#include "engine/engine.h"
#include "engine/files.h"

namespace treadline {

using engine::Engine;

namespace {

std::string Allowed() { return Engine::Current().Get<engine::Preferences>().GetText(SystemLogger::Key); }

/// Where a name stands in the list, from the first letter of the name.
size_t Find(std::string_view list, std::string_view name) {
  for (size_t begin = 0; begin <= list.size();) {
    const size_t end = std::min(list.find(';', begin), list.size());
    if (list.substr(begin, end - begin) == name) return begin;
    begin = end + 1;
  }
  return std::string_view::npos;
}

}  // namespace

void SystemLogger::Connect() { ecs::SetLog(&Write); }

bool SystemLogger::IsAllowed(std::string_view system) { return Find(Allowed(), system) != std::string_view::npos; }

void SystemLogger::SetState(std::string_view system, bool isAllowed) {
  std::string names = Allowed();
  const size_t at = Find(names, system);
  if ((at != std::string::npos) == isAllowed) return;
  if (isAllowed)
    names.append(names.empty() ? "" : ";").append(system);
  else
    names.erase(at > 0 ? at - 1 : 0, system.size() + 1);
  auto& preferences = Engine::Current().Get<engine::Preferences>();
  preferences.Set(Key, names);
  preferences.Flush();
}

void SystemLogger::Write(std::string_view system, std::string_view text, ecs::LogKind kind) {
  const bool isAlways = kind == ecs::LogKind::Always || kind == ecs::LogKind::AlwaysError;
  const bool isError = kind == ecs::LogKind::Error || kind == ecs::LogKind::AlwaysError;
  if (!Engine::Exists()) {
    if (isAlways) std::fprintf(stderr, "%.*s\n", static_cast<int>(text.size()), text.data());
    return;
  }
  if (!isAlways && !IsAllowed(system)) return;
  auto& log = Engine::Current().Get<engine::Log>();
  std::string line = system.empty() ? std::string() : "[" + std::string(system) + "] ";
  line += text;
  // What fails may fail in every frame: that is told once a second.
  if (isError)
    log.WriteFailure(line, nullptr);
  else
    log.Write(engine::LogLevel::Info, line);
}

}  // namespace treadline
