#pragma once

#include <string_view>

#include "authoring/entity_listener.h"
#include "data/database/entity_authoring.h"
#include "ui/garage/garage_parts.h"

namespace treadline {

/// Buttons that are out of the way until the first of them is tapped. A badge says that one behind it has something.
class GarageDropdownGUI final : public Component,
                                public IEntityListener,
                                public IUniverseInitializationCompletedListener {
 public:
  static constexpr float ContentSize = 116, ItemPadding = 18, Duration = 0.25f;
  Ref<UiRect> ContentArea;  // a window on the row of buttons
  Ref<Object> Children, Arrow, WarningSign;
  void OnLinkEntity(Entity entity) override;
  void OnUniverseInitializationCompleted(Universe&) override { framesToCheck_ = FramesBeforeCheck; }
  void OnFrame() override;
  void OpenClose();
  bool ShouldDisplayWarning() const;

 private:
  static constexpr int FramesBeforeCheck = 5;  // by then all notices have asked for their turn
  float SizeOf(size_t buttons) const;
  Entity entity_;
  bool isOpen_ = false;
  float time_ = 0;
  int framesToCheck_ = 0;
};

/// Puts the box below the other tools and answers with the room for its gifts.
Object& AddGiftBox(Object& tools);
/// Its entity is a child of the gift box's: with `DisplayWarningComponent` the box wears a badge. Widgets listen on it.
EntityAuthoringBehavior& AddGarageGift(Object& gifts, std::string_view name, std::string_view glyph);

}  // namespace treadline
