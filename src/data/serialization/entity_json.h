#pragma once

#include <string>
#include <vector>

#include "components/prelude.h"

namespace treadline {

class JsonReader;

/// Turns a record into text: every component that has a text form, in a fixed order, without white space.
///   converter.BeginEntitySerialization(); record.ReadAllComponents(converter); converter.EndEntitySerialization();
class SortedEntityJsonConverter final : public ecs::ComponentReader {
 public:
  /// Forgets the record before.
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
  struct Chunk {
    int rank;
    size_t from, length;
  };
  std::vector<Chunk> converted_;  // where the text of each component stands in `chunks_`
  std::string chunks_, text_;
};

/// The text of one component, as it stands behind its name.
std::string ComponentJson(const ecs::ComponentInfo& info, const void* value);

/// Reads a record up to its closing brace, which is left to the caller, and gives the entity what it finds. After an
/// error the entity holds what was read before it.
void Deserialize(Entity entity, JsonReader& json);

/// Writes and reads each text form once. False when one does not come back as it was: then no save is safe.
bool CheckTextForms();

}  // namespace treadline
