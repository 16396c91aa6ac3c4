#pragma once

#include <algorithm>
#include <memory>
#include <vector>

namespace treadline {

/// The entities that take part in something. Copies of a record share the list; members are told apart and never used.
class Participants {
 public:
  void Add(const void* who) {
    if (!Has(who)) list_->push_back(who);
  }
  void Remove(const void* who) { std::erase(*list_, who); }
  bool Has(const void* who) const { return std::find(list_->begin(), list_->end(), who) != list_->end(); }
  bool IsEmpty() const { return list_->empty(); }
  size_t Count() const { return list_->size(); }

 private:
  std::shared_ptr<std::vector<const void*>> list_ = std::make_shared<std::vector<const void*>>();
};

}  // namespace treadline
