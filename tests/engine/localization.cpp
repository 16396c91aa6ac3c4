#include "engine/localization.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "engine/engine.h"
#include "engine/files.h"
#include "paths.h"

using namespace engine;

namespace {

struct LocalizationTest : testing::Test {
  Engine engine{{.headless = true, .shippedDir = DataDir()}};
  Localization& texts = engine.Get<Localization>();

  TextKey Key(std::string_view name) { return texts.FindKey(name).value(); }
  static std::set<std::string> Blanks(const std::string& text) {
    std::set<std::string> blanks;
    for (size_t at = text.find('{'); at != std::string::npos; at = text.find('{', at + 1))
      blanks.insert(text.substr(at, text.find('}', at) + 1 - at));
    return blanks;
  }
};

}  // namespace

TEST_F(LocalizationTest, EveryTextExistsInEveryLanguageWithTheBlanksOfEnglish) {
  std::ifstream english(std::filesystem::path(DataDir()) / "strings/en.txt");
  int count = 0;
  ASSERT_GE(texts.Locales().size(), 2u);
  for (std::string line; std::getline(english, line);) {
    if (line.empty() || line.starts_with("//")) continue;
    const std::string name = line.substr(0, line.find(' '));
    ++count;
    const std::string authored = texts.Text(Key(name), &texts.Locales()[0]);
    for (const Locale& locale : texts.Locales()) {
      const std::string text = texts.Text(Key(name), &locale);
      EXPECT_NE(text, name) << locale.code;
      EXPECT_EQ(Blanks(text), Blanks(authored)) << locale.code << ' ' << name;
      const bool isPlainWord = locale.code == "en" || authored.size() <= 24;
      EXPECT_TRUE(isPlainWord || text != authored) << "not translated: " << name;
    }
  }
  EXPECT_GE(count, 324);
  EXPECT_EQ(engine.Get<Log>().Count(LogLevel::Error), 0);
}

TEST_F(LocalizationTest, NothingIsSelectedUntilTheGameSelects) {
  EXPECT_EQ(texts.Selected(), nullptr);
  const std::string english = texts.Text(Key("yes"));
  texts.Select("klingon");
  EXPECT_EQ(texts.Selected(), nullptr);
  texts.Select("hi");
  EXPECT_NE(texts.Text(Key("yes")), english);
  EXPECT_EQ(texts.Text(Key("yes"), &texts.Locales()[0]), english);
  EXPECT_EQ(texts.Text({{}, 1}), "");
}

TEST_F(LocalizationTest, BlanksAreFilledAndUnknownOnesStay) {
  EXPECT_EQ(Key("yes").entry, 733846257741824);
  LocalizedText warning(Key("not_enough_fuel_warning"));
  EXPECT_NE(warning.Text().find("{required_fuel}"), std::string::npos);
  const std::string text = warning.With("required_fuel", 4711).With("current_fuel", 3).Text();
  EXPECT_NE(text.find("4711"), std::string::npos);
  EXPECT_EQ(text.find('{'), std::string::npos);
}

TEST_F(LocalizationTest, AThousandLabelsFollowTheLanguageInTheSameCall) {
  Scene& scene = engine.Get<Scenes>().Open("test");
  int told = 0;
  std::string last;
  for (int i = 0; i < 1000; ++i) {
    auto& label = scene.Create("label").Add<LocalizedLabel>();
    label.updated.Keep([&](const std::string& text) {
      ++told;
      last = text;
    });
    label.Bind(LocalizedText(Key("play")));
    if (i % 10 == 0) label.Owner().SetActive(false);
  }
  told = 0;
  texts.Select("hi");
  EXPECT_EQ(told, 900);
  EXPECT_EQ(last, texts.Text(Key("play")));
  scene.Roots()[0]->SetActive(true);
  EXPECT_EQ(told, 901) << "a sleeping label catches up when it wakes";
}

TEST_F(LocalizationTest, NumbersRoundTiesToEven) {
  struct Case {
    double number;
    int decimals;
    const char* text;
  };
  for (const Case& each :
       {Case{2.5, 0, "2"}, {3.5, 0, "4"}, {1.25, 1, "1.2"}, {12000, 1, "12000"}, {-0.01, 1, "0"}, {7.1, 3, "7.1"}})
    EXPECT_EQ(texts.Number(each.number, each.decimals), each.text);
}
