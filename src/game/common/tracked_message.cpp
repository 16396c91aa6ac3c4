#include "game/common/tracked_message.h"

#include "components/motion.h"
#include "components/text_keys.h"
#include "components/ui.h"
#include "engine/scene.h"
#include "messages/screens.h"

namespace treadline {

/// Shows a localized text in a speech bubble above the unit's health bar. A unit without a bar gets no bubble either.
void TrackedMessageUtility::PublishAboveHPBar(World world, Entity unit, std::string_view textKey, bool mustBeRead) {
  constexpr float AboveBar = 0.5f;
  const auto text = FindTextKey(textKey);
  if (!text || !HasTransform(unit) || !HasHPBarPosition(unit) || !GetTransform(unit).Value) return;
  const Ref<Object>& object = GetTransform(unit).Value;
  const Vec3 offset = object->Up() * (GetHPBarPosition(unit).Value.y + AboveBar);
  world.Publish(TrackedMessageRequested{object, offset, LocalizedText(*text), mustBeRead});
}

}  // namespace treadline
