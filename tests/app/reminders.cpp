#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include "components/economy.h"
#include "ecs/system.h"
#include "engine/app.h"
#include "engine/engine.h"
#include "paths.h"
#include "services/desktop_notices.h"

namespace treadline {

SYSTEM_FACTORY(FuelRefillNotificationSystem);
SYSTEM_FACTORY(FuelRefillSystem);

// A stand-in for the desktop's program writes down that it was called.
TEST(Reminders, TellWhoLooksAwayThatTheTankIsFull) {
  const TemporaryFolder temporary;
  const std::filesystem::path& folder = temporary.path;
  std::ofstream(folder / "notify-send") << "#!/bin/sh\necho \"$2\" >> " << (folder / "told").string() << "\n";
  std::filesystem::permissions(folder / "notify-send", std::filesystem::perms::owner_all);
  const std::string path = std::getenv("PATH");
  setenv("PATH", (folder.string() + ":" + path).c_str(), 1);

  for (const int fuel : {80, 79}) {
    Engine engine({.headless = true});
    ProvideDesktopNotices();
    Universe universe;
    universe.PlayerWorld = World("PlayerWorld");
    universe.SimulationWorld = World("SimulationWorld");
    const Entity holding = universe.PlayerWorld.CreateEntity();
    SetCurrencyType(holding, {CurrencyTypeEnum::Fuel});
    SetAmount(holding, {fuel});
    const auto refill = MakeFuelRefillSystem(universe, universe.PlayerWorld);
    const auto system = MakeFuelRefillNotificationSystem(universe, universe.SimulationWorld);
    engine.Get<App>().ReportFocus(false);
    for (int frame = 0; frame < 62 * 4; ++frame) {
      refill->Update();
      system->Update();
      engine.RunFrame(.25);
    }
    EXPECT_EQ(GetAmount(holding).Value, 80);
    std::error_code missing;
    const auto isTold = [&] { return std::filesystem::file_size(folder / "told", missing) > 0 && !missing; };
    for (int wait = 0; fuel == 79 && wait < 100 && !isTold(); ++wait)
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    std::ifstream told(folder / "told");
    EXPECT_EQ(std::count(std::istreambuf_iterator<char>(told), {}, '\n'), fuel == 79);
  }
  setenv("PATH", path.c_str(), 1);
}

}  // namespace treadline
