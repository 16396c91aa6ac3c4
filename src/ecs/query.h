#pragma once

#include <functional>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "ecs/pool.h"

namespace ecs {

/// A test of an entity's row: which components it must and must not have.
class Filter {
 public:
  void Require(BitPlace place) { Want(place, place.bit); }
  void Exclude(BitPlace place) { Want(place, 0); }
  /// At least one of them must be there, or at least one must be missing.
  void AddGroup(std::vector<BitPlace> members, bool missing) { groups_.push_back({std::move(members), missing}); }

  bool Matches(const uint64_t* row) const {
    for (const Condition& condition : conditions_)
      if ((row[condition.word] & condition.mask) != condition.expected) return false;
    return groups_.empty() || MatchesGroups(row);
  }

 private:
  struct Condition {
    uint64_t mask, expected;
    uint16_t word;
  };
  struct Group {
    std::vector<BitPlace> members;
    bool missing;
  };
  void Want(BitPlace place, uint64_t expected);
  bool MatchesGroups(const uint64_t* row) const;

  std::vector<Condition> conditions_;
  std::vector<Group> groups_;
  bool impossible_ = false;
};

using IdPredicate = std::function<bool(int32_t entityId)>;

/// What sets and maps have in common: who may be in, and how they hear of it.
class EntityContainer {
 public:
  struct Follow {
    PoolBase* pool;  // none: an event of the world
    uint8_t event;
    Reaction reaction;
  };
  struct Plan {
    WorldState* world;
    Filter filter;
    std::vector<IdPredicate> predicates;
    std::vector<Follow> follows;
    bool isReactive;
  };

  explicit EntityContainer(Plan plan);
  virtual ~EntityContainer();
  EntityContainer(const EntityContainer&) = delete;
  EntityContainer& operator=(const EntityContainer&) = delete;

  virtual void Add(int32_t id) = 0;
  virtual void Remove(int32_t id) = 0;
  virtual void Rekey(int32_t) {}

  void React(Reaction reaction, int32_t id);
  bool Accepts(int32_t id) const {
    return filter_.Matches(world_->Row(id)) && (predicates_.empty() || PassesPredicates(id));
  }
  WorldState& World() const { return *world_; }
  bool IsReactive() const { return isReactive_; }

  HandlerList& Added() { return *(added_ ? added_ : added_ = new HandlerList); }
  HandlerList& Removed() { return *(removed_ ? removed_ : removed_ = new HandlerList); }

 protected:
  /// Begins to listen. Comes last in the construction of a container.
  void Start(HandlerList* rekeyFirst = nullptr);
  void TellAdded(int32_t id) {
    if (added_) added_->Tell(*world_, id);
  }
  void TellRemoved(int32_t id) {
    if (removed_) removed_->Tell(*world_, id);
  }

  WorldState* world_;
  Filter filter_;

 private:
  bool PassesPredicates(int32_t id) const;

  std::vector<IdPredicate> predicates_;
  std::vector<Follow> follows_;
  std::vector<Subscription> subscriptions_;
  HandlerList* added_ = nullptr;
  HandlerList* removed_ = nullptr;
  bool isReactive_;
};

class EntitySetMembers final : public EntityContainer {
 public:
  explicit EntitySetMembers(Plan plan);

  void Add(int32_t id) override;
  void Remove(int32_t id) override;
  void Complete();
  /// Of a reactive set: these were handled; those were not, and come back if they still match.
  void Forget(std::span<const Entity> handled);
  void Return(std::span<const Entity> unhandled);
  bool Contains(int32_t id) const {
    return static_cast<size_t>(id) < place.size() && place[static_cast<size_t>(id)] >= 0;
  }

  std::vector<Entity> entities;  // never shrinks: who walks it while it changes reads old names at worst
  std::vector<int32_t> place;
  int32_t count = 0;
};

/// The members of a set as they are while you look. Safe to walk while the set changes; to see everybody exactly once
/// then, walk a `Buffered` copy.
class EntityView {
 public:
  class Iterator {
   public:
    using value_type = Entity;
    using difference_type = ptrdiff_t;
    Iterator() = default;
    Iterator(const EntitySetMembers* members, int32_t index) : members_(members), index_(index) {}
    Entity operator*() const { return members_->entities[static_cast<size_t>(index_)]; }
    Iterator& operator++() {
      ++index_;
      return *this;
    }
    Iterator operator++(int) { return {members_, index_++}; }
    friend bool operator==(Iterator a, Iterator b) { return a.index_ == b.index_; }

   private:
    const EntitySetMembers* members_ = nullptr;
    int32_t index_ = 0;
  };

