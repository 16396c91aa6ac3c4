#pragma once

namespace treadline {

/// Decks over a gap, and the pieces that they break into.
void RegisterBridges();

/// Units that one deck spans.
constexpr float WoodenDeck = 8, StoneDeck = 10;

}  // namespace treadline
