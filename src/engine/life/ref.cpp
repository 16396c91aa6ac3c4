#include "engine/ref.h"

namespace engine {

HandleTable HandleTable::shared_;

HandleTable::Handle HandleTable::Acquire() {
  if (free_.empty()) {
    generations_.push_back(1);
    return {static_cast<uint32_t>(generations_.size() - 1), 1};
  }
  const uint32_t slot = free_.back();
  free_.pop_back();
  return {slot, generations_[slot]};
}

void HandleTable::Free(Handle handle) {
  if (!IsAlive(handle)) return;
  // A slot that has reached its last generation is never used again: an old handle could match a repeated one.
  if (++generations_[handle.slot] < lastGeneration_) free_.push_back(handle.slot);
}

}  // namespace engine
