#pragma once

#include "engine/text.h"
#include "ui/kit/screen_gui.h"

namespace treadline {

/// Stands over the level for as long as it is paused. It never pauses or resumes by itself.
class PauseGUI final : public ScreenGUI, public IEntityInitializationCompletedListener {
 public:
  /// Names the scene, for developers.
  Ref<Label> LevelDisplayText;
  static void Build(Object& canvas);
  void Created() override;
  void OnCreate(Universe& worlds) override;
  void OnEntityInitializationCompleted(World world) override;
  void OnShow() override;
  void OnLate() override;

 private:
  ecs::Subscription added_, removed_;
};

}  // namespace treadline
