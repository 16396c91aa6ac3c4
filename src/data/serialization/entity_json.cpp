#include "data/serialization/entity_json.h"

#include <algorithm>

#include "data/serialization/json_reader.h"
#include "data/serialization/saved_types.h"
#include "data/serialization/value_forms.h"

namespace treadline {
namespace {

void ReadMembers(const ecs::ComponentInfo& info, void* value, JsonReader& json) {
  if (json.TryTakeNull()) return json.Fail("typecode is null, struct not supported");
  json.Take('{');
  if (json.TryTake('}')) return;
  do {
    const std::string_view name = json.TakeName();
    const auto field = std::ranges::find(info.Fields, name, &ecs::Field::Name);
    if (field == info.Fields.end())
      json.Skip();
    else
      FormOf(*field->Type).Read(json, static_cast<char*>(value) + field->Offset);
  } while (json.TryTake(','));
  json.Take('}');
}

/// Makes an empty value, fills it from the text and hands it to `use` when the text was sound.
template <class Use>
void WithValueFrom(JsonReader& json, const ecs::ComponentInfo& info, Use use) {
  struct Context {
    JsonReader& json;
    const ecs::ComponentInfo& info;
    Use& use;
  } context{json, info, use};
  info.WithNew(&context, [](void* opaque, void* value) {
    auto& [reader, type, then] = *static_cast<Context*>(opaque);
    ReadMembers(type, value, reader);
    if (!reader.HasFailed()) then(value);
  });
}

void ReadComponent(Entity entity, JsonReader& json) {
  const std::string_view key = json.TakeName();
  const ecs::ComponentInfo* info = FindSavedType(key);
  if (json.HasFailed()) return;
  if (!info) {
    if (json.Peek() == '{') return json.Skip();
    if (json.Peek() != 't' || !json.TakeBool()) json.Fail("Not possible");
  } else if (info->IsFlag) {
    json.TakeBool();  // "false" sets the flag too: it would not stand here otherwise
    if (json.HasFailed()) return;
    std::pair flag(info, entity);
    info->WithNew(&flag, [](void* opaque, void* value) {
      const auto& [type, owner] = *static_cast<decltype(flag)*>(opaque);
      type->Set(owner, value);
    });
  } else {
    WithValueFrom(json, *info, [&](void* value) { info->Set(entity, value); });
  }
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
    std::string first, second;
    const auto write = [&](std::string& text) {
      return [&text, info](void* value) { text = ComponentJson(*info, value); };
    };
    JsonReader empty("{}");
    WithValueFrom(empty, *info, write(first));
    JsonReader json(first);
    WithValueFrom(json, *info, write(second));
    return !first.empty() && first == second;
  });
}

}  // namespace treadline
