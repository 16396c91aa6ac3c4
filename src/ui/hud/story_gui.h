#pragma once

#include <string>
#include <vector>

#include "data/database/story_list.h"
#include "engine/localization.h"
#include "engine/text.h"
#include "ui/kit/popup.h"

namespace treadline {

/// A commander says something, page by page, with his voice.
class StoryGUI final : public PopupGUI {
 public:
  struct Page {
    LocalizedText text;
    int voice;            // a sound of the database, below 0 for none
    std::string ready{};  // goes before the text of the language
    std::string Text() const { return ready.empty() ? text.Text() : ready; }
  };
  Ref<Label> Text, NameText;
  Ref<Image> HeadImage;
  /// On the button: more to come, or the end.
  Ref<Object> NextSign, CloseSign;
  /// At the lower edge, as on the radio; a tap anywhere goes on.
  static void Build(Object& canvas);
  void Created() override;
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void OnFrame() override;
  /// The entity of the story ends with the last page.
  void Show(Entity storyEntity, std::vector<Page> pages, const StoryCharacter& character);
  bool IsSpeaking() const { return storyEntity_.IsAlive(); }
  void OnCloseButton() override;

 private:
  void ShowPage();
  void Write();
  Entity storyEntity_, voice_;
  TextKey name_;
  std::vector<Page> pages_;
  size_t next_ = 0;
  Signal<const Locale&>::Connection language_;
};

}  // namespace treadline
