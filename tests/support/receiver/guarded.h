#pragma once

#include <mutex>
#include <utility>

namespace plotvista::test {

/// A value that a thread under test changes while the test reads it.
template <typename T>
class Guarded {
 public:
  T Get() const {
    const std::lock_guard lock(mutex_);
    return value_;
  }

  template <typename Change>
  void Update(Change change) {
    const std::lock_guard lock(mutex_);
    change(value_);
  }

  void Set(T value) {
    Update([&value](T& held) { held = std::move(value); });
  }

 private:
  mutable std::mutex mutex_;
  T value_{};
};

}  // namespace plotvista::test
