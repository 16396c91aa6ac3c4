#pragma once

#include <algorithm>
#include <bit>
#include <limits>
#include <new>
#include <optional>
#include <span>
#include <string_view>
#include <typeinfo>

#include "core/names.h"
#include "ecs/errors.h"
#include "ecs/state.h"

namespace ecs {

/// A C++ type that can be a component's field. One for each type, at an address of its own; serialization hangs what it
/// knows on it.
struct FieldType {
  std::string_view Name;
  bool IsEnum = false;
  size_t Size = 0;
  void (*AppendText)(std::string& text, const void* field) = nullptr;
  void* Codec = nullptr;
};

void AppendNumber(std::string& text, double value);
void AppendNumber(std::string& text, int64_t value);

/// Appends a value as logs show it: numbers and texts as they are, enumerations by `EnumName(value)` when there is one.
template <class F>
void AppendText(std::string& text, const F& value) {
  if constexpr (std::is_same_v<F, bool>)
    text += value ? "True" : "False";
  else if constexpr (std::is_floating_point_v<F>)
    AppendNumber(text, static_cast<double>(value));
  else if constexpr (std::is_arithmetic_v<F>)
    AppendNumber(text, static_cast<int64_t>(value));
  else if constexpr (requires { text += EnumName(value); })
    text += EnumName(value);
  else if constexpr (std::is_enum_v<F>)
    AppendNumber(text, static_cast<int64_t>(value));
  else if constexpr (requires { value.ToString(); })
    text += value.ToString();
  else if constexpr (std::is_convertible_v<const F&, std::string_view>)
    text += std::string_view(value);
}

template <class F>
FieldType& FieldTypeOf() {
  static FieldType type{core::TypeName<F>(), std::is_enum_v<F>, sizeof(F),
                        [](std::string& text, const void* field) { AppendText(text, *static_cast<const F*>(field)); }};
  return type;
}

struct Field {
  std::string_view Name;
  size_t Offset;
  FieldType* Type;
};

/// What the program knows of a component type while it runs: for whoever reads, copies, saves or prints any component.
struct ComponentInfo {
  std::string_view Name;  // "HPComponent"
  bool IsFlag = false;
  bool IsSaved = false;
  int Flag = -1;
  std::span<const Field> Fields;

  bool (*Has)(Entity entity) = nullptr;
  void* (*Get)(Entity entity) = nullptr;
  void (*Set)(Entity entity, const void* value) = nullptr;
  void (*Remove)(Entity entity) = nullptr;
  void (*NotifyChanged)(Entity entity) = nullptr;
  /// Makes a value as it is before anybody has written to it, hands it to `use` and forgets it.
  void (*WithNew)(void* context, void (*use)(void* context, void* value)) = nullptr;

  /// For serialization to fill, if it wants more than the fields.
  void* Codec = nullptr;

  /// "HPComponent" is "HP" in names of accessors and in texts.
  std::string_view ShortName() const {
    return Name.ends_with("Component") ? Name.substr(0, Name.size() - std::string_view("Component").size()) : Name;
  }
};

/// "Level: 3", or "PlayerXp: , Level: 3, Xp: 7" when there are several fields.
std::string TextOf(const ComponentInfo& info, const void* value);

/// Sees every component of an entity, whatever its type: the value is one of `info`'s type.
class ComponentReader {
 public:
  virtual ~ComponentReader() = default;
  virtual void OnRead(const ComponentInfo& info, void* value, Entity owner) = 0;
};

/// Every component type that was used or registered so far.
std::span<ComponentInfo* const> AllComponentInfos();
int NextFlag(ComponentInfo& info);

enum class PoolEvent : uint8_t {
  Added,
  Changed,
  Removed,
  Enabled,
  Disabled,
  WorldAdded,
  WorldChanged,
  WorldRemoved,
  Count
};

/// All components of one type in one world, as far as their type does not matter.
class PoolBase {
 public:
  PoolBase(WorldState& world, ComponentInfo& info);
  virtual ~PoolBase();
  PoolBase(const PoolBase&) = delete;
  PoolBase& operator=(const PoolBase&) = delete;

  const uint64_t* Row(int32_t id) const { return rows_ + (static_cast<size_t>(id) << shift_); }
  bool Lives(const Entity& entity) const {
    if (entity.WorldVersion != worldVersion_ ||
        static_cast<uint32_t>(entity.EntityId) >= static_cast<uint32_t>(rowCount_))
      return false;
    return (*Row(entity.EntityId) & (bits::VersionMask | bits::Alive)) ==
           (static_cast<uint64_t>(static_cast<uint16_t>(entity.Version)) << bits::VersionShift | bits::Alive);
  }
  bool IsEnabled(int32_t id) const { return Row(id)[word_] & bit_; }
  bool Has(int32_t id) const {
    return IsEnabled(id) || ((*Row(id) & bits::HoldsDisabled) && std::ranges::find(disabled_, id) != disabled_.end());
  }
  void Enable(int32_t id);
  void Disable(int32_t id);
  void Remove(int32_t id);
  void NotifyChanged(int32_t id);
  void SetSameAs(int32_t id, int32_t reference);

