#pragma once

#include <memory>
#include <vector>

#include "authoring/entity_listener.h"
#include "components/prelude.h"
#include "engine/drawables.h"
#include "engine/physics.h"
#include "engine/scene.h"

namespace treadline {

/// Shows a piece of the noise from which shakes and winds are made, as a grey picture on its object.
class PerlinNoiseTestBehaviour final : public Component {
 public:
  int pixWidth = 64, pixHeight = 64;
  float xOrg = 0, yOrg = 0, scale = 1;
  void Started() override;
  void OnFrame() override { CalcNoise(); }
  void CalcNoise();

 private:
  std::shared_ptr<Material> material_;
};

/// Writes the noise at which a soldier would walk on, a row for each step.
class SoldierDebugBehaviour final : public Component, public IEntityListener {
 public:
  Entity entity;
  float Key = 2, Scale = 2, StartIndex = 0;  // a second call goes on where the first one ended
  int Count = 0;
  void OnLinkEntity(Entity soldier) override { entity = soldier; }
  void Generate();
};

/// A tank without a gearbox: A and D push its wheels to the left and to the right.
class TankPhysics final : public Component {
 public:
  float MaxSpeed = 8, Acceleration = 40;
  float Velocity = 0;  // -1, 0 or 1
  std::vector<Ref<Body>> Wheels;
  void OnFrame() override;
  void ApplyForce(Vec2 force);
};

/// What an object is drawn with.
class MeshDebugger final : public Component {
 public:
  /// The mesh, or the first piece of a model.
  std::shared_ptr<Mesh> SharedMesh();
  Drawable* Renderer();

 private:
  std::shared_ptr<Mesh> mesh_;
  Ref<Drawable> renderer_;
};

/// Brings the trials into the sandbox: the noise on a board, and below it the prototype tank, which it gives.
Object& BuildTrials(Scene& scene, Vec3 place, const char* tank);

}  // namespace treadline
