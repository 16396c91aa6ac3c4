#include "run.h"

#include "app/app_controller.h"
#include "app/start.h"
#include "components/economy.h"
#include "engine/engine.h"
#include "game/common/holdings.h"
#include "game/common/levels.h"
#include "players/reference_tank.h"
#include "stage/stage.h"

using namespace treadline;

namespace {

constexpr int Kits = 30;  // what a normal player has left

}  // namespace

RunRecord PlayLevel(const LevelText& level, Player player, uint64_t seed) {
  Engine engine{{.headless = true, .isTrial = true, .seed = seed, .shippedDir = DATA_DIR, .writtenDir = CONTENT_DIR}};
  RegisterStage();
  Universe& worlds = StartScene(KorvathUtility::LevelScene(level.campaign, level.index)).Worlds();
  ChooseReferenceTank(worlds.PlayerWorld, level.campaign, level.index);
  const Entity kits = FindHolding(worlds.PlayerWorld, CurrencyTypeEnum::Repair);
  if (kits.IsAlive()) SetAmount(kits, {Kits});

  RunRecord record;
  Diary diary(record);
  PiledTanks piled;
  Autoplay hand(worlds, player);
  constexpr double Frame = 1.0 / 30;  // as on a weak phone, which plays levels in less time
  while (!hand.Result()) {
    engine.RunFrame(Frame);
    diary.Write(worlds.SimulationWorld);
    piled.Look(worlds.SimulationWorld, static_cast<float>(Frame));
    hand.Play();
  }
  diary.Close();
  const RunResult& result = *hand.Result();
  record.isOver = true;
  record.isWon = result.isWon;
  record.stars = result.stars;
  record.shots = result.shots;
  record.hits = result.hits;
  record.seconds = result.seconds;
  record.damage = result.damageTaken;
  record.pile = piled.Worst();
  record.kits = kits.IsAlive() ? Kits - GetAmount(kits).Value : 0;
  return record;
}
