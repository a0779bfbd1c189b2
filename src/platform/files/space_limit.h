#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

namespace plotvista {

/// Makes a volume smaller than the disk it lies on: the bytes by which its files may still grow.
class SpaceLimit {
 public:
  /// Nothing lifts the limit.
  void Set(std::optional<std::uint64_t> freeBytes);
  std::optional<std::uint64_t> Free() const;

  /// False, with nothing taken, when less is free.
  bool Take(std::uint64_t bytes);
  void GiveBack(std::uint64_t bytes);

 private:
  mutable std::mutex mutex_;
  std::optional<std::uint64_t> free_;
};

}  // namespace plotvista
