#pragma once

#include <exception>
#include <utility>

namespace core {

/// Lets the rest go on when a part fails, and throws the first failure at the end. Each later one goes to `WriteLater`.
class FirstFailure {
 public:
  FirstFailure() = default;
  /// The first has been caught already, and its catcher throws it.
  explicit FirstFailure(std::exception_ptr first) : failure_(std::move(first)) {}

  /// Is called while a failure is caught. The engine's log writes it down.
  static inline void (*WriteLater)() noexcept = nullptr;

  /// False when it failed.
  template <class F>
  bool Try(F part) {
    try {
      part();
      return true;
    } catch (...) {
      if (!failure_)
        failure_ = std::current_exception();
      else if (WriteLater)
        WriteLater();
      return false;
    }
  }
  void Throw() const {
    if (failure_) std::rethrow_exception(failure_);
  }

 private:
  std::exception_ptr failure_;
};

}  // namespace core