  /// The entity is gone: what it held goes without a word. `held` is the word of its row that has our bit.
  void Forget(int32_t id, uint64_t held);

  HandlerList& Handlers(PoolEvent event) {
    HandlerList*& list = handlers_[static_cast<size_t>(event)];
    return list ? *list : *(list = new HandlerList);
  }

  int CountHandlers() const;

  const ComponentInfo& Info() const { return info_; }
  WorldState& World() const { return world_; }
  BitPlace Bit() const { return {word_, bit_}; }

  /// How many values there are. However many hold a flag, it has one.
  int Count() const { return isFlag_ ? (holders_ > 0) : static_cast<int>(order_.size()); }
  /// Who holds the values from `start` on: in the order in which they came, except that the last fills the place of
  /// one that goes.
  void CopyOrder(int32_t start, int32_t count, int32_t* ids) const;
  /// Nobody holds it disabled, and the world has none of its own.
  bool IsPlain() const { return disabled_.empty() && !isShared_ && !IsEnabled(0); }
  /// Whether all values of the first pool have their partners here, at the same places. Asked in every frame, so the
  /// answer holds until a value of either comes or goes.
  bool LiesLike(const PoolBase& first) const {
    const uint64_t moves = moves_ + first.moves_;
    if (compared_.with != &first || compared_.moves != moves) [[unlikely]]
      compared_ = {&first, moves, LiesLike(first.order_.data(), 0, static_cast<int32_t>(first.order_.size()))};
    return compared_.same;
  }
  /// Whether these entities hold their values from `start` on, in this order, and nothing is special about them.
  bool LiesLike(const int32_t* ids, int32_t start, int32_t count) const {
    return IsPlain() && static_cast<int32_t>(order_.size()) >= start + count &&
           std::equal(ids, ids + count, order_.data() + start);
  }

  /// The values come to lie in the order of their owners' ids.
  void Sort();
  void TrimExcess();

  bool IsUsed() const { return isUsed_; }
  void Use();
  int32_t MaxCapacity() const { return maxCapacity_; }
  bool SetMaxCapacity(int32_t capacity);

  /// Who keeps the value that the entity sees: itself unless it shares another's.
  int32_t Owner(int32_t id) const { return isShared_ ? order_[static_cast<size_t>(Place(id))] : id; }

  virtual void* Value(int32_t id) = 0;
  virtual void LeaveTable(int16_t index) = 0;

 protected:
  friend WorldState;

  void Tell(PoolEvent event, int32_t id) {
    if (HandlerList* list = handlers_[static_cast<size_t>(event)]) list->Tell(world_, id);
  }
  /// Where among the values the entity's value lies.
  int32_t Place(int32_t id) const { return place_[static_cast<size_t>(id)]; }
  void CheckRoom() const {
    if (static_cast<int32_t>(order_.size()) >= maxCapacity_) [[unlikely]]
      ThrowFull(info_.Name);
  }
  /// The value that was just put behind the last one is the entity's.
  void Enter(int32_t id) {
    if (static_cast<size_t>(id) >= place_.size() || order_.size() == order_.capacity()) [[unlikely]]
      Grow(id);
    place_[static_cast<size_t>(id)] = static_cast<int32_t>(order_.size());
    order_.push_back(id);
    ++moves_;
  }
  void Grow(int32_t id);
  /// Takes the entity's value away; others that share it keep it.
  void ReleaseValue(int32_t id);
  /// Whether the entity shares its value with others. Then it gives it up, if there is room for one of its own.
  bool Unshare(int32_t id);
  /// Tells of a value that was stored, and brings the previous one up to date after that.
  void Announce(int32_t id, bool isNew);
  void AnnounceChange(int32_t id);
  void SyncPrevious(int32_t id);

  /// The value at `last` moves to `place`, and its old place is free.
  virtual void FillPlace(int32_t place, int32_t last) = 0;
  virtual void SwapValues(int32_t place, int32_t other) = 0;
  /// Frees the room behind so many values.
  virtual void TrimRoom(int32_t count) = 0;
  virtual void StorePrevious(int32_t id) = 0;
  virtual bool HasPrevious(int32_t id) const = 0;
  virtual void ForgetPrevious(int32_t id) = 0;

