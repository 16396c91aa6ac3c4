#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "ecs/entity.h"
#include "ecs/handlers.h"

namespace ecs {

class EntityContainer;
class PoolBase;

/// So many worlds may live at the same time; index 0 means no world.
constexpr int MaxWorlds = 64;
/// Room for a bit of each of some thousand component types.
constexpr int MaxRowWords = 16;

/// What the first bits of an entity's row say. Above them come components, and at the top the slot's version.
namespace bits {
constexpr uint64_t Alive = 1, Enabled = 2, Disposing = 4, HoldsDisabled = 8;
constexpr int FirstFlag = 4, VersionShift = 48;
constexpr uint64_t VersionMask = 0xFFFFull << VersionShift;
}  // namespace bits

/// Where the bit of a component type stands in the rows.
struct BitPlace {
  uint16_t word;
  uint64_t bit;
  static constexpr BitPlace Of(int flag) {
    constexpr int inFirst = bits::VersionShift - bits::FirstFlag;
    if (flag < inFirst) return {0, 1ull << (flag + bits::FirstFlag)};
    return {static_cast<uint16_t>(1 + (flag - inFirst) / 64), 1ull << ((flag - inFirst) % 64)};
  }
};

enum class WorldEvent : uint8_t { EntityCreated, EntityEnabled, EntityDisabled, EntityDisposing, WorldDisposed, Count };

/// Whether one of these rows still belongs to the entity.
inline bool Lives(const Entity& entity, int16_t worldVersion, const uint64_t* rows, int32_t count, uint8_t shift) {
  if (entity.WorldVersion != worldVersion || static_cast<uint32_t>(entity.EntityId) >= static_cast<uint32_t>(count))
    return false;
  return (rows[static_cast<size_t>(entity.EntityId) << shift] & (bits::VersionMask | bits::Alive)) ==
         (static_cast<uint64_t>(static_cast<uint16_t>(entity.Version)) << bits::VersionShift | bits::Alive);
}

/// Everything a world is. Lives as long as there are handles of it, and its memory, dead, until the last set is gone.
struct WorldState {
  explicit WorldState(int32_t capacity);
  /// What stands for no world: a dead one that never goes.
  static WorldState& None();
  ~WorldState();

  uint64_t* Row(int32_t id) { return rows.data() + (static_cast<size_t>(id) << shift); }
  bool Lives(const Entity& entity) const { return ecs::Lives(entity, version, rows.data(), rowCount, shift); }
  Entity Handle(int32_t id) { return {static_cast<int16_t>(*Row(id) >> bits::VersionShift), index, id, version}; }

  Entity Create();
  void Dispose(int32_t id);
  void Dispose();

  /// Makes room for the entity, or for a further word in every row.
  void GrowRows(int32_t id);
  void Widen(int word);
  /// Gives back the rows behind the last living entity.
  void TrimRows();

  PoolBase* PoolOf(int flag) const {
    return static_cast<size_t>(flag) < poolByFlag.size() ? poolByFlag[static_cast<size_t>(flag)] : nullptr;
  }
  void Adopt(std::unique_ptr<PoolBase> pool);

  HandlerList& Handlers(WorldEvent event);
  void Tell(WorldEvent event, int32_t id) {
    if (HandlerList* list = handlers[static_cast<size_t>(event)]) list->Tell(*this, id);
  }

  std::vector<uint64_t> rows;  // a row of 1 << shift words for each entity; row 0 is the world's own
  int32_t rowCount = 0;
  uint64_t firstVersion = 0;  // of new rows, as they hold it: no name of an entity that had such a row fits them
  uint8_t shift = 0;
  bool disposed = false, hasFamilies = false;
  int16_t index = 0, version = 0;
  int handles = 0, references = 0;  // handles keep it alive, references its memory
  int32_t maxCapacity, lastId = 0;
  uint64_t losses = 0;   // how often anything was removed or disabled: walks look again when it moves
  int32_t inactive = 0;  // how many entities are disabled
  std::vector<int32_t> freeIds;
  std::array<HandlerList*, static_cast<size_t>(WorldEvent::Count)> handlers{};
  std::vector<std::unique_ptr<PoolBase>> pools;
  std::vector<PoolBase*> poolByFlag;
  std::vector<PoolBase*> used;  // pools in the order in which the world first used their types
  std::vector<EntityContainer*> containers;
  std::vector<HandlerList**> messageLists;  // where the lists of this world's messages are entered

  /// For a handle.
  void Hold() {
    ++handles;
    Retain();
  }
  void LetGo();
  /// For reading only.
  void Retain() { ++references; }
  void Release() {
    if (--references == 0) delete this;
  }

 private:
  friend Deliveries;
  WorldState();
  void UpdatePools();
  /// Drops the components of an entity that a word of its row names. The word's lowest bit belongs to `firstFlag`.
  void ForgetAll(int32_t id, uint64_t held, int firstFlag);
  /// Frees what the world held, once no walk or telling can be looking at it.
  void Clear();
};

/// Keeps the memory of a world, but not the world alive: what reads in it may outlive it.
class WorldMemory {
 public:
  WorldMemory(WorldState& world) : world_(&world) { world_->Retain(); }
  WorldMemory(const WorldMemory& other) : WorldMemory(*other.world_) {}
  WorldMemory& operator=(WorldMemory other) {
    std::swap(world_, other.world_);
    return *this;
  }
  ~WorldMemory() { world_->Release(); }
  WorldState* operator->() const { return world_; }
  WorldState& operator*() const { return *world_; }

 private:
  WorldState* world_;
};

inline bool EntityNotice::IsTimely() const { return Entity.EntityId == 0 || World.Lives(Entity); }

/// The worlds that live now, by index.
inline std::array<WorldState*, MaxWorlds> worlds{};

}  // namespace ecs
