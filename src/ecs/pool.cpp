#include "ecs/pool.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace ecs {

namespace {
std::vector<ComponentInfo*>& Infos() {
  static std::vector<ComponentInfo*> infos;
  return infos;
}
}  // namespace

void AppendNumber(std::string& text, int64_t value) { text += std::to_string(value); }
void AppendNumber(std::string& text, double value) {
  char digits[32];
  const auto end = std::to_chars(digits, std::end(digits), static_cast<float>(value)).ptr;
  text.append(digits, end);
}

std::string TextOf(const ComponentInfo& info, const void* value) {
  std::string text(info.ShortName());
  text += ": ";
  for (const Field& field : info.Fields) {
    if (info.Fields.size() > 1) text.append(", ").append(field.Name).append(": ");
    field.Type->AppendText(text, static_cast<const std::byte*>(value) + field.Offset);
  }
  return text;
}

std::span<ComponentInfo* const> AllComponentInfos() { return Infos(); }

int NextFlag(ComponentInfo& info) {
  Infos().push_back(&info);
  return static_cast<int>(Infos().size()) - 1;
}

PoolBase::PoolBase(WorldState& world, ComponentInfo& info) : isFlag_(info.IsFlag), world_(world), info_(info) {
  const BitPlace place = BitPlace::Of(info.Flag);
  word_ = place.word;
  bit_ = place.bit;
  worldVersion_ = world.version;
  maxCapacity_ = info.IsFlag ? 1 : world.maxCapacity;
}

PoolBase::~PoolBase() {
  for (HandlerList* list : handlers_)
    if (list) {
      list->Close();
      list->Release();
    }
}

int PoolBase::CountHandlers() const {
  size_t count = 0;
  for (const HandlerList* list : handlers_) count += list ? list->Count() : 0;
  return static_cast<int>(count);
}

void PoolBase::CopyOrder(int32_t start, int32_t count, int32_t* ids) const {
  std::copy_n(order_.data() + start, count, ids);
}

void PoolBase::Use() {
  if (std::exchange(isUsed_, true)) return;
  world_.used.push_back(this);
}

void PoolBase::Sort() {
  std::vector<int32_t> sorted = order_;
  std::ranges::sort(sorted);
  for (size_t i = 0; i < sorted.size(); ++i) {
    const int32_t place = static_cast<int32_t>(i), now = Place(sorted[i]);
    if (now == place) continue;
    SwapValues(place, now);
    std::swap(order_[i], order_[static_cast<size_t>(now)]);
    place_[static_cast<size_t>(order_[static_cast<size_t>(now)])] = now;
    place_[static_cast<size_t>(sorted[i])] = place;
  }
  for (const Sharing& sharing : shared_) place_[static_cast<size_t>(sharing.id)] = Place(sharing.owner);
  ++moves_;
}

void PoolBase::TrimExcess() {
  TrimRoom(static_cast<int32_t>(order_.size()));
  order_.shrink_to_fit();
  while (!place_.empty() && place_.back() < 0) place_.pop_back();
  place_.shrink_to_fit();
}

bool PoolBase::SetMaxCapacity(int32_t capacity) {
  const int32_t ceiling = info_.IsFlag                                                ? 1
                          : world_.maxCapacity == std::numeric_limits<int32_t>::max() ? world_.maxCapacity
                                                                                      : world_.maxCapacity + 1;
  const int32_t limit = std::min(capacity, ceiling);
  if (Count() <= limit) maxCapacity_ = limit;
  return maxCapacity_ == capacity;
}

void PoolBase::Grow(int32_t id) {
  // By a quarter: worlds hold hundreds of these.
  const auto more = [](size_t needed, size_t now) { return std::max({needed, now + now / 4, size_t{16}}); };
  if (order_.size() == order_.capacity()) order_.reserve(more(order_.size() + 1, order_.size()));
  if (static_cast<size_t>(id) < place_.size()) return;
  const size_t places = more(static_cast<size_t>(id) + 1, place_.size());
  place_.reserve(places);
  place_.resize(places, -1);
}

