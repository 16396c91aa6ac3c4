#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ecs/entity.h"

/// What the differential test does to the library and to the model alike.
namespace machine {

using ecs::Entity;

/// Component types by number: two numbers, a text, two flags.
constexpr int Types = 5, FirstFlag = 3;
constexpr const char* TypeNames[] = {"NumberComponent", "OtherComponent", "TextComponent", "RedComponent",
                                     "BlueComponent"};

enum Event : int {
  EntityCreated,
  EntityEnabled,
  EntityDisabled,
  EntityDisposed,
  WorldDisposed,
  Message,
  Added,
  Changed,
  Removed,
  Enabled,
  Disabled,
  WorldAdded,
  WorldChanged,
  WorldRemoved,
  Events
};

struct Query {
  bool disabled = false;
  std::vector<int> with, without, whenAdded, whenChanged, whenRemoved;
  int eitherKind = -1;  // With, Without, WhenAdded, WhenChanged, WhenRemoved
  std::vector<int> either;
  int smallestValue = -1;  // of type 0, when asked for
  int key = -1;            // makes it a map
};

class Machine {
 public:
  virtual ~Machine() = default;
  virtual void NewWorld(int capacity) = 0;
  virtual void DisposeWorld(int world) = 0;
  virtual Entity Create(int world) = 0;
  virtual void Dispose(Entity entity) = 0;
  virtual void Enable(Entity entity, bool enabled) = 0;
  virtual void Set(Entity entity, int type, int value) = 0;
  virtual void Remove(Entity entity, int type) = 0;
  virtual void Enable(Entity entity, int type, bool enabled) = 0;
  virtual void NotifyChanged(Entity entity, int type) = 0;
  virtual void SetSameAs(Entity entity, int type, Entity reference) = 0;
  virtual void SetSameAsWorld(Entity entity, int type) = 0;
  virtual void SetWorld(int world, int type, int value) = 0;
  virtual void RemoveWorld(int world, int type) = 0;
  virtual void NotifyWorld(int world, int type) = 0;
  virtual void SetMaxCapacity(int world, int type, int capacity) = 0;
  virtual void Publish(int world, int value) = 0;
  virtual void Optimize(int world) = 0;
  virtual void TrimExcess(int world) = 0;
  virtual void Subscribe(int world, int event, int type) = 0;
  virtual void End(int subscription) = 0;
  virtual void Find(int world, const Query& query) = 0;
  virtual void EndFind(int found) = 0;
  virtual void Complete(int found) = 0;
  /// Writes down everything that can be asked.
  virtual void Look() = 0;

  virtual int NumberOf(Entity entity) const = 0;

  /// A handler of the test was called. Now and then it does something itself.
  void Tell(int handler, int event, Entity entity, int oldValue, int newValue);

  std::vector<int64_t> trace;
  std::vector<Entity> known;
  std::vector<int> subscribedTypes;              // what each subscription is about
  int worlds = 0, subscriptions = 0, found = 0;  // made so far
  int depth = 0;
  uint64_t told = 0, seed = 0;
  std::string lastFailure;  // the last one
};

}  // namespace machine
