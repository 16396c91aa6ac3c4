#include "draw.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <string>
#include <vector>

#include "app/app_controller.h"
#include "app/start.h"
#include "components/level.h"
#include "engine/camera.h"
#include "engine/draw/png.h"
#include "engine/engine.h"
#include "engine/graphics.h"
#include "engine/scene.h"
#include "engine/ui.h"
#include "game/common/levels.h"
#include "jobs.h"
#include "run.h"
#include "stage/scenes/items/item_kind.h"
#include "stage/stage.h"

using namespace treadline;

namespace {

constexpr int Width = 1560, ViewUnits = 37, ViewPixels = 15 * ViewUnits, ViewHeight = 312, SliceUnits = 12;
constexpr float Before = 6, After = 12;  // road beyond the poles

struct Pixel {
  uint8_t r, g, b;
};
constexpr Pixel Paper{236, 230, 214}, Ink{40, 36, 30}, Red{200, 40, 30};

/// Ten digits of three by five dots.
constexpr std::array<int, 10> Digits{075557, 026227, 071747, 071717, 055711, 074717, 074757, 071111, 075757, 075717};

/// Rows of road, each with its outline below. A single level is drawn large; it goes on in the next row.
struct Arrangement {
  explicit Arrangement(size_t levels) : shrink(levels > 2 ? 3 : 1) {}
  int shrink;
  int Scale() const { return 15 / shrink; }  // pixels for each unit
  int View() const { return ViewHeight / shrink; }
  int Outline() const { return shrink > 1 ? 26 : 70; }
  int RowHeight() const { return View() + Outline() + 4; }
  int UnitsInRow() const { return Width / Scale(); }
  int RowsFor(const LevelPlan& plan) const {
    return static_cast<int>(std::ceil((Before + plan.End + After) / static_cast<float>(UnitsInRow())));
  }
};

/// The rows of one level.
class Strip {
 public:
  Strip(const Arrangement& layout, std::span<uint8_t> rgba) : layout_(layout), rgba_(rgba) {}

  /// At x units along the road and so many pixels below the top of the row.
  void Fill(float x, int top, int width, int height, Pixel color) {
    const int column = static_cast<int>(std::floor((x + Before) * static_cast<float>(layout_.Scale())));
    for (int y = top; y < top + height; ++y)
      for (int i = column; i < column + width; ++i) Set(i, y, color);
  }
  void Write(float x, int top, int number, Pixel color) {
    const float dot = 2.0f / static_cast<float>(layout_.Scale());
    for (const char letter : std::to_string(number)) {
      const int dots = Digits.at(static_cast<size_t>(letter - '0'));
      for (int i = 0; i < 15; ++i)
        if ((dots >> (14 - i) & 1) != 0) Fill(x + dot * static_cast<float>(i % 3), top + i / 3 * 2, 2, 2, color);
      x += 4 * dot;
    }
  }
  /// The middle of a view, moved up or down so that the road goes on from one to the next.
  template <class Rise>
  void Paste(const Pixels& view, float left, const Rise& rise) {
    const int shrink = layout_.shrink, width = SliceUnits * layout_.Scale();
    for (int x = 0; x < width; ++x) {
      const int from = x * shrink + (view.width - width * shrink) / 2;
      const float at = left + static_cast<float>(x) / static_cast<float>(layout_.Scale());
      const int shift = static_cast<int>(std::lround(rise(at) * 15));
      for (int y = 0; y < layout_.View(); ++y)
        Fill(at + 0.01f, y, 1, 1, Average(view, from, view.height - (y + 1) * shrink + shift));
    }
  }

 private:
  Pixel Average(const Pixels& view, int x, int y) const {
    std::array<int, 3> sum{};
    const int shrink = layout_.shrink;
    for (int i = 0; i < shrink * shrink; ++i) {
      const int row = std::clamp(y + i / shrink, 0, view.height - 1), column = std::min(x + i % shrink, view.width - 1);
      for (size_t c = 0; c < 3; ++c) sum.at(c) += view.rgba[static_cast<size_t>(row * view.width + column) * 4 + c];
    }
    const auto part = [&](size_t c) { return static_cast<uint8_t>(sum.at(c) / (shrink * shrink)); };
    return {part(0), part(1), part(2)};
  }
  void Set(int column, int y, Pixel color) {
    const int row = column / Width;
    const size_t at = static_cast<size_t>((row * layout_.RowHeight() + y) * Width + column % Width) * 4;
    if (column < 0 || at + 3 >= rgba_.size()) return;
    rgba_[at] = color.r;
    rgba_[at + 1] = color.g;
    rgba_[at + 2] = color.b;
  }

