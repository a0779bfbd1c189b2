#pragma once

#include <cassert>
#include <optional>
#include <string>
#include <utility>

namespace plotvista {

/// Why an operation failed, in one line for a person: it names the file or port concerned.
struct Failure {
  std::string message;
};

/// A value, or the failure that prevented it. For operations whose caller must be able to say what went wrong.
template <typename T>
class [[nodiscard]] Result {
 public:
  Result(T value) : value_(std::move(value)) {}
  Result(Failure failure) : failure_(std::move(failure)) {}

  explicit operator bool() const { return value_.has_value(); }

  T& operator*() {
    assert(value_);
    return *value_;
  }
  const T& operator*() const {
    assert(value_);
    return *value_;
  }
  T* operator->() { return &**this; }
  const T* operator->() const { return &**this; }

  const Failure& Error() const { return failure_; }

 private:
  std::optional<T> value_;
  Failure failure_;
};

/// Success (`return {};`), or a failure.
template <>
class [[nodiscard]] Result<void> {
 public:
  Result() = default;
  Result(Failure failure) : failure_(std::move(failure)), ok_(false) {}

  explicit operator bool() const { return ok_; }
  const Failure& Error() const { return failure_; }

 private:
  Failure failure_;
  bool ok_ = true;
};

}  // namespace plotvista
