#include "art.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <nlohmann/json.hpp>
#include <optional>
#include <sstream>
#include <stdexcept>

#include "cards.h"
#include "drawing.h"
#include "snow.h"
#include "tank.h"

namespace bake {

namespace {

constexpr int Version = 6;              // raise it when the same drawing comes out differently
constexpr double InterfaceUnits = 100;  // a canvas then shows each drawing unit as one of its own
constexpr double SceneryUnits = 52;     // drawing units to a world unit: one pixel at 1080 lines
constexpr double CamouflageScale = .625;
constexpr const char* WinterGround = "#dfe7ec";  // tanks on it can be snowed in

/// A sprite that waits to be drawn.
struct Order {
  std::string name, svg, styleSheet;
  ViewBox view;
  double scale = 1, pixelsPerUnit = SceneryUnits;
  double pivotX = 0, pivotY = 0;  // in drawing units from the upper left corner
  std::array<double, 4> slice{};
  double period = 0;  // a strip or tile that repeats after so many units
  bool trim = true, repeats = false, turnsAboutMiddle = false;
  std::vector<double> cell;  // the part of the drawing that it takes: x, y, width, height

  uint64_t Source() const {
    return Hash(fmt::format("{} {} {} {} {} {} {} {} {} {} {} {}", Version, name, scale, pixelsPerUnit, pivotX, pivotY,
                            fmt::join(slice, " "), period, trim, repeats, turnsAboutMiddle, fmt::join(cell, " ")),
                Hash(svg, Hash(styleSheet)));
  }
};

Piece Make(const Cache& cache, const Order& order) {
  Picture picture = Draw(cache, order.svg, order.view, order.scale, order.styleSheet);
  const auto pixels = [&](double units) { return static_cast<int>(std::lround(units * order.scale)); };
  Box whole{0, 0, pixels(order.view.width), pixels(order.view.height)};
  if (order.cell.size() == 4)
    whole = {pixels(order.cell[0]), pixels(order.cell[1]), pixels(order.cell[0] + order.cell[2]),
             pixels(order.cell[1] + order.cell[3])};
  if (!order.trim || !order.cell.empty()) picture = Crop(picture, whole);
  if (order.trim) {
    // One transparent pixel around it keeps slanted edges smooth.
    const Box ink = InkOf(picture);
    if (!ink.IsEmpty()) picture = Crop(picture, {ink.left - 1, ink.top - 1, ink.right + 1, ink.bottom + 1});
  }
  if (order.period > 0) picture = CrossFade(picture, pixels(order.period));
  Piece piece;
  piece.name = order.name;
  piece.pivotX = order.turnsAboutMiddle ? picture.left + picture.width / 2.0 : order.pivotX * order.scale;
  piece.pivotY = order.turnsAboutMiddle ? picture.top + picture.height / 2.0 : order.pivotY * order.scale;
  piece.picture = std::move(picture);
  piece.pixelsPerUnit = order.pixelsPerUnit * order.scale;
  for (size_t i = 0; i < 4; ++i) piece.slice[i] = order.slice[i] * order.scale;
  piece.repeats = order.repeats;
  return piece;
}

/// Drawings that are on the screen together share a sheet.
std::string SheetOf(const Drawing& drawing, const std::string& folder) {
  if (const std::string sheet = drawing.Attribute("data-sheet"); !sheet.empty()) return sheet;
  const std::string& name = drawing.name;
  for (const char* campaign : {"ardennek", "russian-winter", "desert", "russian-summer", "pacific"})
    if (name.ends_with(std::string("-") + campaign) ||
        name.find("-" + std::string(campaign) + "-") != std::string::npos)
      return campaign;
  if (!folder.empty()) return folder;
  if (name.starts_with("ui-") || name.starts_with("icon-")) return "interface";
  if (name.starts_with("fx-") || name.starts_with("shell")) return "effects";
  return "scenery";
}

/// Names of the groups that stand by themselves: <g id="icon-star">.
std::vector<std::string> GroupsNamed(const std::string& text, const std::string& prefix) {
  std::vector<std::string> names;
  const std::string mark = "<g id=\"" + prefix;
  for (size_t at = text.find(mark); at != std::string::npos; at = text.find(mark, at + 1)) {
    const size_t begin = at + 7;
    names.push_back(text.substr(begin, text.find('"', begin) - begin));
  }
  return names;
}

std::string Only(const std::vector<std::string>& groups, const std::string& shown) {
  std::string hidden;
  for (const std::string& group : groups)
    if (group != shown) hidden += (hidden.empty() ? "#" : ",#") + group;
  return hidden.empty() ? "" : hidden + "{display:none!important}";
}

std::vector<std::string> Words(const std::string& text) {
  std::istringstream stream(text);
  return {std::istream_iterator<std::string>(stream), {}};
}

/// One drawing gives one sprite, or one for each of its icons, groups or cells.
std::vector<Order> OrdersFrom(const Drawing& drawing, const std::string& svg, const std::string& sheet) {
  Order order;
  order.name = drawing.name;
  order.svg = svg;
  order.view = drawing.view;
  const bool interface = sheet == "interface" || drawing.name.starts_with("ui-");
  if (const auto unit = drawing.Numbers("data-unit"); !unit.empty()) {
    order.pixelsPerUnit = unit[0];
  } else if (interface) {
    order.pixelsPerUnit = InterfaceUnits;
  }
  if (const auto scale = drawing.Numbers("data-scale"); !scale.empty()) order.scale = scale[0];
  if (const auto pivot = drawing.Numbers("data-pivot"); pivot.size() == 2) {
    order.pivotX = pivot[0] - drawing.view.left;
    order.pivotY = pivot[1] - drawing.view.top;
  } else {
    order.pivotX = drawing.view.width / 2;
    order.pivotY = drawing.view.height / 2;
  }
  if (const auto slice = drawing.Numbers("data-slice"); slice.size() == 4)
    std::copy_n(slice.begin(), 4, order.slice.begin());
  if (const auto period = drawing.Numbers("data-seamless"); !period.empty()) {
    order.period = period[0];
    order.repeats = true;
  }
  order.trim = !interface && !order.repeats;

  std::vector<Order> orders;
  if (const auto groups = Words(drawing.Attribute("data-groups")); !groups.empty()) {
    const std::vector<double> pivots = drawing.Numbers("data-pivots");
    for (size_t i = 0; i < groups.size(); ++i) {
      Order part = order;
      part.name = drawing.name + "-" + groups[i];
      part.styleSheet = Only(groups, groups[i]);
      if (pivots.size() == 2 * groups.size()) {
        part.pivotX = pivots[2 * i] - drawing.view.left;
        part.pivotY = pivots[2 * i + 1] - drawing.view.top;
      } else {
        part.turnsAboutMiddle = drawing.Attribute("data-pivot").empty();
      }
      orders.push_back(std::move(part));
    }
    return orders;
  }
  if (const auto cells = Words(drawing.Attribute("data-cells")); cells.size() > 2) {
    const double width = std::stod(cells[0]), height = std::stod(cells[1]);
    const int columns = std::max(1, static_cast<int>(drawing.view.width / width));
    for (size_t i = 2; i < cells.size(); ++i) {
      const int cell = static_cast<int>(i) - 2;
      Order part = order;
      part.name = cells[i];
      part.cell = {cell % columns * width, cell / columns * height, width, height};
      part.pivotX = part.cell[0] + width / 2;
      part.pivotY = part.cell[1] + height / 2;
      orders.push_back(std::move(part));
    }
    return orders;
  }
  if (const auto icons = GroupsNamed(drawing.text, "icon-"); !icons.empty() && !drawing.name.starts_with("icon-")) {
    // A row of square fields, one icon in each.
    const double side = drawing.view.height;
    for (size_t i = 0; i < icons.size(); ++i) {
      Order part = order;
      part.name = icons[i];
      part.styleSheet = Only(icons, icons[i]);
      part.cell = {side * static_cast<double>(i), 0, side, side};
      part.pivotX = part.cell[0] + side / 2;
      part.pivotY = side / 2;
      orders.push_back(std::move(part));
    }
    return orders;
  }
  orders.push_back(std::move(order));
  return orders;
}

/// The limbs of a soldier in every uniform of the table: name, four colours, kind of helmet.
void AddUniforms(const Path& table, const std::string& name, const std::vector<Order>& limbs,
                 std::map<std::string, std::vector<Order>>& sheets) {
  std::vector<std::vector<std::string>> rows;
  std::istringstream lines(ReadFile(table));
  for (std::string line; std::getline(lines, line);) {
    std::vector<std::string> row = Words(line);
    if (row.empty() || row[0] == "//") continue;
    if (row.size() != 6) throw std::runtime_error("uniforms: six words a line, not " + line);
    rows.push_back(std::move(row));
  }
  for (const std::vector<std::string>& row : rows) {
    std::string style = fmt::format(".arm{{stroke:{}!important}}", row[1]);
    for (int i = 0; i < 4; ++i) style += fmt::format(".u{}{{fill:{}!important}}", i, row[static_cast<size_t>(i) + 1]);
    for (const std::vector<std::string>& other : rows)
      if (other[5] != row[5]) style += "." + other[5] + "{display:none!important}";
    for (Order limb : limbs) {
      limb.styleSheet += style;
      sheets[name + "-" + row[0]].push_back(std::move(limb));
    }
  }
}

/// Paints are rows of a table: name, pattern, three colours, the colour of the wheels.
void AddPaints(const Path& art, const Parts& parts, std::map<std::string, std::vector<Order>>& sheets) {
  std::istringstream lines(ReadFile(art / "paints.txt") + ReadFile(art / "camouflages.txt"));
  for (std::string line; std::getline(lines, line);) {
    const std::vector<std::string> row = Words(line);
    if (row.empty() || row[0] == "//") continue;
    if (row.size() != 6) throw std::runtime_error("paints: six words a line, not " + line);
    const Drawing pattern(row[1], ReadFile(art / (row[1] + ".svg")));
    Order order;
    order.name = "camo-" + row[0];
    order.svg = parts.Inline(pattern.text);
    order.styleSheet =
        fmt::format(".c0{{fill:{}!important}}.c1{{fill:{}!important}}.c2{{fill:{}!important}}", row[2], row[3], row[4]);
    order.view = pattern.view;
    order.scale = CamouflageScale;
    order.pixelsPerUnit = VehicleUnits / CamouflageScale;
    order.trim = false;
    order.repeats = true;
    sheets[order.name] = {order};
    order.name += "-plain";
    order.svg =
        "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 8 8\" width=\"8\" height=\"8\"><rect width=\"8\" "
        "height=\"8\" fill=\"" +
        row[5] + "\"/></svg>";
    order.styleSheet.clear();
    order.view = {0, 0, 8, 8};
    order.scale = 1;
    sheets[order.name] = {order};
  }
}

/// A row that only shuts the hatch of another one shares its sheet; its turret lies there as "turret-shut".
bool IsTwin(const nlohmann::json& row) {
  return row.size() == 2 && row.contains("like") && !row.value("commander", true);
}

void BakeTanks(const Path& art, const Parts& parts, const Cache& cache, Output& output) {
  const nlohmann::json looks = nlohmann::json::parse(ReadFile(art / "looks.json"));
  std::map<std::string, std::string> twins;
  std::vector<std::string> names;
  for (const auto& [name, look] : looks.items()) {
    if (name == "_") continue;
    if (IsTwin(look))
      twins[look.at("like")] = name;
    else
      names.push_back(name);
  }
  InParallel(names.size(), [&](size_t i) {
    const std::string& name = names[i];
    const std::string file = "pictures/tank-" + name;
    const auto add = [&](const std::string& look, const std::string& description) {
      output.Write("looks/" + look + ".txt", description);
      output.Add("tank-" + look, "sheet", file, "late");
      output.Add("look-" + look, "text", "looks/" + look + ".txt");
    };
    try {
      const nlohmann::json row = WholeRow(looks, name);
      TankDrawing tank = ComposeTank(parts, art, name, row);
      const bool isOnShow = row.value("commander", false) || name.ends_with("-shut");  // in the garage it is larger
      tank.scale = isOnShow ? 1 : .7;
      add(name, tank.description);
      uint64_t source =
          Hash(tank.hidden + tank.colours + tank.description + std::to_string(tank.scale), Hash(tank.svg, Version));
      std::optional<TankDrawing> shut;
      if (const auto twin = twins.find(name); twin != twins.end()) {
        shut = ComposeTank(parts, art, twin->second, WholeRow(looks, twin->second));
        add(twin->second, shut->description + "turret turret-shut\n");
        source = Hash(shut->hidden, source);
      }
      if (!output.IsStale(file, source)) return;
      std::vector<Piece> pieces = DrawTank(cache, tank);
      if (row.value("dirt", "") == WinterGround) AddSnow(pieces, tank.scale);
      if (shut)
        for (Piece& piece : DrawTank(cache, *shut))
          if (piece.name == "turret") {
            piece.name = "turret-shut";
            pieces.push_back(std::move(piece));
          }
      WriteSheet(output.In(file), std::move(pieces), Copies::One);
    } catch (const std::exception& error) {
      throw std::runtime_error("looks.json, " + name + ": " + error.what());
    }
  });
}

/// Seldom seen, and not in the heat of a fight.
bool IsLate(const std::string& sheet) {
  constexpr std::array Late{"results", "loading", "landing-craft"};
  return std::ranges::find(Late, sheet) != Late.end();
}

}  // namespace

void BakeArt(const Path& art, const Cache& cache, Output& output) {
  const Parts parts(art / "parts");
  std::map<std::string, std::vector<Order>> sheets;
  AddPaints(art, parts, sheets);

  std::vector<Path> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(art))
    if (entry.path().extension() == ".svg") files.push_back(entry.path());
  std::sort(files.begin(), files.end());
  for (const Path& file : files) {
    const std::string folder = std::filesystem::relative(file.parent_path(), art).string();
    const std::string name = file.stem().string();
    if (folder == "parts" || folder == "hulls" || folder == "turrets" || name.starts_with("camo-")) continue;
    const Drawing drawing(name, ReadFile(file));
    const std::string sheet = SheetOf(drawing, folder == "." ? "" : folder);
    std::vector<Order> orders = OrdersFrom(drawing, parts.Inline(drawing.text), sheet);
    if (const std::string uniforms = drawing.Attribute("data-uniforms"); !uniforms.empty()) {
      AddUniforms(art / uniforms, name, orders, sheets);
      continue;
    }
    for (Order& order : orders) sheets[order.repeats ? order.name : sheet].push_back(std::move(order));
  }

