#include "ecs/query.h"

#include <algorithm>

namespace ecs {

// The events after which an entity has a component, or no longer has it. A disabled component counts as missing.
constexpr std::initializer_list<PoolEvent> GainEvents{PoolEvent::Added, PoolEvent::Enabled};
constexpr std::initializer_list<PoolEvent> LossEvents{PoolEvent::Removed, PoolEvent::Disabled};

/// Adds reactions to these events, unless the list contains them already.
static void AddReactions(std::vector<QueryPlan::EventReaction>& reactions, PoolBase& pool,
                         std::initializer_list<PoolEvent> events, Reaction reaction) {
  for (const PoolEvent event : events) {
    const QueryPlan::EventReaction added{&pool, event, reaction};
    if (std::ranges::find(reactions, added) == reactions.end()) reactions.push_back(added);
  }
}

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
  AddReactions(addingReactions_, pool, GainEvents, Reaction::CheckedAdd);
  AddReactions(plan_.reactions, pool, LossEvents, Reaction::Remove);
  return *this;
}

EntityQueryBuilder& EntityQueryBuilder::With(PoolBase& pool, IdPredicate test) {
  plan_.predicates.push_back(std::move(test));
  AddReactions(plan_.reactions, pool, {PoolEvent::Changed}, Reaction::AddOrRemove);
  return With(pool);
}

EntityQueryBuilder& EntityQueryBuilder::Without(PoolBase& pool) {
  plan_.filter.Exclude(pool.Bit());
  AddReactions(addingReactions_, pool, LossEvents, Reaction::CheckedAdd);
  AddReactions(plan_.reactions, pool, GainEvents, Reaction::Remove);
  return *this;
}

EntityQueryBuilder& EntityQueryBuilder::WhenAdded(PoolBase& pool) {
  CollectAfter(pool, GainEvents);
  return With(pool);
}
EntityQueryBuilder& EntityQueryBuilder::WhenChanged(PoolBase& pool) {
  CollectAfter(pool, {PoolEvent::Changed});
  return With(pool);
}
EntityQueryBuilder& EntityQueryBuilder::WhenRemoved(PoolBase& pool) {
  CollectAfter(pool, LossEvents);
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
  if (!plan.isReactive) plan.reactions.insert(plan.reactions.end(), addingReactions_.begin(), addingReactions_.end());
  return plan;
}

EntitySet EntityQueryBuilder::AsSet() const { return EntitySet(std::make_unique<EntitySetMembers>(MakePlan())); }

/// Adds a component to the group, and reactions to the events that can change whether an entity matches. For example,
/// `WithEither<HP>().Or<Armor>()`: an entity that gains armor may match from now on, and one that loses it no longer
/// does, unless it has HP. The same holds for `WhenAdded` and `WhenChanged`; in `Without` and `WhenRemoved`, it is the
/// other way round.
EitherBuilder& EitherBuilder::Or(PoolBase& pool) {
  members_.push_back(pool.Bit());
  const auto mayMatchAfter = MatchesMissing() ? LossEvents : GainEvents;
  const auto mayNotMatchAfter = MatchesMissing() ? GainEvents : LossEvents;
  if (kind_ == Kind::WhenAdded || kind_ == Kind::WhenRemoved) builder_.CollectAfter(pool, mayMatchAfter);
  if (kind_ == Kind::WhenChanged) builder_.CollectAfter(pool, {PoolEvent::Changed});
  // Only used if the query has no `When…` condition: with one, only the events of `CollectAfter` add entities.
  AddReactions(builder_.addingReactions_, pool, mayMatchAfter, Reaction::CheckedAdd);
  AddReactions(builder_.plan_.reactions, pool, mayNotMatchAfter, Reaction::CheckedRemove);
  return *this;
}

/// Adds the complete group to the query.
EntityQueryBuilder& EitherBuilder::Commit() {
  builder_.plan_.filter.AddGroup(members_, MatchesMissing());
  return builder_;
}

}  // namespace ecs
