#include "ecs/query.h"

#include <algorithm>
#include <utility>

#include "ecs/world.h"

namespace ecs {

void Filter::Want(BitPlace place, uint64_t expected) {
  auto condition = std::ranges::find(conditions_, place.word, &Condition::word);
  if (condition == conditions_.end()) {
    conditions_.push_back({place.bit, expected, place.word});
  } else if (condition->mask & place.bit && (condition->expected & place.bit) != expected) {
    conditions_.push_back({0, 1, 0});  // wanted and unwanted: nobody will do
  } else {
    condition->mask |= place.bit;
    condition->expected |= expected;
  }
}

bool Filter::MatchesGroups(const uint64_t* row) const {
  return std::ranges::all_of(groups_, [&](const Group& group) {
    return std::ranges::any_of(group.members,
                               [&](BitPlace place) { return !(row[place.word] & place.bit) == group.missing; });
  });
}

EntityContainer::EntityContainer(Plan plan)
    : world_(plan.world),
      filter_(std::move(plan.filter)),
      predicates_(std::move(plan.predicates)),
      follows_(std::move(plan.follows)),
      isReactive_(plan.isReactive) {
  world_->Retain();
}

EntityContainer::~EntityContainer() {
  while (!subscriptions_.empty()) subscriptions_.pop_back();
  for (HandlerList* list : {added_, removed_})
    if (list) {
      list->Close();
      list->Release();
    }
  world_->Release();
}

void EntityContainer::Start(HandlerList* rekeyFirst) {
  const auto follow = [this](HandlerList& list, Reaction reaction) {
    subscriptions_.emplace_back(list, list.Add({nullptr, this, 0, reaction}));
  };
  subscriptions_.reserve(follows_.size() + 1);
  if (rekeyFirst) follow(*rekeyFirst, Reaction::Rekey);
  for (const Follow& step : follows_)
    follow(step.pool ? step.pool->Handlers(static_cast<PoolEvent>(step.event))
                     : world_->Handlers(static_cast<WorldEvent>(step.event)),
           step.reaction);
  follows_ = {};
}

void EntityContainer::React(Reaction reaction, int32_t id) {
  switch (reaction) {
    case Reaction::Add:
    case Reaction::CheckedAdd:
      if (Accepts(id)) Add(id);
      break;
    case Reaction::Remove:
      Remove(id);
      break;
    case Reaction::CheckedRemove:
      if (!filter_.Matches(world_->Row(id))) Remove(id);
      break;
    case Reaction::AddOrRemove:
      if (!filter_.Matches(world_->Row(id))) break;
      if (PassesPredicates(id))
        Add(id);
      else
        Remove(id);
      break;
    case Reaction::Rekey:
      Rekey(id);
      break;
    case Reaction::Call:
      break;
  }
}

bool EntityContainer::PassesPredicates(int32_t id) const {
  return std::ranges::all_of(predicates_, [&](const IdPredicate& predicate) { return predicate(id); });
}

EntitySetMembers::EntitySetMembers(Plan plan) : EntityContainer(std::move(plan)) {
  Start();
  if (IsReactive()) return;
  for (int32_t id = 1; id <= world_->lastId && id < world_->rowCount; ++id)
    if (Accepts(id)) Add(id);
}

void EntitySetMembers::Add(int32_t id) {
  if (Contains(id)) return;
  if (static_cast<size_t>(id) >= place.size()) place.resize(static_cast<size_t>(world_->rowCount), -1);
  place[static_cast<size_t>(id)] = count;
  if (static_cast<size_t>(count) == entities.size())
    entities.push_back(world_->Handle(id));
  else
    entities[static_cast<size_t>(count)] = world_->Handle(id);
  ++count;
  TellAdded(id);
}

void EntitySetMembers::Remove(int32_t id) {
  if (!Contains(id)) return;
  const int32_t hole = std::exchange(place[static_cast<size_t>(id)], -1);
  if (hole != --count) {
    const Entity last = entities[static_cast<size_t>(count)];
    entities[static_cast<size_t>(hole)] = last;
    place[static_cast<size_t>(last.EntityId)] = hole;
  }
  TellRemoved(id);
}

void EntitySetMembers::Complete() {
  if (!IsReactive()) return;
  while (count > 0) place[static_cast<size_t>(entities[static_cast<size_t>(--count)].EntityId)] = -1;
}

void EntitySetMembers::Forget(std::span<const Entity> handled) {
  if (!IsReactive()) return;
  for (const Entity entity : handled) Remove(entity.EntityId);
}

void EntitySetMembers::Return(std::span<const Entity> unhandled) {
  if (!IsReactive()) return;
  for (const Entity entity : unhandled)
    if (world_->Lives(entity) && Accepts(entity.EntityId)) Add(entity.EntityId);
}

World EntitySet::GetWorld() const { return World(&members_->World()); }

namespace {
std::vector<std::vector<Entity>>& SpareBuffers() {
  static std::vector<std::vector<Entity>> buffers;
  return buffers;
}
}  // namespace

EntityBuffer::EntityBuffer(std::span<const Entity> entities) {
  if (!SpareBuffers().empty()) {
    entities_ = std::move(SpareBuffers().back());
    SpareBuffers().pop_back();
  }
  entities_.assign(entities.begin(), entities.end());
}
EntityBuffer::~EntityBuffer() {
  if (entities_.capacity() == 0) return;
  entities_.clear();
  SpareBuffers().push_back(std::move(entities_));
}

bool EntityPredicate::Accepts(int32_t id) const {
  return id < plan_.world->rowCount && plan_.filter.Matches(plan_.world->Row(id)) &&
         std::ranges::all_of(plan_.predicates, [&](const IdPredicate& predicate) { return predicate(id); });
}

namespace {
bool Insert(std::vector<PoolBase*>& set, PoolBase& pool) {
  if (std::ranges::find(set, &pool) != set.end()) return false;
  set.push_back(&pool);
  return true;
}
constexpr uint8_t Code(WorldEvent event) { return static_cast<uint8_t>(event); }
}  // namespace

EntityQueryBuilder::EntityQueryBuilder(WorldState& world, bool enabled)
    : world_(&world), enabled_(enabled), addCreated_(enabled) {
  always_ = {{nullptr, Code(WorldEvent::EntityDisposing), Reaction::Remove},
             {nullptr, Code(enabled ? WorldEvent::EntityDisabled : WorldEvent::EntityEnabled), Reaction::Remove}};
  plain_ = {{nullptr, Code(enabled ? WorldEvent::EntityEnabled : WorldEvent::EntityDisabled), Reaction::CheckedAdd}};
}

void EntityQueryBuilder::FollowAlways(PoolBase& pool, PoolEvent event, Reaction reaction) {
  always_.push_back({&pool, static_cast<uint8_t>(event), reaction});
}
void EntityQueryBuilder::FollowPlain(PoolBase& pool, PoolEvent event, Reaction reaction) {
  plain_.push_back({&pool, static_cast<uint8_t>(event), reaction});
}

EntityQueryBuilder& EntityQueryBuilder::With(PoolBase& pool) {
  addCreated_ = false;
  if (!Insert(with_, pool)) return *this;
  FollowPlain(pool, PoolEvent::Added, Reaction::CheckedAdd);
  FollowPlain(pool, PoolEvent::Enabled, Reaction::CheckedAdd);
  FollowAlways(pool, PoolEvent::Removed, Reaction::Remove);
  FollowAlways(pool, PoolEvent::Disabled, Reaction::Remove);
  return *this;
}

EntityQueryBuilder& EntityQueryBuilder::With(PoolBase& pool, IdPredicate test) {
  predicates_.push_back(std::move(test));
  if (Insert(tested_, pool)) FollowAlways(pool, PoolEvent::Changed, Reaction::AddOrRemove);
  return With(pool);
}

EntityQueryBuilder& EntityQueryBuilder::Without(PoolBase& pool) {
  if (!Insert(without_, pool)) return *this;
  FollowPlain(pool, PoolEvent::Removed, Reaction::CheckedAdd);
  FollowPlain(pool, PoolEvent::Disabled, Reaction::CheckedAdd);
  FollowAlways(pool, PoolEvent::Added, Reaction::Remove);
  FollowAlways(pool, PoolEvent::Enabled, Reaction::Remove);
  return *this;
}

EntityQueryBuilder& EntityQueryBuilder::WhenAdded(PoolBase& pool) {
  if (Insert(whenAdded_, pool)) {
    FollowAlways(pool, PoolEvent::Added, Reaction::CheckedAdd);
    FollowAlways(pool, PoolEvent::Enabled, Reaction::CheckedAdd);
  }
  return With(pool);
}

EntityQueryBuilder& EntityQueryBuilder::WhenChanged(PoolBase& pool) {
  if (Insert(whenChanged_, pool) && std::ranges::find(tested_, &pool) == tested_.end())
    FollowAlways(pool, PoolEvent::Changed, Reaction::CheckedAdd);
  return With(pool);
}

EntityQueryBuilder& EntityQueryBuilder::WhenRemoved(PoolBase& pool) {
  if (Insert(whenRemoved_, pool)) {
    FollowAlways(pool, PoolEvent::Removed, Reaction::CheckedAdd);
    FollowAlways(pool, PoolEvent::Disabled, Reaction::CheckedAdd);
  }
  return Without(pool);
}

EntityContainer::Plan EntityQueryBuilder::MakePlan() const {
  EntityContainer::Plan plan{world_, {}, predicates_, always_, false};
  plan.filter.Require({0, bits::Alive});
  plan.filter.Exclude({0, bits::Disposing});  // it has left, and must not come back
  if (enabled_)
    plan.filter.Require({0, bits::Enabled});
  else
    plan.filter.Exclude({0, bits::Enabled});
  for (const PoolBase* pool : with_) plan.filter.Require(pool->Place());
  for (const PoolBase* pool : without_) plan.filter.Exclude(pool->Place());
  for (const Group& group : groups_) {
    std::vector<BitPlace> members;
    for (const PoolBase* pool : group.members) members.push_back(pool->Place());
    plan.filter.AddGroup(std::move(members), group.missing);
  }
  plan.isReactive = !whenAdded_.empty() || !whenChanged_.empty() || !whenRemoved_.empty();
  if (!plan.isReactive) {
    plan.follows.insert(plan.follows.end(), plain_.begin(), plain_.end());
    if (addCreated_) plan.follows.push_back({nullptr, Code(WorldEvent::EntityCreated), Reaction::Add});
  }
  return plan;
}

EntitySet EntityQueryBuilder::AsSet() const { return EntitySet(std::make_unique<EntitySetMembers>(MakePlan())); }

EitherBuilder& EitherBuilder::Or(PoolBase& pool) {
  const bool missing = kind_ == Kind::Without || kind_ == Kind::WhenRemoved;
  if (kind_ == Kind::WhenAdded && Insert(builder_.whenAdded_, pool)) {
    builder_.FollowAlways(pool, PoolEvent::Added, Reaction::CheckedAdd);
    builder_.FollowAlways(pool, PoolEvent::Enabled, Reaction::CheckedAdd);
  }
  if (kind_ == Kind::WhenChanged && Insert(builder_.whenChanged_, pool) &&
      std::ranges::find(builder_.tested_, &pool) == builder_.tested_.end())
    builder_.FollowAlways(pool, PoolEvent::Changed, Reaction::CheckedAdd);
  if (kind_ == Kind::WhenRemoved && Insert(builder_.whenRemoved_, pool)) {
    builder_.FollowAlways(pool, PoolEvent::Removed, Reaction::CheckedAdd);
    builder_.FollowAlways(pool, PoolEvent::Disabled, Reaction::CheckedAdd);
  }
  if (!missing) builder_.addCreated_ = false;
  if (!Insert(members_, pool)) return *this;
  if (!Insert(missing ? builder_.withoutEither_ : builder_.withEither_, pool)) return *this;
  const PoolEvent comes[] = {PoolEvent::Added, PoolEvent::Enabled}, goes[] = {PoolEvent::Removed, PoolEvent::Disabled};
  for (const PoolEvent event : missing ? goes : comes) builder_.FollowPlain(pool, event, Reaction::CheckedAdd);
  for (const PoolEvent event : missing ? comes : goes) builder_.FollowAlways(pool, event, Reaction::CheckedRemove);
  return *this;
}

EntityQueryBuilder& EitherBuilder::Commit() {
  const bool missing = kind_ == Kind::Without || kind_ == Kind::WhenRemoved;
  const bool known = std::ranges::any_of(builder_.groups_, [&](const EntityQueryBuilder::Group& group) {
    return group.missing == missing && std::ranges::is_permutation(group.members, members_);
  });
  if (!known) builder_.groups_.push_back({members_, missing});
  return builder_;
}

}  // namespace ecs
