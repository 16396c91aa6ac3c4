#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "authoring/entity_initializer.h"
#include "components/prelude.h"
#include "engine/assets.h"

namespace treadline {

/// Plays the life of some units over and over: each comes from its record, drives, aims, fires, is hit and burns out.
class Performance final : public UniverseAuthoringBehaviour {
 public:
  struct Actor {
    int64_t guid;
    float x;
    Entity entity{};
  };
  explicit Performance(std::vector<Actor> actors) : actors_(std::move(actors)) {}
  /// The templates that it makes things from.
  static std::vector<std::string> NeedsOf(std::span<const Actor> actors);

  std::function<float(float x)> HeightAt;  // of the ground
  std::vector<int> Camouflages;            // put on in turn
  Ref<Object> View;                        // goes along, if there is one
  Ref<Object> Host;                        // if there is one, they come as far from it as they would from the origin

  void Wear(int camouflage);

 private:
  struct Act {
    float time;
    void (Performance::*play)(Actor&);
  };
  void Enabled() override;
  void OnFrame() override;
  void OnFixedStep() override;

  void Enter(Actor& actor);
  void Drive(Actor& actor);
  void Halt(Actor& actor);
  void Fire(Actor& actor);
  void TakeHit(Actor& actor);
  void Die(Actor& actor);
  void Leave(Actor& actor);
  void Aim(Entity unit);

  std::vector<Actor> actors_;
  AssetSet needs_;
  size_t worn_ = 0;
  float clock_ = 0, seen_ = 0;
};

}  // namespace treadline
