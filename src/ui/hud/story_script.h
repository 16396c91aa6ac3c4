#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/text.h"
#include "ui/hud/story_gui.h"

namespace treadline {

/// How an opening is told.
struct StoryCourse {
  bool BeginsAtWake = false;  // together with its level, whatever else waits there
  bool TellsFirstInFull = false;
  size_t HintWithLine = 0;  // the line at which it says how to skip
  size_t Lines = SIZE_MAX;
};

/// Opens a campaign: line after line is told over the picture of its first level, before anything else happens there.
/// Any press skips the rest.
class StoryScript final : public Component, public IUniverseInitializationCompletedListener {
 public:
  Ref<Label> StoryText, SkipText;
  Ref<UiGroup> Shade;  // all that darkens the picture
  Ref<Graphic> Curtain;
  static void Build(Object& canvas);

  void OnUniverseInitializationCompleted(Universe& universe) override;
  /// The level's loop goes on once the story's entity is gone: after the last line, or when it is skipped.
  void Tell(Entity storyEntity, std::vector<StoryGUI::Page> lines, const StoryCourse& course = {});
  static const StoryCourse& CourseOf(CampaignTypeEnum campaign);
  void Skip() { skip_.Cancel(); }

 private:
  void OnFrame() override;
  Task<> Run(Entity storyEntity, std::vector<StoryGUI::Page> lines, StoryCourse course);
  Task<> TellLine(const StoryGUI::Page& line, CancelToken skip);
  Task<> OfferToSkip();
  World world_;
  CancelSource skip_;
};

}  // namespace treadline