  explicit EntityView(const EntitySetMembers& members) : members_(&members), count_(members.count) {}
  Iterator begin() const { return {members_, 0}; }
  Iterator end() const { return {members_, count_}; }
  size_t size() const { return static_cast<size_t>(count_); }
  bool empty() const { return count_ == 0; }
  Entity operator[](size_t index) const { return members_->entities[index]; }

 private:
  const EntitySetMembers* members_;
  int32_t count_;
};

/// A copy of a set's members, in memory that is used again afterwards.
class EntityBuffer {
 public:
  explicit EntityBuffer(std::span<const Entity> entities);
  EntityBuffer(EntityBuffer&& other) noexcept = default;
  EntityBuffer& operator=(EntityBuffer&&) = delete;
  ~EntityBuffer();

  std::span<const Entity> AsSpan() const { return entities_; }
  auto begin() const { return entities_.begin(); }
  auto end() const { return entities_.end(); }
  size_t size() const { return entities_.size(); }

 private:
  std::vector<Entity> entities_;
};

/// The entities of a world that match a query, at every moment. A reactive one (WhenAdded, WhenChanged, WhenRemoved)
/// collects until `Complete` empties it.
class EntitySet {
 public:
  EntitySet() = default;
  explicit EntitySet(std::unique_ptr<EntitySetMembers> members) : members_(std::move(members)) {}

  int Count() const { return members_->count; }
  bool IsEmpty() const { return members_->count == 0; }
  EntityView GetEntities() const { return EntityView(*members_); }
  EntityView::Iterator begin() const { return GetEntities().begin(); }
  EntityView::Iterator end() const { return GetEntities().end(); }
  EntityBuffer Buffered() const {
    return EntityBuffer({members_->entities.data(), static_cast<size_t>(members_->count)});
  }

  /// Ask `Count` first.
  Entity GetFirstEntity() const { return members_->entities.at(0); }
  Entity GetSingleton() const { return members_->entities.at(0); }
  template <class Random>
  Entity GetRandomEntity(Random& random) const {
    return members_->entities.at(static_cast<size_t>(random.Index(0, members_->count)));
  }

  bool Contains(Entity entity) const {
    return entity.WorldId == members_->World().index && members_->Contains(entity.EntityId);
  }
  void Complete() { members_->Complete(); }
  World GetWorld() const;

  template <class F>
  [[nodiscard]] Subscription OnEntityAdded(F handler) {
    return Listen<EntityNotice>(
        members_->Added(), [handler](const EntityNotice& notice) { handler(notice.World.Handle(notice.EntityId)); });
  }
  template <class F>
  [[nodiscard]] Subscription OnEntityRemoved(F handler) {
    return Listen<EntityNotice>(
        members_->Removed(), [handler](const EntityNotice& notice) { handler(notice.World.Handle(notice.EntityId)); });
  }

  explicit operator bool() const { return members_ != nullptr; }
  EntitySetMembers& Members() const { return *members_; }

 private:
  std::unique_ptr<EntitySetMembers> members_;
};

/// Compares and hashes a key component by its fields; numbers, texts and the like as themselves.
struct KeyHash {
  template <class T>
  size_t operator()(const T& key) const;
};
struct KeyEqual {
  template <class T>
  bool operator()(const T& a, const T& b) const;
};

template <class Key>
class EntityMapMembers final : public EntityContainer {
 public:
  explicit EntityMapMembers(Plan plan) : EntityContainer(std::move(plan)), pool_(Pool<Key>::In(*world_)) {
    pool_.Use();
    pool_.KeepPrevious();
    Start(&pool_.Handlers(PoolEvent::Changed));
    if (IsReactive()) return;
    for (int32_t id = 1; id <= world_->lastId && id < world_->rowCount; ++id)
      if (Accepts(id)) Add(id);
  }

  void Add(int32_t id) override {
    if (keys.contains(id)) return;
    const Key& key = pool_.At(id);
    if (!entities.try_emplace(key, world_->Handle(id)).second) ThrowTaken();
    keys.emplace(id, key);
    TellAdded(id);
  }
  void Remove(int32_t id) override {
    const auto filed = keys.find(id);
    if (filed == keys.end()) return;
    entities.erase(filed->second);
    keys.erase(filed);
    TellRemoved(id);
  }
  void Rekey(int32_t id) override {
    const auto filed = keys.find(id);
    if (filed == keys.end()) return;
    const Key& key = pool_.At(id);
    if (KeyEqual()(key, filed->second)) return;
    if (!entities.try_emplace(key, world_->Handle(id)).second) ThrowTaken();
    entities.erase(filed->second);
    filed->second = key;
  }
  void Complete() {
    if (!IsReactive()) return;
    entities.clear();
    keys.clear();
  }

