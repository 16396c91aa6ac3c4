#include "app/switch_soak.h"

#include <fmt/format.h>
#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>

#include "components/app.h"
#include "engine/assets.h"
#include "engine/engine.h"
#include "engine/files.h"
#include "game/common/levels.h"
#include "game/common/scene_request.h"

namespace treadline {

namespace {

constexpr int Levels = 10;
constexpr size_t WarmUp = 2 * Levels;  // visits to the menu until every level was loaded, and freed, twice

int64_t ResidentMemory() {
  std::ifstream pages("/proc/self/statm");
  int64_t whole = 0, resident = 0;
  pages >> whole >> resident;
  return resident * sysconf(_SC_PAGESIZE);
}

}  // namespace

SwitchSoak::Census SwitchSoak::Count() const {
  malloc_trim(0);  // what the game has given back is no longer its own
  const Universe& worlds = controller_->Worlds();
  Census census{ResidentMemory()};
  for (const World& world : {worlds.AppWorld, worlds.PlayerWorld, worlds.SimulationWorld, worlds.DatabaseWorld}) {
    census.subscriptions += world.CountHandlers();
    census.entities += world.LastEntityId();
  }
  census.assets = Engine::Current().Get<Assets>().Count();
  census.scenes = Engine::Current().Get<Scenes>().Count();
  return census;
}

void SwitchSoak::GoOn() {
  const int next = begun_++;
  spent_ = 0;
  const std::string scene = next % 2 == 0 ? KorvathUtility::LevelScene(CampaignTypeEnum::Ardennek, next / 2 % Levels)
                                          : std::string(MainMenuScene);
  ScheduleSceneLoad(controller_->Worlds(), scene);
}

void SwitchSoak::Watch() {
  const double now = WallClock::Steady(), frame = now - std::exchange(lastFrame_, now);
  const World& app = controller_->Worlds().AppWorld;
  const bool isCovered = app.HasSingleton<CanTransition>() && !app.HasSingleton<CanFade>();
  if (isCovered) spent_ += frame;
  if (controller_->IsLoadingScene() || IsOver()) return;
  if (begun_ > 0) milliseconds_.push_back(spent_ * 1000);
  if (begun_ % 2 == 0 && begun_ > 0) afterMenu_.push_back(Count());
  if (!IsOver()) GoOn();
}

bool SwitchSoak::HasFailed() const {
  if (afterMenu_.size() <= WarmUp) return false;
  const Census &first = afterMenu_[WarmUp], &last = afterMenu_.back();
  constexpr int64_t Slack = 4 << 20;
  return last.subscriptions > first.subscriptions || last.entities > first.entities || last.assets > first.assets ||
         last.scenes > first.scenes || last.memory > first.memory + Slack;
}

std::string SwitchSoak::ToString() const {
  if (milliseconds_.empty() || afterMenu_.empty()) return "nothing to tell yet";
  std::vector<double> sorted = milliseconds_;
  std::ranges::sort(sorted);
  const Census &first = afterMenu_[std::min(WarmUp, afterMenu_.size() - 1)], &last = afterMenu_.back();
  return fmt::format(
      "{} changes of scene, {:.1f} ms each (95 % below {:.1f}, slowest {:.1f})\n"
      "memory {:.1f} -> {:.1f} MB, subscriptions {} -> {}, entities {} -> {}, assets {} -> {}, scenes {} -> {}",
      sorted.size(), sorted[sorted.size() / 2], sorted[sorted.size() * 95 / 100], sorted.back(),
      static_cast<double>(first.memory) / (1 << 20), static_cast<double>(last.memory) / (1 << 20), first.subscriptions,
      last.subscriptions, first.entities, last.entities, first.assets, last.assets, first.scenes, last.scenes);
}

}  // namespace treadline
