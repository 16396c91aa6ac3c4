#include "game/world/flag_poles.h"

#include "components/level.h"
#include "components/motion.h"
#include "data/database/entity_utility.h"
#include "data/database/guids.h"
#include "engine/physics.h"
#include "game/common/finish.h"
#include "messages/level.h"

namespace treadline {

void FlagPoleBehaviour::Started() {
  animator_ = Owner().Find<Animator>();
  changesFlag_ = Owner().Find<IFinish>() && animator_ && animator_->IsEnabled();
}

void FlagPoleBehaviour::OnUniverseInitializationCompleted(Universe& universe) {
  world_ = universe.SimulationWorld;
  const Entity pole = world_.CreateEntity();
  const float x = Owner().Position().x;
  SetPosition(pole, {Owner().Position()});
  if (Owner().Find<IFinish>())
    SetMapEndPosition(pole, {x});
  else
    SetMapStartPosition(pole, {x});
}

void FlagPoleBehaviour::TriggerBegin(const Contact& contact) {
  if (!changesFlag_ || !IsPlayer(contact)) return;
  changesFlag_ = false;  // only once
  animator_->SetTrigger(NameId("Change"));
  EntityUtility::PlayAudio(world_, GUIDConstants::AUDIO__FLAG_CHANGE, Owner().Position());
  world_.Publish(MapEndReachedCommand{});
}

void FlagPoleBehaviour::OnFlagChange() {
  if (FlagRenderer) FlagRenderer->sprite = SecondaryFlag;
}

}  // namespace treadline
