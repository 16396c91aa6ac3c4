#include <fmt/format.h>

#include <algorithm>

#include "components/saving.h"
#include "data/serialization/content_hash.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "messages/saving.h"

// Each change of the player's records asks for a save. It is written when something is new.

namespace treadline {

namespace {

int32_t ContentOf(Entity record, HashEntityReader& reader) {
  reader.Reset();
  record.ReadAllComponents(reader);
  reader.Finish();
  return reader.HashCode;
}

}  // namespace

class AssignHashToEntitesSystem final : public ecs::ExecuteSystem {
 public:
  explicit AssignHashToEntitesSystem(World& owner)
      : ExecuteSystem(owner), new_(owner.GetEntities().Without<HashComponent>().AsSet()) {}

 private:
  void OnUpdate() override {
    if (new_.IsEmpty()) return;
    std::string lines;
    for (const Entity record : new_.Buffered()) {
      SetHash(record, {ContentOf(record, reader_)});
      fmt::format_to(std::back_inserter(lines), "Assign hash to entity: {}, {}\n", GetHash(record).Value,
                     record.EntityId);
    }
    Log(lines);
  }
  ecs::EntitySet new_;
  HashEntityReader reader_;
};
SYSTEM(AssignHashToEntitesSystem)

/// Waits until two seconds have passed without a request. After a failure it tries again, less and less often.
class DelayedSaveRequestSystem final : public ecs::ExecuteSystem {
 public:
  explicit DelayedSaveRequestSystem(World& owner) : ExecuteSystem(owner) {
    Keep(owner.Subscribe<DelayedTrySaveCommand>([this](const auto&) { SaveIn(SaveDelaySeconds); }));
    Keep(owner.Subscribe<SaveCommand>([this](const auto&) { isSavePending_ = false; }));
    Keep(owner.Subscribe<SaveNowCommand>([this](const auto&) { isSavePending_ = false; }));
    Keep(owner.Subscribe<SaveWrittenMessage>([this](const auto&) { retrySeconds_ = SaveDelaySeconds; }));
    Keep(owner.Subscribe<SaveWriteFailedMessage>([this](const auto&) {
      SaveIn(retrySeconds_);
      retrySeconds_ = std::min(retrySeconds_ * 2, 60.0);
    }));
  }

 private:
  static constexpr double SaveDelaySeconds = 2;

  void SaveIn(double seconds) {
    isSavePending_ = true;
    saveDeadline_ = Engine::Current().Now().realTime + seconds;
  }
  void OnUpdate() override {
    if (!isSavePending_ || Engine::Current().Now().realTime < saveDeadline_) return;
    isSavePending_ = false;
    world.Publish(TrySaveCommand{});
  }

  bool isSavePending_ = false;
  double saveDeadline_ = 0, retrySeconds_ = SaveDelaySeconds;
};
SYSTEM(DelayedSaveRequestSystem)

class CheckIfSaveRequiredSystem final : public ecs::ExecuteSystem {
 public:
  explicit CheckIfSaveRequiredSystem(World& owner)
      : ExecuteSystem(owner),
        unread_(owner.GetEntities().Without<HashComponent>().AsSet()),
        known_(owner.GetEntities().With<HashComponent>().AsSet()),
        new_(owner.GetEntities().WhenAdded<HashComponent>().AsSet()) {
    Steps().Signal<TrySaveCommand>(&CheckIfSaveRequiredSystem::OnTrySave);
    Keep(owner.Subscribe<FlushSaveCommand>([this](const auto&) {
      if (IsEnabled && HasChanged()) world.Publish(SaveNowCommand{});
    }));
    Keep(owner.Subscribe<SaveWriteFailedMessage>([this](const auto&) { isUnsaved_ = true; }));
    Keep(owner.Subscribe<SaveWrittenMessage>([this](const auto&) { isUnsaved_ = false; }));
  }

 private:
  void OnTrySave() {
    if (HasChanged()) world.Publish(SaveCommand{});
  }

  /// Whether a record came, went or changed since the last time, or is still unsaved.
  bool HasChanged() {
    for (const Entity record : unread_.Buffered()) SetHash(record, {0});
    bool hasChanged = isUnsaved_ || !new_.IsEmpty() || known_.Count() != count_;
    new_.Complete();
    count_ = known_.Count();
    world.Each<HashComponent>([&](Entity record, HashComponent& known) {
      const int32_t now = ContentOf(record, reader_);
      hasChanged |= now != std::exchange(known.Value, now);
    });
    return hasChanged;
  }

  ecs::EntitySet unread_, known_, new_;
  int count_ = 0;
  bool isUnsaved_ = false;
  HashEntityReader reader_;
};
SYSTEM(CheckIfSaveRequiredSystem)

}  // namespace treadline
