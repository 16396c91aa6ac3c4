#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace treadline {

/// What a player decides that no hand steers, as chances and distances.
struct BotProfile {
  enum class BotTargetOrderEnum : uint8_t { HighestDpsFirst, InOrder, Random };
  float HitRate = 0.75f;
  float BestZoneShare = 0.4f;  // of shots, aimed at the part of the enemy that bears least
  BotTargetOrderEnum TargetOrder = BotTargetOrderEnum::InOrder;
  float FreeFirstShotChance = 0.5f;
  bool FreeFirstShotOnEveryTank = false;
  float SmokeChance = 0.5f;  // of hiding from a bomber
  float AirplaneHitChance = 0.4f, ArtilleryHitChance = 0.3f, BarrelHitChance = 0.6f, LandmineHitChance = 0.2f,
        RocketHitChance = 0.5f;
  float BunkerEngageDistance = 12;
  float BunkerSlitHitChance = 0.35f;
};

/// A player: how well he aims, how fast he is, what he decides, and which help he takes.
struct Person {
  std::string_view name;
  float firstSpread = 3.5f;                // degrees by which the first shot at an enemy errs
  float firstSight = 0.5f, lastSight = 1;  // seconds until a new enemy is seen
  float reaction = 0.35f;                  // seconds between loading and firing
  int mostRevivals = 0, mostRepairs = 0;   // in a run, for a video each
  int mostTries = 3;                       // in a level that isn't a wall to him
  BotProfile decides{.BestZoneShare = 0, .SmokeChance = 1, .BunkerEngageDistance = 21};
  float fearedX = -1;          // where he was lost before, and goes step by step now
  bool callsOnTheWay = false;  // by radio, and drives on
  float ringLeft = 1;          // of a rocket soldier's ring, when he lets go of "forward" and taps
};

inline constexpr std::array<Person, 3> People{{
    {"good"},
    {"middling", 4.5f, 0.7f, 1.5f, 0.5f, 1, 1, 5},
    {"weak", 6, 1, 2, 0.7f, 1, 2, 8},
}};

}  // namespace treadline
