#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"

namespace engine {
class Particles;
}

namespace treadline {

/// Pictures that fly off together. Sizes and speeds are in units of the world.
struct Puff {
  std::string sprite;
  int count = 1;
  float life = 1, size = 1, growth = 1;
  float speed = 0, direction = 0, spread = 180;  // degrees about the way up; 90 is to the left
  float gravity = 0, spin = 0, glow = 0;
  std::vector<Color> colors{};
  int order = 60;
  Vec2 offset{};
  float box = 0;
};

/// At rest until it is told how many to throw.
Particles& AddParticles(Object& root, const Puff& puff, float scale);

/// Everything at once that art/explosions.txt tells under this name.
void AddBurst(Object& root, std::string_view name, float scale = 1);

/// Chips of wood or stone in a little dust.
void AddSplinters(Object& root, std::string_view first, std::string_view second, float scale = 1);

/// A steady stream, so many a second.
Particles& AddStream(Object& root, const Puff& puff, float rate, float scale = 1);

/// Fumes of an engine; how many is told by its speed.
Particles& AddExhaust(Object& pipe);

/// A thin column that rises for ever: a hearth, a kiln, a funnel. What drives trails it behind itself.
void AddChimneySmoke(Object& top, Color light = {1, 1, 1, 1}, float speed = 0);

/// A standing bank, thick enough to hide a tank.
struct FogLook {
  Color color{.88f, .89f, .9f, 1};
  bool rises = false;  // as smoke does
  bool isOld = false;  // it was there before the player came
};
void AddFogBank(Object& root, float width, const FogLook& look = {});

/// What tracks throw up: dust that stays in the air, and clods that fall down again at once.
struct TerrainLook {
  Color dust;
  std::string_view clod = "fx-clod-4";
  Color clodColor{1, 1, 1, 1};
  Color track{.11f, .075f, .045f, .85f};  // what a tank has pressed into it
};
void RegisterTerrain(CampaignTypeEnum campaign, const TerrainLook& look);
/// The key of the template for a campaign's ground.
std::string TerrainEffectOf(CampaignTypeEnum campaign);
/// What they throw up in water.
inline constexpr const char* WaterEffect = "terrain-water";

/// What a tank throws up that drives behind a crest.
void AddDustCloud(Object& place, Color dust, float size);
/// What slides off a roof and falls in front of the wall.
void AddSlide(Object& roof, Color dust, std::string_view clod, float size);

/// Flames and black smoke over something that was destroyed. They rise, however it lies.
void AddWreckFire(Object& wreck, Vec2 place, float size = 1);
/// Small flames over a deck that still has its colour.
void AddEngineFire(Object& hull, Vec2 place);
/// Small flames over something that rolls, and a thin trail of smoke.
void AddRollingFire(Object& thing);
inline constexpr Color BurntColor{.34f, .31f, .3f, 1};

/// Explosions, flashes and other effects that records name.
void RegisterEffects();
void RegisterSnow();
void RegisterWater();

}  // namespace treadline
