#pragma once

#include <algorithm>
#include <atomic>
#include <functional>
#include <ranges>

#include "ecs/system.h"
#include "toolbox/pool.h"

namespace toolbox {

/// Walks through sets and queues for code that is no system.
struct EntityIterator {
  /// Over the members themselves: the function must not change the membership.
  template <class F>
  static void Iterate(ecs::EntitySet& set, F handle) {
    for (const ecs::Entity entity : set) handle(entity);
    set.Complete();
  }
  /// Over a copy: the function may change anything. It also gets entities that have gone meanwhile.
  template <class F>
  static void IterateBuffered(ecs::EntitySet& set, F handle) {
    const ecs::EntityBuffer members = set.Buffered();
    set.Complete();
    for (const ecs::Entity entity : members) handle(entity);
  }
  template <class Message, class F>
  static void ProcessMessageQueue(ecs::MessageQueue<Message>& queue, F handle) {
    queue.Drain(handle);
  }
};

/// Questions to the members of a set or a buffer, and what is done to all of them.
struct EntityCollectionExtensions {
  template <class Entities, class Match>
  static bool Any(const Entities& entities, Match match) {
    return std::any_of(entities.begin(), entities.end(), match);
  }
  /// The all-zero entity when there is none.
  template <class Entities, class Match>
  static ecs::Entity Find(const Entities& entities, Match match) {
    const auto found = std::find_if(entities.begin(), entities.end(), match);
    return found == entities.end() ? ecs::Entity{} : *found;
  }
  /// -1 when there is none.
  template <class Entities, class Match>
  static int FindIndex(const Entities& entities, Match match) {
    int index = 0;
    for (const ecs::Entity entity : entities) {
      if (match(entity)) return index;
      ++index;
    }
    return -1;
  }
  template <class Entities>
  static void AddRange(std::vector<ecs::Entity>& destination, const Entities& source) {
    destination.insert(destination.end(), source.begin(), source.end());
  }
  template <class Entities>
  static auto AsList(const Entities& source) {
    auto list = ListPool<ecs::Entity>::Get();
    AddRange(*list, source);
    return list;
  }
  template <class T, class Entities>
  static void Set(const Entities& entities) {
    for (const ecs::Entity entity : entities) entity.Set<T>();
  }
  template <class T, class Entities>
  static void Remove(const Entities& entities) {
    for (const ecs::Entity entity : entities) entity.Remove<T>();
  }
  template <class T, class Entities>
  static void NotifyChanged(const Entities& entities) {
    for (const ecs::Entity entity : entities) entity.NotifyChanged<T>();
  }
};

/// Part of a set's members, from a place on. Its room counts, not its members: behind the last one stand old names.
inline auto GetEntities(const ecs::EntitySet& set, int start, int length) {
  const int room = set.Members().Room();
  if (start < 0 || length < 0 || start > room || length > room - start)
    throw ecs::ArgumentError("The range leaves the set's room", "length");
  using Iterator = ecs::EntityView::Iterator;
  return std::ranges::subrange(Iterator(&set.Members(), start), Iterator(&set.Members(), start + length));
}

/// Does work in several threads at a time.
class IParallelRunner {
 public:
  virtual ~IParallelRunner() = default;
  /// How many shares there are. `Run` calls work(share) for each, the last on the calling thread, and waits for all.
  virtual int DegreeOfParallelism() const = 0;
  virtual void Run(const std::function<void(int share)>& work) = 0;
};

/// All on the calling thread.
class DefaultParallelRunner final : public IParallelRunner {
 public:
  static IParallelRunner& Default() {
    static DefaultParallelRunner runner;
    return runner;
  }
  int DegreeOfParallelism() const override { return 1; }
  void Run(const std::function<void(int share)>& work) override { work(0); }
};

/// Sorts a world as `World::Optimize` does, spread over the runner's threads. With a main action it goes on only as
/// long as that runs on the calling thread; it must not touch the world.
inline void Optimize(const ecs::World& world, IParallelRunner& runner = DefaultParallelRunner::Default(),
                     const std::function<void()>& mainAction = {}) {
  if (world.IsDisposed()) return;
  ecs::WorldState& state = world.State();
  ++state.losses;  // walks over the values look at each of them again
  const size_t pools = state.pools.size(), count = pools + state.containers.size();
  std::atomic<size_t> next = 0;
  std::atomic<bool> goesOn = true;
  runner.Run([&](int share) {
    if (mainAction && share == runner.DegreeOfParallelism() - 1) {
      mainAction();
      goesOn = false;
    }
    for (size_t i; goesOn && (i = next++) < count;)
      if (i < pools)
        state.pools[i]->Sort();
      else
        state.containers[i - pools]->Sort();
  });
}

}  // namespace toolbox
