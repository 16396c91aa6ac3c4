#include "ui/hud/condition.h"

#include <algorithm>
#include <cmath>

#include "components/health.h"
#include "components/unit.h"
#include "engine/engine.h"

namespace treadline {

void ScreenBar::Set(float share) {
  const bool isThere = share > 0;
  if (Filling->Owner().ActiveSelf() != isThere) Filling->Owner().SetActive(isThere);
  Filling->SetWidth(Width * std::clamp(share, 0.0f, 1.0f));
}

void ConditionGUI::OnCreate(Universe& worlds) {
  UniverseAuthoringBehaviour::OnCreate(worlds);
  players_ = universe.SimulationWorld.GetEntities().With<PlayerComponent>().With<HPComponent>().AsSet();
}

void ConditionGUI::OnFrame() {
  constexpr float CatchUpPerSecond = 1.5f;
  if (!players_ || players_.IsEmpty()) return;
  const Entity player = players_.GetFirstEntity();
  const float hp = std::max(GetHP(player).Value, 0.0f), full = HasMaxHP(player) ? GetMaxHP(player).Value : 0;
  const float share = full > 0 ? hp / full : 0, step = CatchUpPerSecond * Engine::Current().Now().unscaledDelta;
  shownShare_ += std::clamp(share - shownShare_, -step, step);
  HitPoints.Set(shownShare_);
  HitPointsLeft.Set(static_cast<int>(std::ceil(hp)));
}

}  // namespace treadline
