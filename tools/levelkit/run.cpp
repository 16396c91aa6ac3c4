#include "run.h"

#include <algorithm>
#include <string_view>

#include "app/app_controller.h"
#include "app/start.h"
#include "components/driving.h"
#include "components/economy.h"
#include "components/enemies.h"
#include "components/health.h"
#include "components/level.h"
#include "components/motion.h"
#include "components/unit.h"
#include "data/database/entity_authoring.h"
#include "data/database/guids.h"
#include "data/database/record_names.h"
#include "data/player/player_records.h"
#include "data/player/player_world.h"
#include "engine/engine.h"
#include "engine/scene.h"
#include "game/common/holdings.h"
#include "game/common/levels.h"
#include "game/world/bombers.h"
#include "messages/combat.h"
#include "players/reference_tank.h"
#include "stage/stage.h"

using namespace treadline;

namespace {

constexpr int Kits = 30;  // what a normal player has left

/// Whether the player has to do something: an enemy or a mine ahead, a plane or a shell above, a friend in need.
bool IsBusy(const World& level, float x) {
  constexpr float Near = 24;
  const Entity target = Autoplay::FindTarget(level, x);
  if (target != Entity::Dummy && GetTransform(target).Value->Position().x - x < Near) return true;
  for (const Entity plane : level.GetEntities().With<HarrowhawkState>().AsEnumerable())
    if (plane.Get<HarrowhawkState>() == HarrowhawkState::Attacking) return true;
  for (const Entity enemy : level.GetEntities().With<EnemyTypeComponent>().With<ActiveComponent>().AsEnumerable())
    if (GetEnemyType(enemy).Value == EnemyTypeEnum::RocketLauncher) return true;
  for (const Entity thing : level.GetEntities().With<EntityAuthoringBehavior>().Without<DeadComponent>().AsEnumerable())
    if (const auto& record = thing.Get<EntityAuthoringBehavior>();
        record && record->GUID == GUIDConstants::ARTILLERY_BULLET)
      return true;
  const auto buddies = level.GetEntities()
                           .With<BuddyComponent>()
                           .With<CaterpillarDamageComponent>()
                           .With<PositionComponent>()
                           .Without<DeadComponent>();
  for (const Entity buddy : buddies.AsEnumerable())
    if (GetPosition(buddy).Value.x - x < Near) return true;
  return false;
}

/// Notes what happens to the player's tank.
class Diary {
 public:
  explicit Diary(RunRecord& record) : record_(record) {}

  void Write(const World& level) {
    if (!level || !HasInGame(level)) return;
    if (!(level == level_)) Watch(level);
    const float delta = Engine::Current().Now().delta;
    bool isRepairing = false;
    for (const Entity tank : level.GetEntities().With<PlayerComponent>().With<PositionComponent>().AsEnumerable()) {
      record_.x = GetPosition(tank).Value.x;
      if (HasMaxHP(tank)) record_.maxHP = GetMaxHP(tank).Value;
      isRepairing |= HasRepairing(tank);
    }
    const bool isBusy = isRepairing || IsBusy(level, record_.x);
    if (isBusy) {
      record_.busySeconds += delta;
      EndRest();
    } else {
      rest_.seconds += delta;
      rest_.until = record_.x;
    }
  }
  void EndRest() {
    const auto shorter =
        std::ranges::find_if(record_.rests, [&](const Rest& rest) { return rest.seconds < rest_.seconds; });
    if (shorter != record_.rests.end()) {
      std::shift_right(shorter, record_.rests.end(), 1);
      *shorter = rest_;
    }
    rest_ = {};
  }

 private:
  void Watch(const World& level) {
    level_ = level;
    hurt_ = level_.Subscribe<DamageEvent>([this](const DamageEvent& hit) { OnHit(hit); });
  }

  void OnHit(const DamageEvent& hit) {
    if (!HasPlayer(hit.ReceiverEntity)) return EndRest();  // one far away that fell to the first shot
    const auto stretch = static_cast<size_t>(std::max(record_.x, 0.0f) / Stretch);
    record_.damageByStretch.at(std::min(stretch, record_.damageByStretch.size() - 1)) += hit.Damage;
    const Entity from = HasOwner(hit.SourceEntity) ? GetOwner(hit.SourceEntity).Value : hit.SourceEntity;
    if (!from.IsAlive() || !from.Has<EntityAuthoringBehavior>()) return;
    const std::string_view name = NameOfRecord(from.Get<EntityAuthoringBehavior>()->GUID);
    record_.killer.fill(0);
    name.copy(record_.killer.data(), record_.killer.size() - 1);
  }

  RunRecord& record_;
  World level_;
  ecs::Subscription hurt_;
  Rest rest_;
};

}  // namespace

RunRecord PlayLevel(const LevelText& level, Player player, uint64_t seed) {
  Engine engine{{.headless = true, .isTrial = true, .seed = seed, .shippedDir = DATA_DIR, .writtenDir = CONTENT_DIR}};
  RegisterStage();
  Universe& worlds = StartScene(KorvathUtility::LevelScene(level.campaign, level.index)).Worlds();
  (player == Player::Person ? ChooseUsualTank : ChooseReferenceTank)(worlds.PlayerWorld, level.campaign, level.index);
  const Entity kits = FindHolding(worlds.PlayerWorld, CurrencyTypeEnum::Repair);
  if (kits.IsAlive()) SetAmount(kits, {Kits});

  RunRecord record;
  Diary diary(record);
  Autoplay hand(worlds, player);
  constexpr double Frame = 1.0 / 30;  // as on a weak phone, which plays levels in less time
  while (!hand.Result()) {
    engine.RunFrame(Frame);
    diary.Write(worlds.SimulationWorld);
    hand.Play();
  }
  diary.EndRest();
  const RunResult& result = *hand.Result();
  record.isOver = true;
  record.isWon = result.isWon;
  record.stars = result.stars;
  record.shots = result.shots;
  record.hits = result.hits;
  record.seconds = result.seconds;
  record.damage = result.damageTaken;
  record.kits = kits.IsAlive() ? Kits - GetAmount(kits).Value : 0;
  return record;
}
