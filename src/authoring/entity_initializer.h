#pragma once

#include "components/prelude.h"
#include "engine/scene.h"
#include "messages/level.h"

namespace treadline {

/// Base of what joins the game once its scene is open: buttons of a level, cameras, props, units.
class WorldAuthoringBehaviour : public Component {
 public:
  /// Takes the world of the scene. Call this one first when you replace it.
  virtual void OnCreate(World simulationWorld);
  /// The world is about to go. Do your own clean-up first, then call this one.
  virtual void OnWorldDisposing(const WorldDisposed&);

 protected:
  World world;

 private:
  ecs::Subscription disposing_;
};

/// Base of screens and menus, which speak to several worlds.
class UniverseAuthoringBehaviour : public Component {
 public:
  virtual void OnCreate(Universe& worlds) { universe = worlds; }

 protected:
  Universe universe;
};

struct IBeginUniverseInitializationListener {
  virtual ~IBeginUniverseInitializationListener() = default;
  virtual void OnBeginUniverseInitialization(Universe& universe) = 0;
};
struct IEntityInitializationCompletedListener {
  virtual ~IEntityInitializationCompletedListener() = default;
  virtual void OnEntityInitializationCompleted(World world) = 0;
};
struct IUniverseInitializationCompletedListener {
  virtual ~IUniverseInitializationCompletedListener() = default;
  virtual void OnUniverseInitializationCompleted(Universe& universe) = 0;
};
struct IWorldDisposingListener {
  virtual ~IWorldDisposingListener() = default;
  virtual void OnWorldLeaving(World world) = 0;
};

/// Introduces the components of the open scenes to the worlds: units and props first, then screens.
class EntityInitializer {
 public:
  static void StartInitialization(Universe& universe);
  /// Tells the listeners that the last initialization found that their world will go soon.
  static void NotifyDisposeWorld(World world);
};

}  // namespace treadline
