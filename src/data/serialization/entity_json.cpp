#include "data/serialization/entity_json.h"

#include <algorithm>

#include "data/serialization/json_reader.h"
#include "data/serialization/saved_types.h"
#include "data/serialization/value_forms.h"

namespace treadline {
namespace {

void ReadFields(const ecs::ComponentInfo& info, void* value, JsonReader& json) {
  json.TakeMembers([&](std::string_view name) {
    const auto field = std::ranges::find(info.Fields, name, &ecs::Field::Name);
    if (field == info.Fields.end()) return false;
    FormOf(*field->Type).Read(json, static_cast<char*>(value) + field->Offset);
    return true;
  });
}

/// Hands a new value of this type to `use`.
template <class Use>
void WithNew(const ecs::ComponentInfo& info, Use use) {
  info.WithNew(&use, [](void* opaque, void* value) { (*static_cast<Use*>(opaque))(value); });
}

void ReadComponent(Entity entity, JsonReader& json) {
  const std::string_view key = json.TakeName();
  const ecs::ComponentInfo* info = FindSavedType(key);
  if (json.HasFailed()) return;
  if (!info) {
    if (json.Peek() == '{') return json.Skip();
    if (json.Peek() != 't' || !json.TakeBool()) json.Fail("Not possible");
    return;
  }
  WithNew(*info, [&](void* value) {
    if (info->IsFlag)
      json.TakeBool();  // "false" sets the flag too: it would not stand here otherwise
    else
      ReadFields(*info, value, json);
    if (!json.HasFailed()) info->Set(entity, value);
  });
}

}  // namespace

void SortedEntityJsonConverter::BeginEntitySerialization() { text_ += '{'; }

void SortedEntityJsonConverter::OnRead(const ecs::ComponentInfo& info, void* value, Entity) {
  if (!info.IsSaved) return;
  converted_.emplace_back(SavedRank(info), '"' + std::string(info.ShortName()) + "\":" + ComponentJson(info, value));
}

void SortedEntityJsonConverter::EndEntitySerialization() {
  std::ranges::sort(converted_);
  for (size_t i = 0; i < converted_.size(); ++i) {
    if (i) text_ += ',';
    text_ += converted_[i].second;
  }
  text_ += '}';
}

std::string SortedEntityJsonConverter::ToJsonPretty() const {
  std::string pretty;
  size_t depth = 0;
  bool isQuoted = false;
  const auto line = [&] { pretty += '\n' + std::string(depth * 2, ' '); };
  for (size_t i = 0; i < text_.size(); ++i) {
    const char c = text_[i];
    if (c == '"') isQuoted = !isQuoted;
    if (!isQuoted && (c == '}' || c == ']')) --depth, line();
    pretty += c;
    if (isQuoted && c == '\\') pretty += text_[++i];
    if (isQuoted) continue;
    if (c == '{' || c == '[') ++depth, line();
    if (c == ',') line();
    if (c == ':') pretty += ' ';
  }
  return pretty;
}

std::string ComponentJson(const ecs::ComponentInfo& info, const void* value) {
  if (info.IsFlag) return "true";
  std::string text;
  for (const ecs::Field& field : info.Fields) {
    text += text.empty() ? "{\"" : ",\"";
    text += field.Name;
    text += "\":";
    FormOf(*field.Type).Write(text, static_cast<const char*>(value) + field.Offset);
  }
  return text + '}';
}

void Deserialize(Entity entity, JsonReader& json) {
  json.TryTake('{');
  while (json.Peek() != '}' && !json.HasFailed()) {
    ReadComponent(entity, json);
    json.TryTake(',');
  }
}

bool CheckTextForms() {
  return std::ranges::all_of(SavedTypes(), [](const ecs::ComponentInfo* info) {
    if (info->IsFlag) return true;
    const auto readAndWrite = [info](std::string_view text) {
      std::string written;
      JsonReader json(text);
      WithNew(*info, [&](void* value) {
        ReadFields(*info, value, json);
        if (!json.HasFailed()) written = ComponentJson(*info, value);
      });
      return written;
    };
    const std::string empty = readAndWrite("{}");
    return !empty.empty() && readAndWrite(empty) == empty;
  });
}

}  // namespace treadline
