#pragma once

#include <memory>

#include "components/file_reference.h"
#include "components/prelude.h"

namespace engine {
class LocalizedText;
}

namespace treadline {

/// Number of a record, its own in its world.
struct GUIDComponent {
  int64_t Value;
};
COMPONENT(GUID, Value)
SAVED(GUID)

/// Number of the record that this one belongs to.
struct ParentGUIDComponent {
  int64_t Value;
};
COMPONENT(ParentGUID, Value)
SAVED(ParentGUID)

/// The database record that a player's record stands for.
struct DatabaseGUIDComponent {
  int64_t GUID;
};
COMPONENT(DatabaseGUID, GUID)
SAVED(DatabaseGUID)

/// The database record of an entity.
struct DatabaseEntityComponent {
  Entity Value;
};
COMPONENT(DatabaseEntity, Value)

/// The player's record of an entity.
struct PlayerRecordComponent {
  Entity Value;
};
COMPONENT(PlayerRecord, Value)

/// The name to show.
struct DisplayNameComponent {
  SharedText Value;
};
COMPONENT(DisplayName, Value)
SAVED(DisplayName)

/// The name to show, as a key of the game's texts.
struct DisplayNameKeyComponent {
  SharedText Value;
};
COMPONENT(DisplayNameKey, Value)
SAVED(DisplayNameKey)

/// The name to show in the player's language.
struct DisplayNameLocalizationComponent {
  std::shared_ptr<const LocalizedText> Value;
};
COMPONENT(DisplayNameLocalization, Value)

/// Asset key of the template that the record is made from.
struct AssetReferenceGUIDComponent {
  SharedText Value;
};
COMPONENT(AssetReferenceGUID, Value)
SAVED(AssetReferenceGUID)

/// The authored file of the template.
struct TemplateRefComponent {
  FileReference Reference;
  bool DontIncludeInBuild;
};
COMPONENT(TemplateRef, Reference, DontIncludeInBuild)
SAVED(TemplateRef)

/// The template is reached by key; kept for old data.
FLAG(ConvertToAssetReference)
SAVED(ConvertToAssetReference)

/// The picture of a record: a sheet and a name on it.
struct SpriteAddressComponent {
  SharedText Value, SubObjectName;
};
COMPONENT(SpriteAddress, Value, SubObjectName)
SAVED(SpriteAddress)

/// The authored file of the picture.
struct SpriteRefComponent {
  FileReference Reference;
};
COMPONENT(SpriteRef, Reference)
SAVED(SpriteRef)

/// Authored text id of a record.
struct EditorGUIDComponent {
  SharedText GUID;
};
COMPONENT(EditorGUID, GUID)
SAVED(EditorGUID)

/// Authored text id of the parent.
struct EditorParentGUIDComponent {
  SharedText GUID;
};
COMPONENT(EditorParentGUID, GUID)
SAVED(EditorParentGUID)

/// Authored name of a record.
struct EditorNameComponent {
  SharedText Name;
};
COMPONENT(EditorName, Name)
SAVED(EditorName)

}  // namespace treadline
