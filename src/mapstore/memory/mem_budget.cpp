#include "mapstore/memory/mem_budget.h"

#include <algorithm>
#include <cstdlib>

namespace plotvista {
namespace {

void* AllocateZeroed(std::size_t size) { return std::calloc(std::max<std::size_t>(size, 1), 1); }

}  // namespace

void MemBudget::RegisterPurgeCallback(PurgeableCache& cache) { purgeCallbackTable_.push_back(&cache); }

void MemBudget::UnregisterPurgeCallbacks(PurgeableCache& cache) { std::erase(purgeCallbackTable_, &cache); }

void MemBudget::MemBudgetPurge(std::size_t wanted) {
  const std::size_t before = inUse_;
  for (auto cache = purgeCallbackTable_.rbegin(); cache != purgeCallbackTable_.rend() && before - inUse_ < wanted;
       ++cache) {
    (*cache)->PurgeCaches(wanted);
  }
}

void* MemBudget::Allocate(std::size_t size) {
  if (inUse_ + size > limit_) MemBudgetPurge(inUse_ + size - limit_);
  void* block = AllocateZeroed(size);
  if (!block) {
    MemBudgetPurge(std::max(size, limit_ == kUnlimited ? inUse_ : inUse_ / 2));
    block = AllocateZeroed(size);
  }
  if (block) inUse_ += size;
  return block;
}

void MemBudget::MemBudgetFree(void* block, std::size_t size) {
  std::free(block);
  inUse_ -= size;
}

}  // namespace plotvista
