#pragma once

#include <memory>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// The bytes of a save.
struct SaveFileComponent {
  std::shared_ptr<const std::vector<uint8_t>> Value;
};
COMPONENT(SaveFile, Value)

/// Where a save came from.
struct SaveFileOriginComponent {
  SaveFileOriginEnum Value;
};
COMPONENT(SaveFileOrigin, Value)

/// It is settled which save is played.
WORLD_FLAG(SaveResolved)

/// Where the save lies.
struct LoadPlayerFromFileSystemComponent {
  SharedText Value;
};
COMPONENT(LoadPlayerFromFileSystem, Value)

/// Asks to write.
FLAG(Serialize)

/// Asks to read.
FLAG(Deserialize)

/// What the record's content came to when it was last looked at.
struct HashComponent {
  int Value;
};
COMPONENT(Hash, Value)

/// Version of the save.
struct SerializedVersionComponent {
  int Value;
};
COMPONENT(SerializedVersion, Value)
SAVED(SerializedVersion)

/// Version of the authored data; kept for old data.
struct EditorSerializedVersionComponent {
  int Value;
};
COMPONENT(EditorSerializedVersion, Value)
SAVED(EditorSerializedVersion)

/// A group of saves; kept for old data.
struct SaveSnapshotGroupComponent {
  SharedText Value;
};
COMPONENT(SaveSnapshotGroup, Value)
SAVED(SaveSnapshotGroup)

}  // namespace treadline
