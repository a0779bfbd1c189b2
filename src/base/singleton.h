#pragma once

#include <cassert>

namespace plotvista {

/// Base of the application's few one-of-a-kind objects. Such an object is an ordinary member of whoever owns it (the
/// application, or a test); while it lives, `T::Instance()` finds it. It is created before, and destroyed after, every
/// thread that uses it.
template <typename T>
class Singleton {
 public:
  Singleton(const Singleton&) = delete;
  Singleton& operator=(const Singleton&) = delete;

  static T& Instance() {
    assert(instance_ != nullptr);
    return static_cast<T&>(*instance_);
  }

  static bool Exists() { return instance_ != nullptr; }

 protected:
  Singleton() {
    assert(instance_ == nullptr);
    instance_ = this;
  }
  ~Singleton() { instance_ = nullptr; }

 private:
  static inline Singleton* instance_ = nullptr;
};

}  // namespace plotvista