  std::unordered_map<Key, Entity, KeyHash, KeyEqual> entities;
  std::unordered_map<int32_t, Key> keys;  // what each member is filed under

 private:
  [[noreturn]] static void ThrowTaken() { throw DuplicateKey("An item with the same key has already been added."); }
  Pool<Key>& pool_;
};

/// Finds the one entity of a query that holds a certain value of a component.
template <class Key>
class EntityMap {
 public:
  EntityMap() = default;
  explicit EntityMap(std::unique_ptr<EntityMapMembers<Key>> members) : members_(std::move(members)) {}

  int Count() const { return static_cast<int>(members_->entities.size()); }
  bool ContainsKey(const Key& key) const { return members_->entities.contains(key); }
  /// The all-zero entity, which is dead, when there is none.
  Entity Find(const Key& key) const {
    const auto found = members_->entities.find(key);
    return found == members_->entities.end() ? Entity{} : found->second;
  }
  bool TryGetEntity(const Key& key, Entity& entity) const {
    entity = Find(key);
    return entity.WorldId != 0;
  }
  Entity operator[](const Key& key) const {
    const auto found = members_->entities.find(key);
    if (found == members_->entities.end()) throw KeyNotFound("The given key was not present in the map.");
    return found->second;
  }
  /// Keys with their entities, in no order.
  auto begin() const { return members_->entities.cbegin(); }
  auto end() const { return members_->entities.cend(); }
  bool Contains(Entity entity) const { return members_->keys.contains(entity.EntityId); }
  void Complete() { members_->Complete(); }

  template <class F>
  [[nodiscard]] Subscription OnEntityAdded(F handler) {
    return Listen<EntityNotice>(
        members_->Added(), [handler](const EntityNotice& notice) { handler(notice.World.Handle(notice.EntityId)); });
  }
  template <class F>
  [[nodiscard]] Subscription OnEntityRemoved(F handler) {
    return Listen<EntityNotice>(
        members_->Removed(), [handler](const EntityNotice& notice) { handler(notice.World.Handle(notice.EntityId)); });
  }
  explicit operator bool() const { return members_ != nullptr; }

 private:
  std::unique_ptr<EntityMapMembers<Key>> members_;
};

class EitherBuilder;

/// A query as a plain test of an entity, or as a list of whoever passes it while you walk.
class EntityPredicate {
 public:
  explicit EntityPredicate(EntityContainer::Plan plan) : plan_(std::move(plan)) {}
  bool operator()(Entity entity) const { return plan_.world->Lives(entity) && Accepts(entity.EntityId); }

  class Iterator {
   public:
    Iterator(const EntityPredicate* query, int32_t id) : query_(query), id_(id) { Settle(); }
    Entity operator*() const { return query_->plan_.world->Handle(id_); }
    Iterator& operator++() {
      ++id_;
      Settle();
      return *this;
    }
    bool operator==(std::default_sentinel_t) const { return id_ > query_->plan_.world->lastId; }

   private:
    void Settle() {
      while (id_ <= query_->plan_.world->lastId && !query_->Accepts(id_)) ++id_;
    }
    const EntityPredicate* query_;
    int32_t id_;
  };
  Iterator begin() const { return {this, 1}; }
  std::default_sentinel_t end() const { return {}; }

 private:
  bool Accepts(int32_t id) const;
  EntityContainer::Plan plan_;
};

/// Says which entities of a world somebody wants, step by step, and ends in a set, a map or a test.
class EntityQueryBuilder {
 public:
  EntityQueryBuilder(WorldState& world, bool enabled);

  template <class T>
  EntityQueryBuilder& With() {
    return With(PoolFor<T>());
  }
  /// Only entities whose value passes the test.
  template <class T, class F>
  EntityQueryBuilder& With(F test) {
    Pool<Stored<T>>& pool = PoolFor<T>();
    return With(pool, [&pool, test](int32_t id) { return pool.Has(id) && test(pool.At(id)); });
  }
  template <class T>
  EntityQueryBuilder& Without() {
    return Without(PoolFor<T>());
  }
  template <class T>
  EntityQueryBuilder& WhenAdded() {
    return WhenAdded(PoolFor<T>());
  }
  template <class T>
  EntityQueryBuilder& WhenChanged() {
    return WhenChanged(PoolFor<T>());
  }
  template <class T>
  EntityQueryBuilder& WhenRemoved() {
    return WhenRemoved(PoolFor<T>());
  }

