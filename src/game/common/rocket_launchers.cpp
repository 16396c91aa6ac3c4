#include "game/common/rocket_launchers.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>

#include "components/aiming.h"
#include "components/driving.h"
#include "components/enemies.h"
#include "components/health.h"
#include "components/unit.h"
#include "components/visibility.h"
#include "core/random.h"
#include "engine/engine.h"
#include "engine/templates.h"

namespace treadline {

namespace {

constexpr RocketLauncherTypeSetting Types[] = {
    {RocketLauncherTypeEnum::Normal, 5, 1, 1, 0.1f},  {RocketLauncherTypeEnum::Fast, 3.5f, 1.3f, 0.8f, 0.1f},
    {RocketLauncherTypeEnum::Slow, 8, 0.8f, 1.5f},    {RocketLauncherTypeEnum::Reload7, 7, 0.9f, 1.3f},
    {RocketLauncherTypeEnum::Reload6, 6, 1, 1.2f},    {RocketLauncherTypeEnum::Reload4, 4, 1.2f, 1},
    {RocketLauncherTypeEnum::Reload3, 3, 1.4f, 0.7f},
};
static_assert(std::size(Types) == 7, "Each kind of launcher has its row");

float Roll(float from, float to) { return Engine::Current().Get<Random>().Range(from, to); }

}  // namespace

float RocketLauncherTypeSetting::RollVariation() const {
  return RandomVariation > 0 ? Roll(1 - RandomVariation, 1 + RandomVariation) : 1;
}

const RocketLauncherTypeSetting* RocketLauncherTypeSettings::FindSetting(RocketLauncherTypeEnum type) {
  const auto* const found = std::ranges::find(Types, type, &RocketLauncherTypeSetting::Type);
  return found == std::end(Types) ? nullptr : found;
}

const RocketLauncherDifficulty& RocketLauncherDifficulty::Default() {
  static constexpr RocketLauncherDifficulty Usual{"Usual", 0.7f};
  return Usual;
}
std::string RocketLauncherDifficulty::ToString() const {
  return fmt::format("{} ({:.0f}% HP)", Name, DamageFraction * 100);
}

const RocketLauncherActivationDelay& RocketLauncherActivationDelay::Default() {
  static constexpr RocketLauncherActivationDelay Usual{"Usual", 0.3f, 1.5f};
  return Usual;
}
float RocketLauncherActivationDelay::Roll() const { return treadline::Roll(MinSeconds, MaxSeconds); }
std::string RocketLauncherActivationDelay::ToString() const {
  return fmt::format("{} ({:.3g}-{:.3g} s)", Name, MinSeconds, MaxSeconds);
}

const std::vector<Ref<RocketLauncherEnemyBehaviour>>& RocketLauncherGroupBehaviour::Members() {
  if (std::exchange(membersCollected_, true)) return members_;
  for (RocketLauncherEnemyBehaviour* member : Owner().FindAllBelow<RocketLauncherEnemyBehaviour>()) {
    if (!member->IsActive) continue;
    members_.emplace_back(member);
    if (!leftmost_ || member->Owner().Position().x < leftmost_->Owner().Position().x) leftmost_ = member;
  }
  if (!members_.empty())
    instantMember_ =
        members_[static_cast<size_t>(Engine::Current().Get<Random>().Index(0, static_cast<int>(members_.size())))];
  return members_;
}
RocketLauncherEnemyBehaviour* RocketLauncherGroupBehaviour::Leftmost() {
  Members();
  return leftmost_.Get();
}

RocketLauncherEnemyBehaviour* RocketLauncherGroupBehaviour::InstantMember() {
  Members();
  return instantMember_.Get();
}

const RocketLauncherDifficulty& RocketLauncherGroupBehaviour::ResolvedDifficulty() const {
  return Difficulty ? *Difficulty : RocketLauncherDifficulty::Default();
}
const RocketLauncherActivationDelay& RocketLauncherGroupBehaviour::ResolvedActivationDelay() const {
  return ActivationDelay ? *ActivationDelay : RocketLauncherActivationDelay::Default();
}
float RocketLauncherGroupBehaviour::RollActivationDelay(const RocketLauncherEnemyBehaviour& member) {
  return &member == InstantMember() ? 0 : ResolvedActivationDelay().Roll();
}

float RocketLauncherGroupBehaviour::ActivationX() {
  if (ActivationPosition) return ActivationPosition->Position().x;
  std::optional<float> rightmost;
  for (const auto& member : Members())
    if (member) rightmost = std::max(rightmost.value_or(-1e9f), member->Owner().Position().x);
  return rightmost ? *rightmost + ACTIVATION_INSET + ActivationLag : Owner().Position().x;
}

LivingLaunchers::LivingLaunchers(const World& level)
    : launchers_(level.GetEntities()
                     .With<RocketLauncherGroupBehaviour>()
                     .Without<DeadComponent>()
                     .Without<DestroyComponent>()
                     .AsSet()) {}

bool LivingLaunchers::HasOther(const Ref<RocketLauncherGroupBehaviour>& group, Entity launcher) const {
  return std::any_of(launchers_.begin(), launchers_.end(), [&](Entity each) {
    return !(each == launcher) && each.Get<RocketLauncherGroupBehaviour>() == group;
  });
}

void RocketLauncherEnemyBehaviour::OnLinkEntity(Entity entity) {
  entity_ = entity;
  if (!IsActive) return SetDestroy(entity, true);
  Group = Owner().FindAbove<RocketLauncherGroupBehaviour>();
  entity.Set<RocketLauncherEnemyBehaviour>(*this);
  SetAutoAim(entity, true);
  if (!Group) return;
  entity.Set<RocketLauncherGroupBehaviour>(Group);
  if (const float delay = Group->RollActivationDelay(*this); delay > 0) SetActivationDelay(entity, {delay});
  if (Group->ActivationPosition)
    SetActivationTriggerPosition(entity, {Group->ActivationX()});
  else
    SetVisibilityOffsetPosition(entity, {Group->ActivationX() - Owner().Position().x});
}

void RocketLauncherEnemyBehaviour::OnUniverseInitializationCompleted(Universe& universe) {
  if (!IsActive || !entity_.IsAlive() || GUITemplate.empty()) return;
  const Object& place = PositionUI ? *PositionUI.Get() : Owner();
  Object& sign = Engine::Current().Get<Templates>().Make(GUITemplate, place.Position());
  for (auto* part : sign.FindAllBelow<UniverseAuthoringBehaviour>()) part->OnCreate(universe);  // its key
  GUI = sign.Find<IRocketLauncherGUI>();
  if (auto* listener = sign.Find<IEntityListener>()) listener->OnLinkEntity(entity_);
  if (GUI && Group) GUI->SetHidden();
}

void RocketLauncherEnemyBehaviour::FaceRight() {
  if (HasFacingRight(entity_)) return;
  Object& self = Owner();
  const float axis = FlipAxis ? FlipAxis->Position().x : self.Position().x;
  self.SetPosition({2 * axis - self.Position().x, self.Position().y, self.Position().z});
  const Vec3 scale = self.LocalScale();
  self.SetLocalScale({-scale.x, scale.y, scale.z});
  const Quat turn = self.LocalRotation();
  self.SetLocalRotation(Quat(turn.w, turn.x, -turn.y, -turn.z));
  SetFacingRight(entity_, true);
  if (GUI) GUI->SetFacingRight();
}

}  // namespace treadline