  struct Job {
    const Order* order;
    Piece piece;
  };
  std::vector<Job> jobs;
  struct Stale {
    std::string file;
    size_t first, count;
  };
  std::vector<Stale> stale;
  for (const auto& [name, orders] : sheets) {
    const std::string file = "pictures/" + name;
    uint64_t source = Version + SheetVersion;
    for (const Order& order : orders) source = Hash(std::to_string(order.Source()), source);
    output.Add(name, orders[0].repeats ? "texture" : "sheet", file,
               name == "interface" ? "preload"
               : IsLate(name)      ? "late"
                                   : "");
    if (!output.IsStale(file, source)) continue;
    stale.push_back({file, jobs.size(), orders.size()});
    for (const Order& order : orders) jobs.push_back({&order, {}});
  }
  InParallel(jobs.size(), [&](size_t i) {
    try {
      jobs[i].piece = Make(cache, *jobs[i].order);
    } catch (const std::exception& error) {
      throw std::runtime_error("drawing " + jobs[i].order->name + ": " + error.what());
    }
  });
  InParallel(stale.size(), [&](size_t i) {
    std::vector<Piece> pieces;
    for (size_t k = 0; k < stale[i].count; ++k) pieces.push_back(std::move(jobs[stale[i].first + k].piece));
    WriteSheet(output.In(stale[i].file), std::move(pieces));
  });

  BakeTanks(art, parts, cache, output);
  BakeCamouflageCards(parts, art, cache, output);
  output.Add("running-gear", "sheet", "pictures/running-gear");
  if (output.IsStale("pictures/running-gear", Hash(ReadFile(art / "parts/running.svg"), Version)))
    WriteSheet(output.In("pictures/running-gear"), DrawRunningGear(cache, parts), Copies::One);
}

}  // namespace bake
