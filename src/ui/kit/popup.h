#pragma once

#include "authoring/entity_initializer.h"
#include "engine/ui.h"

namespace treadline {

/// A panel that comes when somebody asks for it, over a darkened screen. A tap beside it closes it.
class PopupGUI : public Component, public IUniverseInitializationCompletedListener {
 public:
  /// Where keys and sticks begin; it closes the popup unless the popup says otherwise.
  Ref<Button> MainButton;
  void Created() override;
  void OnUniverseInitializationCompleted(Universe& universe) override { worlds = universe; }
  void OnFrame() override;
  void Open();
  void Close();
  virtual void OnCloseButton() { Close(); }

 protected:
  Universe worlds;

 private:
  Ref<Object> chosenBefore_;  // keys and sticks go on there
  bool isOpen_ = false;
};

}  // namespace treadline
