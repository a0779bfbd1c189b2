#include "mapstore/memory/mem_budget.h"

#include <algorithm>
#include <cstdlib>

namespace plotvista {
namespace {

void* AllocateZeroed(std::size_t size) { return std::calloc(std::max<std::size_t>(size, 1), 1); }

}  // namespace

void MemBudget::RegisterPurgeCallback(PurgeableCache& cache) { caches_.push_back(&cache); }

void MemBudget::UnregisterPurgeCallbacks(PurgeableCache& cache) { std::erase(caches_, &cache); }

void MemBudget::Purge(std::size_t wanted) {
  const std::size_t before = inUse_;
  for (auto cache = caches_.rbegin(); cache != caches_.rend() && before - inUse_ < wanted; ++cache) {
    (*cache)->PurgeCaches(wanted);
  }
}

void* MemBudget::Allocate(std::size_t size) {
  if (inUse_ + size > limit_) Purge(inUse_ + size - limit_);
  void* block = AllocateZeroed(size);
  if (!block) {
    Purge(std::max(size, limit_ == kUnlimited ? inUse_ : inUse_ / 2));
    block = AllocateZeroed(size);
  }
  if (block) inUse_ += size;
  return block;
}

void MemBudget::Free(void* block, std::size_t size) {
  std::free(block);
  inUse_ -= size;
}

}  // namespace plotvista
