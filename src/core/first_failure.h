#pragma once

#include <exception>

namespace core {

/// Lets the rest go on when a part fails, and throws the first failure at the end.
class FirstFailure {
 public:
  /// False when it failed.
  template <class F>
  bool Try(F part) {
    try {
      part();
      return true;
    } catch (...) {
      if (!failure_) failure_ = std::current_exception();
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
