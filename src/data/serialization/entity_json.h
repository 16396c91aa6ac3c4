#pragma once

#include <string>
#include <utility>
#include <vector>

#include "components/prelude.h"

namespace treadline {

class JsonReader;

/// Turns one record into text: every component that has a text form, in a fixed order, without white space.
///   converter.BeginEntitySerialization(); record.ReadAllComponents(converter); converter.EndEntitySerialization();
class SortedEntityJsonConverter final : public ecs::ComponentReader {
 public:
  void BeginEntitySerialization();
  void OnRead(const ecs::ComponentInfo& info, void* value, Entity owner) override;
  void EndEntitySerialization();

  int SerializedComponents() const { return static_cast<int>(converted_.size()); }
  bool HasSerializedComponent() const { return !converted_.empty(); }
  const std::string& ToJson() const { return text_; }
  std::string ToJsonString() const { return text_; }
  /// The same over several lines, for people.
  std::string ToJsonPretty() const;

 private:
  std::vector<std::pair<int, std::string>> converted_;  // rank and text of each component
  std::string text_;
};

/// The text of one component, as it stands behind its name.
std::string ComponentJson(const ecs::ComponentInfo& info, const void* value);

/// Reads a record up to its closing brace, which is left to the caller, and gives the entity what it finds. After an
/// error the entity holds what was read before it.
void Deserialize(Entity entity, JsonReader& json);

/// Writes and reads each text form once. False when one does not come back as it was: then no save is safe.
bool CheckTextForms();

}  // namespace treadline
