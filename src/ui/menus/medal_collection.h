#pragma once

#include <memory>
#include <vector>

#include "ui/kit/kit.h"

namespace treadline {

struct Medal;

/// All medals of the game, campaign by campaign: in colour what the player has won, as dark shapes what he hasn't.
class MedalsGUI final : public Popup<MedalsGUI> {
 public:
  struct MedalDataBinding {
    CampaignTypeEnum CampaignType;
    std::shared_ptr<const Medal> Data;
    Ref<Image> Picture;
    Ref<Label> Name;
  };
  std::vector<MedalDataBinding> DataBindings;
  static void Build(Object& canvas);
  void OnUniverseInitializationCompleted(Universe& universe) override;
  static bool IsWon(const World& playerWorld, const MedalDataBinding& medal);

 private:
  ecs::Subscription asked_;
};

/// Opens them.
class MedalsButton final : public WorldAuthoringBehaviour {
 public:
  void Created() override;
};

}  // namespace treadline
