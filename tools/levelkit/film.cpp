#include "film.h"

#include <algorithm>
#include <cstdint>

#include "app/app_controller.h"
#include "app/start.h"
#include "components/level.h"
#include "engine/engine.h"
#include "engine/graphics.h"
#include "game/common/levels.h"
#include "jobs.h"
#include "players/reference_tank.h"
#include "sheet.h"
#include "stage/stage.h"
#include "ui/menus/achievement_banner.h"

using namespace treadline;

namespace {

constexpr int ViewWidth = 960, ViewHeight = 540, Apart = 2, BetweenLevels = 10, MostPictures = 200;

/// Few levels are shown larger. A long row goes on below.
struct Arrangement {
  explicit Arrangement(size_t levels) : shrink(levels > 2 ? 3 : 2), inLine(levels > 2 ? 8 : 5) {}
  int shrink, inLine;
  int Width() const { return ViewWidth / shrink; }
  int Height() const { return ViewHeight / shrink; }
};

/// Pictures of one level, one below the other, and how many there are.
class Reel {
 public:
  explicit Reel(const Arrangement& layout)
      : layout_(layout), pictures_(layout.Width(), layout.Height() * MostPictures), count_(1) {}
  void Add(const Pixels& view) {
    if (count_[0] < MostPictures) pictures_.Paste(view, 0, layout_.Height() * count_[0]++, layout_.shrink);
  }
  int Count() const { return count_.All()[0]; }
  /// Of its lines on the sheet.
  int Height() const {
    const int lines = std::max((Count() + layout_.inLine - 1) / layout_.inLine, 1);
    return lines * (layout_.Height() + Apart) + BetweenLevels;
  }
  void CopyTo(Sheet& sheet, int top) const {
    for (int i = 0; i < Count(); ++i)
      sheet.Copy(pictures_, layout_.Height() * i, layout_.Height(), i % layout_.inLine * (layout_.Width() + Apart),
                 top + i / layout_.inLine * (layout_.Height() + Apart));
  }

 private:
  Arrangement layout_;
  Sheet pictures_;
  SharedRow<int> count_;
};

/// Achievements of this run say nothing about the level.
void HideBanner(World& app) {
  if (!app.HasSingleton<AchievementEarnedGUI>()) return;
  if (const Ref<AchievementEarnedGUI> banner = app.GetSingleton<AchievementEarnedGUI>()) Destroy(banner->Owner());
}

void Film(const LevelText& level, const FilmWishes& wishes, Reel& reel) {
  Engine engine(ConfigOfPictures(wishes.seed, ViewWidth, ViewHeight));
  Graphics& graphics = engine.Get<Graphics>();
  graphics.SetWatched(false);
  RegisterStage();
  Universe& worlds = StartScene(KorvathUtility::LevelScene(level.campaign, level.index)).Worlds();
  ChooseReferenceTank(worlds.PlayerWorld, level.campaign, level.index);
  Autoplay hand(worlds, wishes.hand);
  constexpr double Frame = 1.0 / 30, Longest = 600;
  double seconds = 0, next = 1;  // when everything has faded in
  while (!hand.Result() && seconds < Longest) {
    engine.RunFrame(Frame);
    hand.Play();
    if (!worlds.SimulationWorld || !HasInGame(worlds.SimulationWorld)) continue;
    if (seconds == 0) HideBanner(worlds.AppWorld);
    seconds += Frame;
    if (seconds < next) continue;
    next += wishes.every;
    reel.Add(graphics.CapturePixels());
  }
}

}  // namespace

int FilmLevels(std::span<const LevelText> levels, const FilmWishes& wishes, const std::filesystem::path& file) {
  const Arrangement layout(levels.size());
  std::vector<Reel> reels;
  for (size_t i = 0; i < levels.size(); ++i) reels.emplace_back(layout);
  DoInProcesses(levels.size(), wishes.jobs, [&](size_t i) { Film(levels[i], wishes, reels[i]); });

  int height = 0, longest = 1;
  for (const Reel& reel : reels) {
    height += reel.Height();
    longest = std::max(longest, std::min(reel.Count(), layout.inLine));
  }
  Sheet sheet(longest * (layout.Width() + Apart), height);
  int top = 0;
  for (size_t i = 0; i < levels.size(); ++i) {
    reels[i].CopyTo(sheet, top);
    sheet.Write(4, top + 22, levels[i].index + 1, {255, 255, 255});
    top += reels[i].Height();
  }
  return sheet.Save(file);
}
