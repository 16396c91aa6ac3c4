#pragma once

namespace engine {
class Object;
}

namespace treadline {

/// Where no advertiser is known, our own cards are shown: nothing leaves this computer.
void ProvideHouseAds();

/// One of those cards, as it looks while it runs.
void AddHouseCard(engine::Object& canvas, int number);

}  // namespace treadline
