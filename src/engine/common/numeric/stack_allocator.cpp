#include "engine/common/numeric/stack_allocator.h"

#include <algorithm>
#include <cassert>

namespace plotvista::engine {

double* StackAllocator::AllocDoubles(int count) {
  assert(count >= 0);
  const int capacity = static_cast<int>(storage_.size());
  if (count > capacity - top_) {
    log_.Print("\n>>!!<< Allocator[%d] overflow: %d used %d available\n", id_, top_ + count, capacity);
    return nullptr;
  }
  top_ += count;
  return storage_.data() + (top_ - count);
}

void StackAllocator::FreeDoubles(const double* block, int count) {
  const int start = static_cast<int>(block - storage_.data());
  if (start + count != top_) {
    log_.Print("\n>>!!<< Allocator[%d] orderError: %d used %d freed\n", id_, count, top_ - start);
  }
  top_ = std::min(top_, start);
}

}  // namespace plotvista::engine
