#include "platform/files/space_limit.h"

namespace plotvista {

void SpaceLimit::Set(std::optional<std::uint64_t> freeBytes) {
  const std::lock_guard lock(mutex_);
  free_ = freeBytes;
}

std::optional<std::uint64_t> SpaceLimit::Free() const {
  const std::lock_guard lock(mutex_);
  return free_;
}

bool SpaceLimit::Take(std::uint64_t bytes) {
  const std::lock_guard lock(mutex_);
  if (!free_) return true;
  if (*free_ < bytes) return false;
  *free_ -= bytes;
  return true;
}

void SpaceLimit::GiveBack(std::uint64_t bytes) {
  const std::lock_guard lock(mutex_);
  if (free_) *free_ += bytes;
}

}  // namespace plotvista
