#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "ecs/entity.h"

namespace ecs {

struct WorldState;

/// How deep we are in deliveries, and whether something waits to be taken out of memory when the last one ends.
struct Deliveries {
  int depth = 0;
  int calling = 0;  // how many handlers of entity events are at work, each inside the one before
  bool untidy = false;
  void Tidy();
  /// A disposed world: what it held goes when the last delivery has ended.
  void Bury(WorldState& world);
};
inline Deliveries deliveries;

/// While one of these lives, nothing that a handler ended, released or disposed leaves memory.
class Delivery {
 public:
  Delivery() { ++deliveries.depth; }
  ~Delivery() {
    if (--deliveries.depth == 0 && deliveries.untidy) [[unlikely]]
      deliveries.Tidy();
  }
  Delivery(const Delivery&) = delete;
  Delivery& operator=(const Delivery&) = delete;
};

/// What is told when something happens to an entity, or to the world itself, which has id 0.
struct EntityNotice {
  WorldState& World;
  ecs::Entity Entity;             // as it was when the telling began: it may be gone meanwhile, and its id another's
  const void* Removed = nullptr;  // the value that a component had

  /// Whether the entity that this is about is still there.
  bool IsTimely() const;
};

/// What a handler does: call a function, or keep a set or a map up to date.
enum class Reaction : uint8_t { Call, CheckedAdd, Remove, CheckedRemove, AddOrRemove, Rekey };

/// One entry of a list. For a set or a map it holds a first test of the entity's row, so that most sets that have
/// nothing to do with an event are passed without a look at them.
struct Handler {
  using Function = void (*)(void* receiver, const void* notice);
  uint64_t mask = 0;  // none for a call
  union {
    Function call = nullptr;
    uint64_t expected;
  };
  void* receiver = nullptr;
  uint32_t token = 0;
  uint8_t word = 0;
  Reaction reaction = Reaction::Call;
  bool isExact = false;  // a set for which the first test says it all
};

/// A listener's function, kept by the list that calls it.
class Listener {
 public:
  virtual ~Listener() = default;
};

template <class Notice, class F>
class ListenerFor final : public Listener {
 public:
  explicit ListenerFor(F function) : function_(std::move(function)) {}
  static void Call(void* receiver, const void* notice) {
    static_cast<ListenerFor*>(static_cast<Listener*>(receiver))->function_(*static_cast<const Notice*>(notice));
  }

 private:
  F function_;
};

/// The listeners of one kind of message in one world, in the order of their subscriptions.
class HandlerList {
 public:
  uint32_t Add(Handler handler);
  void End(uint32_t token);

  /// The world is gone: a telling that runs goes to its end, later ones reach no listener.
  void Close();

  /// Tells a message to all that had subscribed when the telling began. One that fails keeps no other from hearing; the
  /// publisher gets the first failure at the end.
  void Publish(const void* message) {
    if (handlers_.empty()) return;
    const Delivery delivery;
    const size_t count = handlers_.size();
    size_t next = 0;
    try {
      for (; next < count; ++next) Call(next, message);
    } catch (...) {
      PublishRest(next + 1, count, message);
      throw;
    }
  }

  /// Tells of an entity, by the same rule.
  void Tell(WorldState& world, int32_t entityId, const void* removed = nullptr);

  size_t Count() const { return handlers_.size(); }
  void Retain() { ++references_; }
  void Release();

 private:
  friend Deliveries;
  void Untidy();
  void Sweep();
  void Call(size_t i, const void* message) { handlers_[i].call(handlers_[i].receiver, message); }
  void PublishRest(size_t next, size_t count, const void* message);
  void TellRest(size_t next, size_t count, WorldState& world, int32_t entityId, const void* removed);
  void TellFrom(size_t& next, size_t count, const EntityNotice& notice, bool& inStep);
  /// Brings plain sets up to date, as far as no function has to be called. Returns the next handler's place.
  size_t PassSets(size_t next, size_t count, WorldState& world, int32_t entityId, bool inStep);

  std::vector<Handler> handlers_;
  uint32_t lastToken_ = 0;
  int references_ = 1;
  bool untidy_ = false, closed_ = false;
};

/// Ends what it stands for when it goes away. Harmless after the world is gone.
class Subscription {
 public:
  Subscription() = default;
  Subscription(HandlerList& list, uint32_t token) : list_(&list), token_(token) { list.Retain(); }
  Subscription(Subscription&& other) noexcept
      : list_(std::exchange(other.list_, nullptr)), token_(other.token_), next_(std::exchange(other.next_, nullptr)) {}
  Subscription& operator=(Subscription&& other) noexcept {
    if (this != &other) {
      End();
      list_ = std::exchange(other.list_, nullptr);
      token_ = other.token_;
      next_ = std::exchange(other.next_, nullptr);
    }
    return *this;
  }
  ~Subscription() { End(); }

  /// Ends the last part first.
  void End();

  /// Lets it last as long as the world.
  void Leave();

  /// Takes over another subscription: both end together.
  void Merge(Subscription later);

  explicit operator bool() const { return list_ || next_; }

 private:
  HandlerList* list_ = nullptr;
  uint32_t token_ = 0;
  Subscription* next_ = nullptr;
};

template <class Notice, class F>
Subscription Listen(HandlerList& list, F function) {
  using Own = ListenerFor<Notice, F>;
  Listener* listener = new Own(std::move(function));
  return Subscription(list, list.Add({.call = &Own::Call, .receiver = listener}));
}

}  // namespace ecs
