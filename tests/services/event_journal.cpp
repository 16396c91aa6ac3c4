#include "services/event_journal.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "engine/engine.h"
#include "engine/services.h"

using namespace engine;

namespace {

const std::filesystem::path Folder = std::filesystem::path(testing::TempDir()) / "event_journal";

/// One run of the game that tells this.
std::string TextAfter(const std::function<void(Analytics&)>& tell) {
  {
    Engine engine({.headless = true, .saveDir = Folder});
    treadline::ProvideEventJournal();
    tell(engine.Get<Services>().Get<Analytics>("amplitude"));
  }
  std::ifstream file(Folder / "events.txt");
  std::ostringstream text;
  text << file.rdbuf();
  return text.str();
}

}  // namespace

TEST(EventJournal, KeepsALineForEachEventUntilThePlayerWantsNone) {
  std::filesystem::remove_all(Folder);
  const auto tell = [](Analytics& journal) { journal.Event("Level", {{"Stars", 3}, {"Error", "not\nthere"}}); };
  const std::string line = "2024-01-01 00:00:00 amplitude Level Stars=3 Error=\"not\\nthere\"\n";
  EXPECT_EQ(TextAfter(tell), line);
  EXPECT_EQ(TextAfter(tell), line + line);
  std::string device;
  TextAfter([&](Analytics& journal) { device = journal.DeviceId(); });
  EXPECT_EQ(device.size(), 32u);
  EXPECT_EQ(TextAfter([&](Analytics& journal) {
              EXPECT_EQ(journal.DeviceId(), device);
              tell(journal);
              journal.OptOut(true);
              tell(journal);
            }),
            "");
  EXPECT_EQ(TextAfter(tell), "");
  EXPECT_FALSE(std::filesystem::exists(Folder / "events.txt"));

  // Damage takes the answer away, not the refusal.
  std::ofstream(Folder / "preferences.json") << "{\"statistics_ref";
  EXPECT_EQ(TextAfter(tell), "");
  EXPECT_EQ(TextAfter(tell), "");
  EXPECT_EQ(TextAfter([&](Analytics& journal) {
              journal.OptOut(false);
              tell(journal);
            }),
            line);
  EXPECT_EQ(TextAfter(tell), line + line);

  // So does a file that can't be read.
  TextAfter([](Analytics& journal) { journal.OptOut(true); });
  for (const char* name : {"preferences.json.damaged", "preferences.json"}) std::filesystem::remove(Folder / name);
  std::filesystem::create_directory(Folder / "preferences.json");
  EXPECT_EQ(TextAfter(tell), "");
  EXPECT_EQ(TextAfter(tell), "");
}
