#include "ui/hud/story_gui.h"

#include "components/unit.h"
#include "game/common/tutorial_voice.h"

namespace treadline {

void StoryGUI::OnUniverseInitializationCompleted(Universe& universe) {
  PopupGUI::OnUniverseInitializationCompleted(universe);
  worlds.SimulationWorld.CreateEntity().Set<StoryGUI>(Ref<StoryGUI>(this));
}

void StoryGUI::Show(Entity storyEntity, std::vector<Page> pages, const StoryCharacter& character) {
  // An interrupted speech counts as finished: what waits for its end must not wait for ever.
  if (storyEntity_.IsAlive() && storyEntity_ != storyEntity) SetDestroy(storyEntity_, true);
  storyEntity_ = storyEntity;
  pages_ = std::move(pages);
  next_ = 0;
  AssetRef<Sprite> head = character.Sprite;
  HeadImage->sprite = head.Wait();
  NameText->text.Set(LocalizedText(character.Name).Text());
  Open();
  ShowPage();
}

void StoryGUI::ShowPage() {
  if (next_ >= pages_.size()) return;
  const Page& page = pages_[next_++];
  const bool isLast = next_ == pages_.size();
  NextSign->SetActive(!isLast);
  CloseSign->SetActive(isLast);
  Text->text.Set(page.text);
  TutorialVoice::Stop(voice_);
  if (page.voice >= 0) voice_ = TutorialVoice::Play(worlds.SimulationWorld, page.voice);
}

void StoryGUI::OnCloseButton() {
  if (next_ < pages_.size()) return ShowPage();
  Close();
  TutorialVoice::Stop(voice_);
  if (storyEntity_.IsAlive()) SetDestroy(storyEntity_, true);
  storyEntity_ = Entity::Dummy;
}

}  // namespace treadline
