#include "authoring/entity_initializer.h"

#include <vector>

#include "engine/engine.h"

namespace treadline {

void WorldAuthoringBehaviour::OnCreate(World simulationWorld) {
  world = simulationWorld;
  disposing_ = world.Subscribe<WorldDisposed>([this](const WorldDisposed& message) { OnWorldDisposing(message); });
}

void WorldAuthoringBehaviour::OnWorldDisposing(const WorldDisposed&) { world = {}; }

namespace {

template <class T>
using References = std::vector<Ref<T>>;

/// All components of a type in the open scenes, those of inactive objects included.
template <class T>
References<T> FindInScenes() {
  References<T> found;
  const Scenes& scenes = Engine::Current().Get<Scenes>();
  for (int i = 0; i < scenes.Count(); ++i) {
    for (Object* root : scenes.At(i).Roots()) {
      for (T* component : root->FindAllBelow<T>()) found.emplace_back(component);
    }
  }
  return found;
}

/// Calls `call` with each component that still exists, since a call may destroy others. If one throws, the exception is
/// logged, and the others are still called.
template <class T, class Call>
void CallEach(const References<T>& components, std::string_view name, Call call) {
  for (const Ref<T>& component : components) {
    if (!component) continue;
    const Ref<Object> owner = component.template As<Component>()->Owner();
    try {
      call(*component);
    } catch (...) {
      Engine::LogFailure(owner.Get(), name);
    }
  }
}

/// The listeners found by the last initialization. Those created later never received its world.
References<IWorldDisposingListener>& DisposingListeners() {
  static References<IWorldDisposingListener> listeners;
  return listeners;
}

}  // namespace

/// Passes the worlds to the components of all open scenes: to those that need only the simulation world first. The
/// components are called in three phases: before any of them has its worlds, to receive them, and when all have them.
void EntityInitializer::StartInitialization(Universe& universe) {
  CallEach(FindInScenes<IBeginUniverseInitializationListener>(), "OnBeginUniverseInitialization",
           [&](auto& listener) { listener.OnBeginUniverseInitialization(universe); });

  // All are found before the first call: components that a call creates aren't called.
  const auto worldComponents = FindInScenes<WorldAuthoringBehaviour>();
  const auto universeComponents = FindInScenes<UniverseAuthoringBehaviour>();
  const auto worldListeners = FindInScenes<IEntityInitializationCompletedListener>();
  const auto universeListeners = FindInScenes<IUniverseInitializationCompletedListener>();
  DisposingListeners() = FindInScenes<IWorldDisposingListener>();
  CallEach(worldComponents, "OnCreate", [&](auto& component) { component.OnCreate(universe.SimulationWorld); });
  CallEach(universeComponents, "OnCreate", [&](auto& component) { component.OnCreate(universe); });
  CallEach(worldListeners, "OnEntityInitializationCompleted",
           [&](auto& listener) { listener.OnEntityInitializationCompleted(universe.SimulationWorld); });
  CallEach(universeListeners, "OnUniverseInitializationCompleted",
           [&](auto& listener) { listener.OnUniverseInitializationCompleted(universe); });
}

void EntityInitializer::NotifyDisposeWorld(World world) {
  CallEach(DisposingListeners(), "OnWorldLeaving", [&](auto& listener) { listener.OnWorldLeaving(world); });
}

}  // namespace treadline
