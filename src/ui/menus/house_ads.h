#pragma once

namespace treadline {

/// Where no advertiser is known, our own cards are shown: nothing leaves this computer.
void ProvideHouseAds();

}  // namespace treadline
