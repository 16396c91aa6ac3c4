#include "ui/hud/medal_gui.h"

#include "components/text_keys.h"
#include "data/database/medal_list.h"
#include "ecs/system.h"
#include "messages/screens.h"

namespace treadline {

void MedalGUI::OnUniverseInitializationCompleted(Universe& universe) {
  PopupGUI::OnUniverseInitializationCompleted(universe);
  worlds.SimulationWorld.CreateEntity().Set<MedalGUI>(Ref<MedalGUI>(this));
}

void MedalGUI::Show(const Medal& medal) {
  AssetRef<Sprite> picture = medal.MedalImage;
  MedalImage->sprite = picture.Wait();
  LevelCompletedText->text.Set(LocalizedText(medal.HeaderLocalization).Text());
  const std::string name = LocalizedText(medal.MedalLocalization).Text();
  ReceivedText->text.Set(LocalizedText(LocalizationKeys::medal_received).With("0", name).Text());
  OpenLater();
}

class MedalDisplaySystem final : public ecs::ProcessCommandSystem<ShowMedal> {
 public:
  explicit MedalDisplaySystem(World& owner) : ProcessCommandSystem(owner) {}

 private:
  void OnMessage(const ShowMedal& won) override {
    if (won.Value && world.HasSingleton<MedalGUI>()) world.GetSingleton<MedalGUI>()->Show(*won.Value);
  }
};
SYSTEM(MedalDisplaySystem)

}  // namespace treadline