void PoolBase::ReleaseValue(int32_t id) {
  if (isFlag_) {
    --holders_;
    return;
  }
  ++moves_;
  const int32_t place = std::exchange(place_[static_cast<size_t>(id)], -1);
  if (isShared_) {
    if (std::erase_if(shared_, [&](const Sharing& sharing) { return sharing.id == id; })) {
      isShared_ = !shared_.empty();
      return;
    }
    int32_t heir = std::numeric_limits<int32_t>::max();
    for (const Sharing& sharing : shared_)
      if (sharing.owner == id) heir = std::min(heir, sharing.id);
    if (heir != std::numeric_limits<int32_t>::max()) {
      std::erase_if(shared_, [&](const Sharing& sharing) { return sharing.id == heir; });
      for (Sharing& sharing : shared_)
        if (sharing.owner == id) sharing.owner = heir;
      isShared_ = !shared_.empty();
      order_[static_cast<size_t>(place)] = heir;
      return;
    }
  }
  const int32_t last = order_.back();
  FillPlace(place, static_cast<int32_t>(order_.size()) - 1);
  order_.pop_back();
  if (last == id) return;
  order_[static_cast<size_t>(place)] = last;
  place_[static_cast<size_t>(last)] = place;
  for (const Sharing& sharing : shared_)
    if (sharing.owner == last) place_[static_cast<size_t>(sharing.id)] = place;
}

bool PoolBase::Unshare(int32_t id) {
  if (std::ranges::none_of(shared_, [&](const Sharing& sharing) { return sharing.id == id || sharing.owner == id; }))
    return false;
  CheckRoom();
  ReleaseValue(id);
  return true;
}

void PoolBase::SetSameAs(int32_t id, int32_t reference) {
  const Delivery delivery;
  const bool isNew = !Has(id);
  if (isFlag_) {
    holders_ += isNew;
  } else if (id != reference) {
    if (!isNew) {
      if (keepsPrevious_ && !HasPrevious(id)) StorePrevious(id);
      ReleaseValue(id);
    }
    if (static_cast<size_t>(id) >= place_.size()) Grow(id);
    place_[static_cast<size_t>(id)] = Place(reference);
    shared_.push_back({id, order_[static_cast<size_t>(Place(reference))]});
    isShared_ = true;
  }
  if (isNew) world_.Row(id)[word_] |= bit_;
  Announce(id, isNew);
}

void PoolBase::Announce(int32_t id, bool isNew) {
  struct Sync {
    PoolBase& pool;
    int32_t id;
    ~Sync() { pool.SyncPrevious(id); }
  } sync{*this, id};
  if (id == 0) return Tell(isNew ? PoolEvent::WorldAdded : PoolEvent::WorldChanged, id);
  if (isNew) return Tell(PoolEvent::Added, id);
  const uint64_t version = *Row(id) & bits::VersionMask;
  Tell(PoolEvent::Changed, id);
  if ((*Row(id) & bits::VersionMask) == version) Enable(id);
}

void PoolBase::AnnounceChange(int32_t id) {
  const Delivery delivery;  // this pool outlives its handlers
  Announce(id, false);
}

void PoolBase::SyncPrevious(int32_t id) {
  if (!keepsPrevious_) return;
  if (Has(id))
    StorePrevious(id);
  else
    ForgetPrevious(id);
}

void PoolBase::Enable(int32_t id) {
  if (IsEnabled(id) || !Has(id)) return;
  std::erase(disabled_, id);
  world_.Row(id)[word_] |= bit_;
  Tell(PoolEvent::Enabled, id);
}

void PoolBase::Disable(int32_t id) {
  if (!IsEnabled(id)) return;
  disabled_.push_back(id);
  uint64_t* row = world_.Row(id);
  *row |= bits::HoldsDisabled;
  row[word_] &= ~bit_;
  ++world_.losses;
  Tell(PoolEvent::Disabled, id);
}

void PoolBase::Remove(int32_t id) {
  uint64_t* row = world_.Row(id);
  const bool isEnabled = row[word_] & bit_;
  if (!isEnabled && !std::erase(disabled_, id)) return;
  row[word_] &= ~bit_;
  ++world_.losses;
  const PoolEvent event = id ? PoolEvent::Removed : PoolEvent::WorldRemoved;
  if (!keepsPrevious_) {
    ReleaseValue(id);
    return Tell(event, id);
  }
  const Delivery delivery;
  if (!HasPrevious(id)) StorePrevious(id);
  ReleaseValue(id);
  struct Sync {
    PoolBase& pool;
    int32_t id;
    ~Sync() { pool.SyncPrevious(id); }
  } sync{*this, id};
  Tell(event, id);
}

void PoolBase::NotifyChanged(int32_t id) {
  Delivery delivery;
  struct Sync {
    PoolBase& pool;
    int32_t id;
    ~Sync() { pool.SyncPrevious(id); }
  } sync{*this, id};
  Tell(id ? PoolEvent::Changed : PoolEvent::WorldChanged, id);
}

void PoolBase::Forget(int32_t id, uint64_t held) {
  if (!(held & bit_) && !std::erase(disabled_, id)) return;
  ReleaseValue(id);
  if (keepsPrevious_) ForgetPrevious(id);
}

}  // namespace ecs
