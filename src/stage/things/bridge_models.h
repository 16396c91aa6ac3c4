#pragma once

#include "engine/forward.h"

namespace treadline {

/// Decks over a gap, and the pieces that they break into.
void RegisterBridges();

/// Units that one deck spans.
constexpr float WoodenDeck = 8, StoneDeck = 10;

/// Planks so high above the road stand on a trestle down to the ground, or hang on ropes from a frame that remains when
/// they fall.
void AddTrestle(engine::Object& deck, float height);
void HangOnRopes(engine::Object& deck, float height);
/// These lie on a wall there, and come down when it is gone.
void LayOnWall(engine::Object& deck, float wallX);

/// A floe in place of the planks, which breaks into smaller ones. Its drawings lie in a sheet of their own.
void TurnToIce(engine::Object& deck);
inline constexpr const char *IceSheet = "bridge-ice", *BreakingIce = "ice-breaks";

}  // namespace treadline
