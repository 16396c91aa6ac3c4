#pragma once

#include <cstdint>
#include <string>

#include "ecs/component.h"

namespace treadline {

class JsonReader;

/// What can be done with a field of a saved record, whatever its type.
struct ValueForm {
  void (*Write)(std::string& text, const void* value);
  void (*Read)(JsonReader& json, void* value);
  int32_t (*Hash)(const void* value);
};

/// The form of this type; every field of a saved record has one.
const ValueForm& FormOf(const ecs::FieldType& type);

}  // namespace treadline