  struct Sharing {
    int32_t id, owner;
  };

  uint64_t* rows_ = nullptr;
  uint64_t bit_ = 0;
  int32_t rowCount_ = 0;
  int16_t worldVersion_ = 0;
  uint16_t word_ = 0;
  uint8_t shift_ = 0;
  bool keepsPrevious_ = false, isShared_ = false, isUsed_ = false;
  const bool isFlag_;
  std::vector<int32_t> place_, order_;  // by entity: where its value lies; by place: whose value
  uint64_t moves_ = 0;                  // how often the order changed
  mutable struct {
    const PoolBase* with = nullptr;
    uint64_t moves = 0;
    bool same = false;
  } compared_;
  std::array<HandlerList*, static_cast<size_t>(PoolEvent::Count)> handlers_{};
  WorldState& world_;
  ComponentInfo& info_;
  int32_t holders_ = 0;  // of a flag
  int32_t maxCapacity_;
  std::vector<int32_t> disabled_;
  std::vector<Sharing> shared_;
};

/// Room for values in pages, so that none moves when there are more.
template <class T>
class Cells {
 public:
  static constexpr int Shift = sizeof(T) <= 4 ? 7 : 6;
  static constexpr int32_t PageSize = 1 << Shift;

  Cells() = default;
  Cells(const Cells&) = delete;
  Cells& operator=(const Cells&) = delete;
  ~Cells() {
    for (void* page : pages_)
      if (page) ::operator delete(page, std::align_val_t(alignof(T)));
  }
  T* At(int32_t place) const {
    return static_cast<T*>(pages_[static_cast<size_t>(place >> Shift)]) + (place & (PageSize - 1));
  }
  T* Room(int32_t place) {
    const size_t page = static_cast<size_t>(place >> Shift);
    if (page >= pages_.size() || !pages_[page]) [[unlikely]] {
      if (page >= pages_.size()) pages_.resize(page + 1);
      pages_[page] = ::operator new(sizeof(T) * PageSize, std::align_val_t(alignof(T)));
    }
    return At(place);
  }
  void Trim(int32_t count) {
    for (const size_t needed = static_cast<size_t>((count + PageSize - 1) >> Shift); pages_.size() > needed;
         pages_.pop_back())
      ::operator delete(pages_.back(), std::align_val_t(alignof(T)));
  }

 private:
  std::vector<void*> pages_;  // untyped: a vector for each of 400 types costs minutes of building
};

template <class T>
ComponentInfo& InfoOf();

/// All components of one type in one world.
template <class T>
class Pool final : public PoolBase {
 public:
  static constexpr bool IsFlag = std::is_empty_v<T>;

  /// The pools of the worlds that live now, by the index of their world.
  static inline std::array<Pool*, MaxWorlds> of{};

  static Pool& In(WorldState& world) {
    Pool*& pool = of[static_cast<size_t>(world.index)];
    if (pool) [[likely]]
      return *pool;
    ComponentInfo& info = InfoOf<T>();
    PoolBase* known = world.PoolOf(info.Flag);  // a dead world's pools are in no table
    if (!known) {
      world.Adopt(std::unique_ptr<PoolBase>(new Pool(world, info)));
      known = world.PoolOf(info.Flag);
      if (world.index) pool = static_cast<Pool*>(known);
    }
    return static_cast<Pool&>(*known);
  }

  using PoolBase::PoolBase;
  ~Pool() override {
    if constexpr (!IsFlag && !std::is_trivially_destructible_v<T>) {
      for (size_t place = 0; place < order_.size(); ++place) std::destroy_at(values_.At(static_cast<int32_t>(place)));
      if (previous_)
        for (size_t id = 0; id < previous_->held.size(); ++id)
          if (previous_->held[id]) std::destroy_at(previous_->values.At(static_cast<int32_t>(id)));
    }
  }

  /// 64 values from a place on, which must be a multiple of 64.
  T* Block(int32_t place) const {
    if constexpr (IsFlag)
      return &flag_;
    else
      return values_.At(place);
  }

  T& At(int32_t id) const {
    if constexpr (IsFlag)
      return flag_;
    else
      return *values_.At(Place(id));
  }

  void Set(int32_t id, const T& value) {
    if (!IsEnabled(id) || keepsPrevious_ || isShared_) return Store(id, value);
    if constexpr (!IsFlag) *values_.At(Place(id)) = value;
    if (handlers_[static_cast<size_t>(id ? PoolEvent::Changed : PoolEvent::WorldChanged)]) AnnounceChange(id);
  }

