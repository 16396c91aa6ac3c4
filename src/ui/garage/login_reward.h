#pragma once

#include <vector>

#include "messages/screens.h"
#include "ui/garage/gift_parts.h"

namespace treadline {

/// Leads from the garage to the daily rewards.
class GarageLoginRewardButton final : public GiftButton<GarageLoginRewardButton, ShowLoginRewardCommand> {};

/// Seven days, a reward on each.
class LoginRewardGUI final : public Popup<LoginRewardGUI> {
 public:
  enum class LoginRewardState : uint8_t { Claimed, Claimable, Later };
  struct LoginRewardButton {
    Ref<PlateButton> Card;
    Ref<Label> Header, State;
    BundleItemLineGUI Gift;
  };
  std::vector<LoginRewardButton> Buttons;  // by day

  static void Build(Object& canvas);
  void Draw(size_t day, LoginRewardState state, TextKey says);

 private:
  void OnClaimButton(size_t day);
};

}  // namespace treadline
