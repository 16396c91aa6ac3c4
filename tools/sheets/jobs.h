#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <span>
#include <type_traits>

/// Memory that processes share.
void* ShareMemory(size_t bytes);
void ReturnMemory(void* memory, size_t bytes);

/// Does pieces of work 0 to count - 1 in so many processes at once: there is one engine in each. What breaks one
/// leaves the others alone. The caller has no other threads.
void DoInProcesses(size_t count, int jobs, const std::function<void(size_t)>& work);

/// A row of records that processes fill in.
template <class R>
class SharedRow {
  static_assert(std::is_trivially_copyable_v<R>);

 public:
  explicit SharedRow(size_t count)
      : count_(count), first_(static_cast<R*>(ShareMemory(count * sizeof(R))), Returner{count * sizeof(R)}) {}
  R& operator[](size_t i) { return first_.get()[i]; }
  std::span<const R> All() const { return {first_.get(), count_}; }

 private:
  struct Returner {
    size_t bytes;
    void operator()(void* memory) const { ReturnMemory(memory, bytes); }
  };
  size_t count_;
  std::unique_ptr<R, Returner> first_;
};
