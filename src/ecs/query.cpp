#include "ecs/query.h"

#include <algorithm>

#include "ecs/world.h"

namespace ecs {

namespace {
// The events after which an entity has a component, or no longer has it. A disabled component counts as missing.
constexpr std::initializer_list<PoolEvent> Gained{PoolEvent::Added, PoolEvent::Enabled};
constexpr std::initializer_list<PoolEvent> Lost{PoolEvent::Removed, PoolEvent::Disabled};

/// Adds reactions to these events, unless the list contains them already.
void AddReactions(std::vector<QueryPlan::EventReaction>& reactions, PoolBase& pool,
                  std::initializer_list<PoolEvent> events, Reaction reaction) {
  for (const PoolEvent event : events) {
    const QueryPlan::EventReaction added{&pool, event, reaction};
    if (std::ranges::find(reactions, added) == reactions.end()) reactions.push_back(added);
  }
}
}  // namespace

EntityQueryBuilder::EntityQueryBuilder(WorldState& world, bool enabled)
    : plan_{.world = world, .isForEnabled = enabled} {
  plan_.filter.Require({0, bits::Alive});
  plan_.filter.Exclude({0, bits::Disposing});  // already removed, and must not be added again
  if (enabled)
    plan_.filter.Require({0, bits::Enabled});
  else
    plan_.filter.Exclude({0, bits::Enabled});
}

EntityQueryBuilder& EntityQueryBuilder::With(PoolBase& pool) {
  plan_.filter.Require(pool.Bit());
  AddReactions(unlessReactive_, pool, Gained, Reaction::CheckedAdd);
  AddReactions(plan_.reactions, pool, Lost, Reaction::Remove);
  return *this;
}

EntityQueryBuilder& EntityQueryBuilder::With(PoolBase& pool, IdPredicate test) {
  plan_.predicates.push_back(std::move(test));
  AddReactions(plan_.reactions, pool, {PoolEvent::Changed}, Reaction::AddOrRemove);
  return With(pool);
}

EntityQueryBuilder& EntityQueryBuilder::Without(PoolBase& pool) {
  plan_.filter.Exclude(pool.Bit());
  AddReactions(unlessReactive_, pool, Lost, Reaction::CheckedAdd);
  AddReactions(plan_.reactions, pool, Gained, Reaction::Remove);
  return *this;
}

EntityQueryBuilder& EntityQueryBuilder::WhenAdded(PoolBase& pool) {
  CollectAfter(pool, Gained);
  return With(pool);
}
EntityQueryBuilder& EntityQueryBuilder::WhenChanged(PoolBase& pool) {
  CollectAfter(pool, {PoolEvent::Changed});
  return With(pool);
}
EntityQueryBuilder& EntityQueryBuilder::WhenRemoved(PoolBase& pool) {
  CollectAfter(pool, Lost);
  return Without(pool);
}

/// Makes the query reactive: it collects the entities that match after one of these events.
void EntityQueryBuilder::CollectAfter(PoolBase& pool, std::initializer_list<PoolEvent> events) {
  plan_.isReactive = true;
  AddReactions(plan_.reactions, pool, events, Reaction::CheckedAdd);
}

QueryPlan EntityQueryBuilder::MakePlan() const {
  QueryPlan plan = plan_;
  if (!plan.world->Exists()) plan.filter.Exclude({0, bits::Alive});  // together with its opposite: nothing may match
  if (!plan.isReactive) plan.reactions.insert(plan.reactions.end(), unlessReactive_.begin(), unlessReactive_.end());
  return plan;
}

EntitySet EntityQueryBuilder::AsSet() const { return EntitySet(std::make_unique<EntitySetMembers>(MakePlan())); }

/// Adds a component to the group, and the events that can change whether an entity matches the group.
EitherBuilder& EitherBuilder::Or(PoolBase& pool) {
  members_.push_back(pool.Bit());
  if (kind_ == Kind::WhenAdded) builder_.CollectAfter(pool, Gained);
  if (kind_ == Kind::WhenChanged) builder_.CollectAfter(pool, {PoolEvent::Changed});
  if (kind_ == Kind::WhenRemoved) builder_.CollectAfter(pool, Lost);
  AddReactions(builder_.unlessReactive_, pool, MatchesMissing() ? Lost : Gained, Reaction::CheckedAdd);
  AddReactions(builder_.plan_.reactions, pool, MatchesMissing() ? Gained : Lost, Reaction::CheckedRemove);
  return *this;
}

/// Adds the complete group to the query.
EntityQueryBuilder& EitherBuilder::Commit() {
  builder_.plan_.filter.AddGroup(members_, MatchesMissing());
  return builder_;
}

}  // namespace ecs