  /// Opens a group: any one of its members is enough. `Or` adds further members.
  template <class T>
  EitherBuilder WithEither();
  template <class T>
  EitherBuilder WithoutEither();
  template <class T>
  EitherBuilder WhenAddedEither();
  template <class T>
  EitherBuilder WhenChangedEither();
  template <class T>
  EitherBuilder WhenRemovedEither();

  EntitySet AsSet() const;
  template <class Key>
  EntityMap<Key> AsMap() {
    With<Key>();
    return EntityMap<Key>(std::make_unique<EntityMapMembers<Key>>(MakePlan()));
  }
  EntityPredicate AsPredicate() const { return EntityPredicate(MakePlan()); }
  EntityPredicate AsEnumerable() const { return AsPredicate(); }
  EntityQueryBuilder Copy() const { return *this; }

 private:
  friend EitherBuilder;
  using Flags = std::vector<PoolBase*>;
  struct Group {
    Flags members;
    bool missing;
  };

  template <class T>
  Pool<Stored<T>>& PoolFor() {
    return Pool<Stored<T>>::In(*world_);
  }
  EntityQueryBuilder& With(PoolBase& pool);
  EntityQueryBuilder& With(PoolBase& pool, IdPredicate test);
  EntityQueryBuilder& Without(PoolBase& pool);
  EntityQueryBuilder& WhenAdded(PoolBase& pool);
  EntityQueryBuilder& WhenChanged(PoolBase& pool);
  EntityQueryBuilder& WhenRemoved(PoolBase& pool);
  void FollowAlways(PoolBase& pool, PoolEvent event, Reaction reaction);
  void FollowPlain(PoolBase& pool, PoolEvent event, Reaction reaction);
  EntityContainer::Plan MakePlan() const;

  WorldState* world_;
  bool enabled_, addCreated_;
  Flags with_, without_, withEither_, withoutEither_, whenAdded_, whenChanged_, whenRemoved_, tested_;
  std::vector<Group> groups_;
  std::vector<IdPredicate> predicates_;
  std::vector<EntityContainer::Follow> always_, plain_;
};

/// A group of components of which an entity needs only some.
class EitherBuilder {
 public:
  enum class Kind : uint8_t { With, Without, WhenAdded, WhenChanged, WhenRemoved };
  EitherBuilder(EntityQueryBuilder& builder, Kind kind) : builder_(builder), kind_(kind) {}

  template <class T>
  EitherBuilder& Or() {
    return Or(builder_.PoolFor<T>());
  }
  template <class T>
  EntityQueryBuilder& With() {
    return Commit().With<T>();
  }
  template <class T>
  EntityQueryBuilder& Without() {
    return Commit().Without<T>();
  }
  template <class T>
  EntityQueryBuilder& WhenAdded() {
    return Commit().WhenAdded<T>();
  }
  template <class T>
  EntityQueryBuilder& WhenChanged() {
    return Commit().WhenChanged<T>();
  }
  template <class T>
  EntityQueryBuilder& WhenRemoved() {
    return Commit().WhenRemoved<T>();
  }
  template <class T>
  EitherBuilder WithEither() {
    return Commit().WithEither<T>();
  }
  EntitySet AsSet() { return Commit().AsSet(); }
  template <class Key>
  EntityMap<Key> AsMap() {
    return Commit().AsMap<Key>();
  }
  EntityPredicate AsPredicate() { return Commit().AsPredicate(); }
  EntityPredicate AsEnumerable() { return Commit().AsEnumerable(); }
  EntityQueryBuilder Copy() { return Commit().Copy(); }
  operator EntityQueryBuilder&() { return Commit(); }

 private:
  EitherBuilder& Or(PoolBase& pool);
  EntityQueryBuilder& Commit();

  EntityQueryBuilder& builder_;
  Kind kind_;
  EntityQueryBuilder::Flags members_;
};

template <class T>
EitherBuilder EntityQueryBuilder::WithEither() {
  return EitherBuilder(*this, EitherBuilder::Kind::With).Or<T>();
}
template <class T>
EitherBuilder EntityQueryBuilder::WithoutEither() {
  return EitherBuilder(*this, EitherBuilder::Kind::Without).Or<T>();
}
template <class T>
EitherBuilder EntityQueryBuilder::WhenAddedEither() {
  return EitherBuilder(*this, EitherBuilder::Kind::WhenAdded).Or<T>();
}
template <class T>
EitherBuilder EntityQueryBuilder::WhenChangedEither() {
  return EitherBuilder(*this, EitherBuilder::Kind::WhenChanged).Or<T>();
}
template <class T>
EitherBuilder EntityQueryBuilder::WhenRemovedEither() {
  return EitherBuilder(*this, EitherBuilder::Kind::WhenRemoved).Or<T>();
}

}  // namespace ecs
