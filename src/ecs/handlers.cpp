#include "ecs/handlers.h"

#include <algorithm>
#include <exception>

#include "ecs/query.h"

namespace ecs {

namespace {
void Silence(void*, const void*) {}

struct Leftovers {
  std::vector<HandlerList*> lists;
  std::vector<WorldState*> worlds;
};
Leftovers leftovers;
}  // namespace

void Deliveries::Tidy() {
  ++depth;  // what goes may end more; that is taken up by the next round
  while (!leftovers.lists.empty() || !leftovers.worlds.empty()) {
    const Leftovers now = std::exchange(leftovers, {});
    for (HandlerList* list : now.lists) {
      list->Sweep();
      list->Release();
    }
    for (WorldState* world : now.worlds) {
      world->Clear();
      world->Release();
    }
  }
  untidy = false;
  --depth;
}

void Deliveries::Bury(WorldState& world) {
  world.Retain();
  leftovers.worlds.push_back(&world);
  untidy = true;
  if (depth == 0) Tidy();
}

uint32_t HandlerList::Add(Handler handler) {
  handler.token = ++lastToken_;
  handlers_.push_back(handler);
  return handler.token;
}

void HandlerList::End(uint32_t token) {
  const auto found = std::ranges::lower_bound(handlers_, token, {}, &Handler::token);
  if (found == handlers_.end() || found->token != token) return;
  if (found->reaction != Reaction::Call) found->receiver = nullptr;  // the set or map goes now, a listener later
  found->reaction = Reaction::Call;
  found->call = &Silence;
  Untidy();
}

void HandlerList::Close() {
  closed_ = true;
  Untidy();
}

void HandlerList::Untidy() {
  if (!untidy_) {
    untidy_ = true;
    Retain();
    leftovers.lists.push_back(this);
    deliveries.untidy = true;
  }
  if (deliveries.depth == 0) deliveries.Tidy();
}

void HandlerList::Sweep() {
  untidy_ = false;
  std::vector<Handler> ended;
  std::erase_if(handlers_, [&](const Handler& handler) {
    if (!closed_ && handler.call != &Silence) return false;
    ended.push_back(handler);
    return true;
  });
  for (const Handler& handler : ended)
    if (handler.reaction == Reaction::Call) delete static_cast<Listener*>(handler.receiver);
}

void HandlerList::Release() {
  if (--references_ > 0) return;
  closed_ = true;
  Sweep();
  delete this;
}

void HandlerList::Tell(WorldState& world, int32_t entityId) {
  if (handlers_.empty()) return;
  Delivery delivery;
  const EntityNotice notice{world, entityId};
  std::exception_ptr failure;
  const size_t count = handlers_.size();
  for (size_t i = 0; i < count && world.index;) {
    try {
      while (i < count) {
        if (!world.index) break;  // a handler has disposed the world
        const Handler handler = handlers_[i++];
        if (handler.reaction != Reaction::Call)
          static_cast<EntityContainer*>(handler.receiver)->React(handler.reaction, entityId);
        else if (!failure)
          handler.call(handler.receiver, &notice);
      }
    } catch (...) {
      if (!failure) failure = std::current_exception();
    }
  }
  if (failure) std::rethrow_exception(failure);
}

void Subscription::End() {
  if (Subscription* next = std::exchange(next_, nullptr)) delete next;
  if (HandlerList* list = std::exchange(list_, nullptr)) {
    list->End(token_);
    list->Release();
  }
}

void Subscription::Leave() {
  if (next_) next_->Leave();
  delete std::exchange(next_, nullptr);
  if (list_) std::exchange(list_, nullptr)->Release();
}

void Subscription::Merge(Subscription later) {
  Subscription* last = this;
  while (last->next_) last = last->next_;
  last->next_ = new Subscription(std::move(later));
}

}  // namespace ecs
