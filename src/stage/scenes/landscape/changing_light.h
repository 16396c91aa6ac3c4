#pragma once

#include <span>
#include <string>
#include <utility>
#include <vector>

#include "engine/drawables.h"
#include "engine/scene.h"
#include "stage/scenes/items/hour.h"
#include "stage/scenes/landscape/firelight.h"
#include "stage/scenes/landscape_table.h"

namespace treadline {

/// Lets the drawings and the weather's sounds of one hour go over into those of the next, by the place of the camera.
/// Between two changes it costs nothing.
class ChangingLight final : public Component {
 public:
  ChangingLight(const LevelPlan& plan, std::vector<Hour> hours)
      : campaign_(FolderOf(plan.Campaign)), hours_(std::move(hours)), fires_(plan) {}

  /// How the drawings of a layer look that several hours share.
  struct Looks {
    size_t first = 0, last = 0;
    std::vector<Color> colors, air;  // in each hour of the level
    bool fades = true;               // else they stand in their own part of the road
    bool yields = false;             // gone before the next sky has come, as sunlight and rain are
  };
  void Add(std::span<Object* const> made, Looks looks);
  /// From where to where on the road the drawings of these hours stand that don't fade.
  Vec2 StretchOf(const Looks& looks) const;

 private:
  void BeforeDraw() override;
  void Show(float hour);

  struct Part {
    Ref<Drawable> picture;
    size_t looks;
    Color color;
    float fire;  // how much firelight falls on it
    float rate;  // of particles
    bool isOpaque;
  };
  std::string campaign_;
  std::vector<Hour> hours_;
  Firelight fires_;
  std::vector<Looks> looks_;
  std::vector<Part> parts_;
  float shown_ = -1;
};

}  // namespace treadline
