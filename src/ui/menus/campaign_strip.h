#pragma once

#include <array>
#include <vector>

#include "game/common/levels.h"
#include "presentation/fling_scroll.h"
#include "ui/menus/main_menu.h"

namespace treadline {

/// The card of a campaign in `MainMenuCampaignStrip`. A click on the card of the current campaign opens its map; a
/// click on another card scrolls there.
class CampaignCardGUI final : public Component {
 public:
  Ref<Object> Lock, WarningSign;
  Ref<engine::Button> Button;
  Ref<Image> Picture;
  Ref<MainMenuCampaignStrip> Parent;
  int Index = 0;
  static CampaignCardGUI& Build(Object& row, int index, std::string_view picture);
  void Created() override;
  void SetState(bool isUnlocked, bool showWarning, bool isPlayCard);
};

/// The row of campaign cards at the lower edge of the main menu.
class MainMenuCampaignStrip final : public Component, public IMainMenuScrollListener {
 public:
  static constexpr float PLAY_CARD_SCALE = 1, OTHER_CARD_SCALE = 0.8f;
  Ref<MainMenuController> Controller;
  Ref<FlingScrollRect> ScrollRect;
  std::vector<Ref<CampaignCardGUI>> Cards;

  static MainMenuCampaignStrip& Build(Object& safeArea, MainMenuController& menu,
                                      std::span<const std::string_view> cards);
  void OnFrame() override;
  void SetState(int index, bool isUnlocked, bool showWarning);
  void OnCardClicked(int index);
  void OnScrolling(int fromCampaign, int toCampaign, float easedProgress) override;
  void OnScrollFinished(int toCampaign) override;

 private:
  struct State {
    bool isUnlocked = false, showWarning = false;
  };
  float CardPosition(int index) const;
  float RestPosition(int index) const;
  void RefreshCards();
  std::array<State, KorvathUtility::CampaignCount> states_;
  bool isTransitioning_ = false;
  float transitionStartPosition_ = 0;
};

}  // namespace treadline
