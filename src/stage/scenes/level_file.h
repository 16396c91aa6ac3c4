#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"
#include "stage/scenes/level_reader.h"
#include "stage/scenes/level_road.h"

// A level is a short text over a library of pieces of ground. The first comment is its idea: what the player does here
// and nowhere else. With "# draft" in it, the game isn't released. `tools/levels` checks levels, plays them and draws
// them.
//
//   # The gun can only be hit while the smoke hides the tank.
//   level ardennek 7 mood=dusk place=village landmark
//   blocks flat*2 rise dip flat
//   @38      tank PKW_2                      # at x, counted from the start pole
//   @+14     cannon CANNON_LIGHT             # so far behind the last one
//   @dip+8   drop REPAIR_BOX                 # in the first dip; @dip.2+8 in the second
//   @end-30  tank PKW_3 korvath aggressive   # before the finish
//
// The head
//   mood=dusk        the hour: morning, noon, dusk, night, storm or fog
//   place=village    surroundings of their own, from art/landscapes.txt; without it the campaign's usual ones
//   ground=NAME      another picture of the ground
//   seed=7           another throw of the dice for trees and what else stands by chance
//   stars=400,900    damage that still gives three and two stars, where the campaign's table can't be met
//   landmark         harder than its neighbours, and remembered
//   dark             a night in which one sees what is lit: flashes, fires, lamps, and the road right before the tank
//
// The road; all of it comes before what stands on it
//   blocks flat*2 hill:1.4 hill:1.4/1 climb:turned    pieces of blocks.blk: larger, only longer, mirrored
//   road 8,1.2 14,2 20,0                              a piece of this level's own; it is called "road": @road+5
//   scene hedge-gun tank=PKW_3                        a fight of scenes.txt with its ground, changed by words
//   scene ambush at=120                               one without ground, put there
//
// What stands there; each kind has a file in stage/scenes/items, and `tools/levels words desert` lists them all. Any of
// them may come as a crowd: "tank PKW_2*5 every=9".
//   tank PKW_2 elite at-tracks                the strongest of its kind, "korvath" the next; aims at the tracks
//   tank PKW_2 trackless holds=1              in repair: its tracks are off, and it can only shoot
//   tank PKW_2 holds=6                        goes no farther than this from his place
//   tank PKW_2 wakes=-12                      asleep until the tank is so far before him, or hits him
//   tank PKW_2 late=8                         stands in full view, and begins so many seconds later
//   tank PKW_2 camp=1                         asleep; a hit on one wakes all with its number
//   bridge ice                                over a gap, breaks under a shell as wood does; also stone
//   bridge wood up=6 length=32                planks above the road, from there on and level
//   tank PKW_2 up=6                           stands on them, and falls with them; guns, drums and boxes as well
//   prop ROLLING_BARREL rolls=-5              rolls as soon as it is seen
//   prop ROCK look=logs seconds=14 hp=30      stops flat shots of the player; what it bears before it gives way
//   crate repair                              comes down on a parachute
//   mines 3 chained                           2 to 9 in a row, which set each other off
//   strike back=3 ahead=5                     shells from afar, once the tank is here
//   strike at=-14,0,14 apart=1.2              the same, each in its place, from left to right
//   hour storm over=40 place=village          from there on other light, weather or surroundings, faded in
//   rockets n=3 gap=4 type=fast               soldiers with rocket launchers; walls around them: left=-30 right=13
//   rockets wakes=12                          they let the tank pass, and rise behind it
//   show passing steam-engine wagon*8         drives by behind the road; also truck, tram, boat, plane; "to=90" rests
//   show lightning every=6                    and thunder; also tracks, dust, smoke, battle, dogfight
//   show bells every=12                       also cow, and whistle of a ship
//   show lamp up=5                            on the road or on planks, shines in the dark; also tank PKW_2 lit
//   fog 20 look=smoke                         mist, smoke, dust, sand, ash or steam
//   field reeds length=20                     also wheat and sunflowers
//   goal towers                               and any drawing as its target: target watchtower size=.7
//   target water-tower falls                  comes down on what stands behind it; without a goal as well
//   buddy M24 every=6 : PKW_2*2 PKW_3/1.5     a friend with a broken track, and the enemies that come for him
//
// A scene of scenes.txt goes to the next line that begins with "scene". Its places count from its own left end, and
// "$tank:PKW_2" is a word that a level may change; without a change it is PKW_2.

namespace treadline {

struct LevelWord {
  std::string Text;
  int Column = 0;
};

struct LevelItem {
  LevelWord Kind;
  float X = 0;
  std::vector<LevelWord> Words;
  std::map<std::string, LevelWord, std::less<>> Options;  // "amount=10"
  std::vector<LevelWord> List;                            // what follows a colon
  int Line = 0;
  bool Has(std::string_view word) const;
  float Number(std::string_view option, float missing) const;
};

/// What the levels of a campaign share.
struct LevelLibrary {
  struct Fight {
    std::string Text;
    int Line = 0;
  };
  LevelLibrary() = default;
  LevelLibrary(TerrainBlocks blocks) : Blocks(std::move(blocks)) {}  // for a road alone
  TerrainBlocks Blocks;
  std::map<std::string, Fight, std::less<>> Fights;  // of scenes.txt
  std::vector<std::string> Sights, Places;           // drawings and surroundings; without any, all are taken
  std::map<std::string, CampaignTypeEnum, std::less<>> Elsewhere;  // drawings that only another campaign has
};
/// Asks for texts by their keys: "levels/ardennek/blocks". One that isn't there is empty.
LevelLibrary ReadLevelLibrary(CampaignTypeEnum campaign, const std::function<std::string(const std::string&)>& read);

struct LevelPlan {
  static constexpr float Before = 35, After = 45, Step = 0.5f;  // ground beyond the poles
  CampaignTypeEnum Campaign{};
  int Number = 0;  // from 1
  uint32_t Seed = 1;
  std::string Mood = "morning", Place, Ground;
  struct StarLimits {
    float Three, Two;
  };
  std::optional<StarLimits> Stars;
  bool IsLandmark = false;
  bool IsDark = false;
  std::vector<RoadWord> RoadWords;          // from left to right
  float Begin = 5;                          // where the tank enters; the start is at 0
  float End = 0;                            // where the finish is
  std::vector<Vec2> Heights;                // every half unit
  std::vector<LevelItem> Items;             // from left to right
  std::vector<float> Open;                  // where nothing tall may hide what stands there
  std::vector<std::string> Sights, Places;  // of the library
  std::map<std::string, CampaignTypeEnum, std::less<>> Elsewhere;
  float HeightAt(float x) const;
  /// Degrees, over the length of a tank.
  float SlopeAt(float x) const;
  /// Where the player's tank begins.
  Vec3 Start() const;

  /// For roads without a text: waves, so high and so many a unit, with smaller ones on them.
  struct Waves {
    float Height, PerUnit;
  };
  void Roll(Waves hills, Waves bumps);
  /// No tree grows before what stands here.
  void KeepFree(float x) { Open.push_back(x); }
};
LevelPlan ReadLevel(std::string_view file, std::string_view text, const LevelLibrary& library);

/// "russian-winter": how folders and levels name a campaign.
std::string_view FolderOf(CampaignTypeEnum campaign);

}  // namespace treadline
