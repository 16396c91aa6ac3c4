#pragma once

#include "components/ui.h"
#include "engine/ui.h"
#include "presentation/herp_element.h"

namespace treadline {

/// A widget that systems draw. While its screen is shown there is an entity that holds it, which begins by asking to be
/// drawn; a tap on its first button marks it as clicked.
template <class Self>
class DrawnWidget : public Component, public IGUI {
 public:
  void Created() override {
    if (auto* button = Owner().template FindBelow<Button>()) button->clicked.Keep([this] { OnClick(); });
  }
  void OnShow(Universe& universe) override {
    if (!entity_.IsAlive()) entity_ = universe.SimulationWorld.CreateEntity();
    entity_.Set<Self>(Ref<Self>(static_cast<Self*>(this)));
    OnLinked(entity_);
    SetDraw(entity_, true);
  }
  void OnHide(Universe&) override {
    if (entity_.IsAlive()) entity_.Dispose();
  }
  /// Asks to be drawn again; only while it is shown.
  void Redraw() {
    if (entity_.IsAlive()) SetDraw(entity_, true);
  }
  /// None while its screen is hidden.
  Entity WidgetEntity() const { return entity_.IsAlive() ? entity_ : Entity::Dummy; }

 protected:
  /// What else its entity holds must be there before it is drawn.
  virtual void OnLinked(Entity) {}
  virtual void OnClick() {
    if (entity_.IsAlive()) SetClicked(entity_, true);
  }

 private:
  Entity entity_;
};

}  // namespace treadline