  const Arrangement& layout_;
  std::span<uint8_t> rgba_;
};

/// As high as a camera that follows the road.
float EyeHeight(const LevelPlan& plan, float x) {
  constexpr int Reach = 12;
  float sum = 0;
  for (int i = -Reach; i <= Reach; ++i) sum += plan.HeightAt(x + static_cast<float>(i));
  return sum / (2 * Reach + 1) + 3;
}

/// Goes along the road while the game stands still.
void DrawRoad(const LevelText& level, const LevelPlan& plan, Strip& strip) {
  Engine engine{{.offscreen = true,
                 .isTrial = true,
                 .seed = 1,
                 .width = ViewPixels,
                 .height = ViewHeight,
                 .shippedDir = DATA_DIR,
                 .writtenDir = CONTENT_DIR}};
  Graphics& graphics = engine.Get<Graphics>();
  graphics.SetWatched(false);
  RegisterStage();
  Universe& worlds = StartScene(KorvathUtility::LevelScene(level.campaign, level.index)).Worlds();
  constexpr int LongestLoad = 1200, Settling = 40;
  engine.RunUntil([&] { return worlds.SimulationWorld && HasInGame(worlds.SimulationWorld); }, LongestLoad);
  for (int i = 0; i < Settling; ++i) engine.RunFrame();

  const PauseHold pause = engine.HoldPause("picture");
  Camera* const camera = graphics.MainCamera();
  if (!camera) return;
  Object& eye = camera->Owner().Home()->Create("eye of the picture");
  Camera& view = eye.Add<Camera>();
  view.fieldOfView = camera->fieldOfView;
  view.sees = camera->sees;
  camera->SetEnabled(false);
  for (Canvas* canvas : engine.Get<Scenes>().FindActive<Canvas>()) canvas->Owner().SetActive(false);
  for (float left = -Before; left < plan.End + After; left += SliceUnits) {
    const float x = left + SliceUnits / 2.0f, height = EyeHeight(plan, x);
    eye.SetPosition({x, height, -240});
    engine.RunFrame();
    strip.Paste(graphics.CapturePixels(), left, [&](float at) { return EyeHeight(plan, at) - height; });
  }
}

Pixel ColorOf(const LevelItem& item) {
  if (item.Kind.Text == "tank") return Red;
  if (IsAgainstPlayer(item)) return {226, 120, 20};
  if (item.Kind.Text == "drop" || item.Kind.Text == "crate") return {50, 140, 60};
  if (item.Kind.Text == "sight" || item.Kind.Text == "show") return {120, 150, 190};
  return {110, 90, 70};
}

/// The line of the ground, what stands on it, and where a person loses hit points.
void DrawOutline(const LevelText& level, const LevelPlan& plan, const Arrangement& layout, Strip& strip) {
  const int top = layout.View(), size = layout.shrink > 1 ? 5 : 10;
  const float step = 1.0f / static_cast<float>(layout.Scale());
  const auto [low, high] = std::ranges::minmax(plan.Heights, {}, [](Vec2 point) { return point.y; });
  const float range = std::max(high.y - low.y, 6.0f);
  const auto rowAt = [&](float x) {
    return top + layout.Outline() - 4 -
           static_cast<int>((plan.HeightAt(x) - low.y) / range * static_cast<float>(layout.Outline() - size - 6));
  };
  const int width = static_cast<int>((Before + plan.End + After) / step);
  strip.Fill(-Before, top, width, layout.Outline(), Paper);

  constexpr uint64_t Seeds = 4;
  for (uint64_t seed = 1; seed <= Seeds; ++seed) {
    const RunRecord run = PlayLevel(level, Player::Person, seed);
    for (size_t i = 0; i < run.damageByStretch.size(); ++i) {
      const float share = run.damageByStretch.at(i) / std::max(run.maxHP, 1.0f);  // of all hit points
      const int height = std::min(static_cast<int>(share * static_cast<float>(layout.Outline())), layout.Outline());
      const float x = Stretch * (static_cast<float>(i) + static_cast<float>(seed) / (Seeds + 1));
      strip.Fill(x, top + layout.Outline() - height, layout.Scale() * 2, height, {240, 170, 160});
    }
  }
  for (int i = 0; i < width; ++i) {
    const float x = (static_cast<float>(i) + 0.5f) * step - Before;
    strip.Fill(x, rowAt(x), 1, 2, Ink);
  }
  for (const LevelItem& item : plan.Items) strip.Fill(item.X, rowAt(item.X) - size, size, size, ColorOf(item));
  for (int x = 50; x < static_cast<int>(plan.End); x += 50) strip.Write(static_cast<float>(x), top + 1, x, Ink);
  strip.Write(-Before + 0.5f, 3, level.index + 1, {255, 255, 255});
}

}  // namespace

int DrawLevels(std::span<const LevelText> levels, const std::filesystem::path& file, int jobs) {
  const Arrangement layout(levels.size());
  std::vector<LevelPlan> plans;
  std::vector<int> tops;
  int rows = 0;
  for (const LevelText& level : levels) {
    plans.push_back(level.Read());
    tops.push_back(rows);
    rows += layout.RowsFor(plans.back());
  }
  const size_t bytesInRow = static_cast<size_t>(layout.RowHeight()) * Width * 4;
  SharedRow<uint8_t> picture(bytesInRow * static_cast<size_t>(rows));
  const auto stripOf = [&](size_t i) {
    return Strip(layout, {&picture[bytesInRow * static_cast<size_t>(tops[i])],
                          bytesInRow * static_cast<size_t>(layout.RowsFor(plans[i]))});
  };
  DoInProcesses(levels.size() * 2, jobs, [&](size_t i) {
    Strip strip = stripOf(i / 2);
    if (i % 2 == 0)
      DrawRoad(levels[i / 2], plans[i / 2], strip);
    else
      DrawOutline(levels[i / 2], plans[i / 2], layout, strip);
  });

  const int height = layout.RowHeight() * rows;
  Pixels pixels{Width, height, false, {}};
  for (int y = height - 1; y >= 0; --y) {  // files begin at the top, pictures in memory at the foot
    const auto row = picture.All().subspan(static_cast<size_t>(y) * Width * 4, static_cast<size_t>(Width) * 4);
    pixels.rgba.insert(pixels.rgba.end(), row.begin(), row.end());
  }
  const std::vector<uint8_t> png = engine::WritePng(pixels);
  std::ofstream stream(file, std::ios::binary);
  stream.write(reinterpret_cast<const char*>(png.data()), static_cast<std::streamsize>(png.size()));
  std::printf("%s\n", file.c_str());
  return stream ? 0 : 1;
}
