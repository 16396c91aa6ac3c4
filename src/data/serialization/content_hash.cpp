#include "data/serialization/content_hash.h"

#include <algorithm>
#include <string_view>

#include "data/serialization/saved_types.h"
#include "data/serialization/value_forms.h"

namespace treadline {
namespace {

/// Records that stand for the one value in them: their hash is that value's.
constexpr std::string_view valuesAlone[] = {"AchievementCompleted",
                                            "BulletType",
                                            "CamouflageId",
                                            "CurrencyType",
                                            "DatabaseGUID",
                                            "EditorGUID",
                                            "EditorName",
                                            "EditorParentGUID",
                                            "GUID",
                                            "Level",
                                            "LoginReward",
                                            "NotificationSeen",
                                            "ParentGUID",
                                            "SpriteRef",
                                            "TutorialCompleted",
                                            "UIRenderDeathTemplateRef",
                                            "UIRenderLockedTemplateRef",
                                            "UIRenderTemplateRef"};

/// Wraps around, as hashes do.
int32_t Mix(int32_t hash, int32_t next) {
  return static_cast<int32_t>(static_cast<uint32_t>(hash) * 31 + static_cast<uint32_t>(next));
}

int32_t HashOf(const ecs::ComponentInfo& info, int rank, const void* value) {
  const auto hashOf = [value](const ecs::Field& field) {
    return FormOf(*field.Type).Hash(static_cast<const char*>(value) + field.Offset);
  };
  if (info.Fields.size() == 1 && std::ranges::binary_search(valuesAlone, info.ShortName()))
    return hashOf(info.Fields.front());
  int32_t hash = rank + 1;
  for (const ecs::Field& field : info.Fields) hash = Mix(hash, hashOf(field));  // by place: two swapped values differ
  return hash;
}

}  // namespace

void HashEntityReader::Reset() {
  HashCode = DEFAULT_HASH;
  hashes_.clear();
}

void HashEntityReader::OnRead(const ecs::ComponentInfo& info, void* value, Entity) {
  if (!info.IsSaved) return;
  const int rank = SavedRank(info);
  hashes_.emplace_back(rank, HashOf(info, rank, value));
}

void HashEntityReader::Finish() {
  std::ranges::sort(hashes_);
  for (const auto& [rank, hash] : hashes_) HashCode = Mix(HashCode, hash);
}

}  // namespace treadline
