#include "services/event_journal.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "engine/engine.h"
#include "engine/services.h"
#include "paths.h"

using namespace engine;

namespace {

/// What the file says after one run of the game that tells this.
std::string TextAfter(const std::filesystem::path& folder, const std::function<void(Analytics&)>& tell) {
  {
    Engine engine({.headless = true, .saveDir = folder});
    treadline::ProvideEventJournal();
    tell(engine.Get<Services>().Get<Analytics>("amplitude"));
  }
  std::ifstream file(folder / "events.txt");
  std::ostringstream text;
  text << file.rdbuf();
  return text.str();
}

}  // namespace

TEST(EventJournal, KeepsALineForEachEventUntilThePlayerWantsNone) {
  const TemporaryFolder temporary;
  const std::filesystem::path& folder = temporary.path;
  const auto tell = [](Analytics& journal) { journal.Event("Level", {{"Stars", 3}, {"Error", "not\nthere"}}); };
  const std::string line = "2024-01-01 00:00:00 amplitude Level Stars=3 Error=\"not\\nthere\"\n";
  EXPECT_EQ(TextAfter(folder, tell), line);
  EXPECT_EQ(TextAfter(folder, tell), line + line);
  std::string device;
  TextAfter(folder, [&](Analytics& journal) { device = journal.DeviceId(); });
  EXPECT_EQ(device.size(), 32u);
  EXPECT_EQ(TextAfter(folder, [&](Analytics& journal) {
              EXPECT_EQ(journal.DeviceId(), device);
              tell(journal);
              journal.OptOut(true);
              tell(journal);
            }),
            "");
  EXPECT_EQ(TextAfter(folder, tell), "");
  EXPECT_FALSE(std::filesystem::exists(folder / "events.txt"));

  // Damage takes the answer away, not the refusal.
  std::ofstream(folder / "preferences.json") << "{\"statistics_ref";
  EXPECT_EQ(TextAfter(folder, tell), "");
  EXPECT_EQ(TextAfter(folder, tell), "");
  EXPECT_EQ(TextAfter(folder, [&](Analytics& journal) {
              journal.OptOut(false);
              tell(journal);
            }),
            line);
  EXPECT_EQ(TextAfter(folder, tell), line + line);

  // So does a file that can't be read.
  TextAfter(folder, [](Analytics& journal) { journal.OptOut(true); });
  for (const char* name : {"preferences.json.damaged", "preferences.json"}) std::filesystem::remove(folder / name);
  std::filesystem::create_directory(folder / "preferences.json");
  EXPECT_EQ(TextAfter(folder, tell), "");
  EXPECT_EQ(TextAfter(folder, tell), "");
}
