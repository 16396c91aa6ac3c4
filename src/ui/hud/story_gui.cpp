#include "ui/hud/story_gui.h"

#include "components/unit.h"
#include "data/database/entity_utility.h"
#include "game/common/sound_fades.h"

namespace treadline {

namespace {
constexpr float FadeSeconds = 0.2f;
}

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
  FadeVoice();
  if (page.voice >= 0) FadeIn(voice_ = EntityUtility::PlayAudio(worlds.SimulationWorld, page.voice), FadeSeconds);
}

void StoryGUI::FadeVoice() {
  FadeOut(voice_, FadeSeconds);
  voice_ = Entity::Dummy;
}

void StoryGUI::OnCloseButton() {
  if (next_ < pages_.size()) return ShowPage();
  Close();
  FadeVoice();
  if (storyEntity_.IsAlive()) SetDestroy(storyEntity_, true);
  storyEntity_ = Entity::Dummy;
}

}  // namespace treadline