  /// The value as it was last announced, for as long as handlers hear of what came after it.
  const T* FindPrevious(int32_t id) const {
    if constexpr (IsFlag)
      return &flag_;
    else
      return HasPrevious(id) ? previous_->values.At(id) : nullptr;
  }
  const T& Previous(int32_t id) const {
    const T* previous = FindPrevious(id);
    return previous ? *previous : At(id);
  }
  void KeepPrevious() {
    if constexpr (!IsFlag) {
      if (previous_) return;
      previous_ = std::make_unique<PreviousValues>();
      keepsPrevious_ = true;
      for (int32_t id = 0; id < rowCount_; ++id)
        if (Has(id)) StorePrevious(id);
    }
  }

  /// The value that came first, or took its place.
  T& First() const {
    if constexpr (IsFlag) return flag_;
    if (order_.empty()) ThrowMissing(info_.Name);
    return *values_.At(0);
  }

  void* Value(int32_t id) override { return &At(id); }
  void LeaveTable(int16_t index) override { of[static_cast<size_t>(index)] = nullptr; }

 private:
  struct PreviousValues {
    Cells<T> values;
    std::vector<bool> held;
  };

  [[gnu::noinline]] void Store(int32_t id, const T& value) {
    if (!isUsed_) Use();
    const uint64_t* row = Row(id);
    if ((row[word_] & bit_) || keepsPrevious_ || (*row & bits::HoldsDisabled)) return StoreWithCare(id, value);
    Add(id, value);
    Tell(id ? PoolEvent::Added : PoolEvent::WorldAdded, id);
  }

  void Add(int32_t id, const T& value) {
    if constexpr (IsFlag) {
      ++holders_;
    } else {
      CheckRoom();
      std::construct_at(values_.Room(static_cast<int32_t>(order_.size())), value);
      Enter(id);
    }
    world_.Row(id)[word_] |= bit_;
  }

  void StoreWithCare(int32_t id, const T& given) {
    const Delivery delivery;  // this pool outlives its handlers
    const bool isNew = !Has(id);
    if (isNew) {
      Add(id, given);
    } else if constexpr (!IsFlag) {
      if (keepsPrevious_ && !HasPrevious(id)) StorePrevious(id);
      if (isShared_) {
        const T value = given;  // it may be the one that is given up
        if (Unshare(id)) {
          std::construct_at(values_.Room(static_cast<int32_t>(order_.size())), value);
          Enter(id);
        } else {
          At(id) = value;
        }
      } else {
        At(id) = given;
      }
    }
    Announce(id, isNew);
  }

  void FillPlace(int32_t place, int32_t last) override {
    if constexpr (!IsFlag) {
      if (place != last) *values_.At(place) = std::move(*values_.At(last));
      std::destroy_at(values_.At(last));
    }
  }
  void SwapValues(int32_t place, int32_t other) override {
    if constexpr (!IsFlag) std::swap(*values_.At(place), *values_.At(other));
  }
  void TrimRoom(int32_t count) override { values_.Trim(count); }
  void StorePrevious(int32_t id) override {
    if constexpr (!IsFlag) {
      if (static_cast<size_t>(id) >= previous_->held.size()) previous_->held.resize(static_cast<size_t>(rowCount_));
      if (previous_->held[static_cast<size_t>(id)])
        *previous_->values.At(id) = At(id);
      else
        std::construct_at(previous_->values.Room(id), At(id));
      previous_->held[static_cast<size_t>(id)] = true;
    }
  }
  bool HasPrevious(int32_t id) const override {
    return previous_ && static_cast<size_t>(id) < previous_->held.size() && previous_->held[static_cast<size_t>(id)];
  }
  void ForgetPrevious(int32_t id) override {
    if (!HasPrevious(id)) return;
    std::destroy_at(previous_->values.At(id));
    previous_->held[static_cast<size_t>(id)] = false;
  }

  static inline std::conditional_t<IsFlag, T, char> flag_{};
  Cells<T> values_;
  std::unique_ptr<PreviousValues> previous_;
};

/// The values of a pool one after the other, for a range-based loop that adds and removes none.
template <class T>
class PoolValues {
 public:
  class Iterator {
   public:
    Iterator(const Pool<T>& pool, int32_t place) : pool_(&pool), place_(place) {}
    T& operator*() const { return *pool_->Block(place_); }
    Iterator& operator++() {
      ++place_;
      return *this;
    }
    bool operator==(const Iterator& other) const { return place_ == other.place_; }

   private:
    const Pool<T>* pool_;
    int32_t place_;
  };

  explicit PoolValues(const Pool<T>& pool) : pool_(pool) {}
  Iterator begin() const { return {pool_, 0}; }
  Iterator end() const { return {pool_, pool_.Count()}; }

 private:
  const Pool<T>& pool_;
};

}  // namespace ecs
