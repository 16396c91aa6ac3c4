#pragma once

namespace engine {
class Object;
}

namespace treadline {

/// Provides advertisements for the game's own campaigns, for devices without an ad network. No data leaves this
/// computer.
void ProvideHouseAds();

/// Adds one of these advertisements to a canvas. For the asset gallery.
void AddHouseAdCard(engine::Object& canvas, int number);

}  // namespace treadline
