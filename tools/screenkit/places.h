#pragma once

#include <initializer_list>
#include <span>
#include <string_view>

#include "engine/localization.h"
#include "engine/text.h"
#include "tour.h"

/// A part of the game with all screens that can be seen there.
struct Place {
  std::string_view name;
  void (*visit)(Tour& tour);
};
/// In the order of the way through the game.
std::span<const Place> Places();

void VisitMenu(Tour& tour);
void VisitMap(Tour& tour, int campaign);
void VisitGarage(Tour& tour);
/// Of tanks that are longer.
void VisitOtherGarage(Tour& tour, int campaign);
void VisitOpening(Tour& tour);
void VisitFight(Tour& tour);
void VisitVictory(Tour& tour);
void VisitDefeat(Tour& tour);
void VisitCredits(Tour& tour);

// What several of them have.

/// A label says one line after the other, the longest first: pictures show that one.
void SayAll(Tour& tour, std::string_view screen, const engine::Ref<engine::Label>& label,
            std::span<const engine::LocalizedText> lines);
void ShowErrors(Tour& tour, std::initializer_list<engine::TextKey> keys);
/// Their notice lies over the scene, and over nothing that one reads.
void ShowAchievements(Tour& tour);
void ShowOptionsAndShop(Tour& tour);
