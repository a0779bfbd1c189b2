#pragma once

#include <string_view>
#include <utility>

#include "base/result.h"

namespace plotvista {

/// Owns a file descriptor of the operating system.
class Descriptor {
 public:
  Descriptor() = default;
  /// A negative number, as a failed call returns it, makes an empty object.
  explicit Descriptor(int number) : number_(number) {}
  Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept;
  ~Descriptor() { Close(); }

  explicit operator bool() const { return number_ >= 0; }
  int Get() const { return number_; }

  /// False when the system reports an error, which may be that of an earlier write.
  bool Close();

 private:
  int number_ = -1;
};

/// "cannot <action> <subject>: <the system's words for errno>"
Failure SystemFailure(std::string_view action, std::string_view subject);

}  // namespace plotvista
