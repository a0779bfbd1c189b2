#pragma once

#include <cstddef>
#include <limits>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/singleton.h"

namespace plotvista {

/// A cache that gives memory back when the budget runs short.
class PurgeableCache {
 public:
  /// Frees about `wanted` bytes, or as many as it can. It runs inside any `MemBudgetAlloc`, so a cache must be
  /// consistent wherever it allocates; it must not allocate itself.
  virtual void PurgeCaches(std::size_t wanted) = 0;

 protected:
  ~PurgeableCache() = default;
};

/// Counts the bytes of map data held in memory, and has the caches purged before an allocation would pass the limit.
/// The limit is soft: when the purge frees too little, the allocation still goes ahead. Main thread only.
class MemBudget : public Singleton<MemBudget> {
 public:
  static constexpr std::size_t kDefaultLimit = std::size_t{64} << 20;
  static constexpr std::size_t kUnlimited = std::numeric_limits<std::size_t>::max();

  /// Bytes. At 0, every allocation empties the caches first.
  void SetLimit(std::size_t limit) { limit_ = limit; }
  std::size_t InUse() const { return inUse_; }

  void RegisterPurgeCallback(PurgeableCache& cache);
  void UnregisterPurgeCallbacks(PurgeableCache& cache);

  /// Asks the caches, the newest first, until `wanted` bytes are free.
  void MemBudgetPurge(std::size_t wanted);

 private:
  template <typename T>
  friend class BudgetArray;

  /// Zeroed; null when the heap refuses even after a purge.
  void* Allocate(std::size_t size);
  void MemBudgetFree(void* block, std::size_t size);

  std::size_t limit_ = kDefaultLimit;
  std::size_t inUse_ = 0;
  std::vector<PurgeableCache*> purgeCallbackTable_;
};

/// An array of plain values that counts against the memory budget while it lives.
template <typename T>
class BudgetArray {
  static_assert(std::is_trivially_copyable_v<T> && std::is_trivially_destructible_v<T>);

 public:
  BudgetArray() = default;
  explicit BudgetArray(std::size_t count) {
    if (count > MemBudget::kUnlimited / sizeof(T)) return;
    items_ = static_cast<T*>(MemBudget::Instance().Allocate(count * sizeof(T)));
    size_ = items_ ? count : 0;
  }
  BudgetArray(BudgetArray&& other) noexcept { *this = std::move(other); }
  BudgetArray& operator=(BudgetArray&& other) noexcept {
    BudgetArray old;
    old.Swap(other);
    Swap(old);
    return *this;
  }
  ~BudgetArray() {
    if (items_) MemBudget::Instance().MemBudgetFree(items_, SizeInBytes());
  }

  /// False when nothing was allocated.
  explicit operator bool() const { return items_ != nullptr; }

  T& operator[](std::size_t index) { return items_[index]; }
  const T& operator[](std::size_t index) const { return items_[index]; }
  T* data() { return items_; }
  const T* data() const { return items_; }
  T* begin() { return items_; }
  const T* begin() const { return items_; }
  T* end() { return items_ + size_; }
  const T* end() const { return items_ + size_; }
  std::size_t size() const { return size_; }
  std::size_t SizeInBytes() const { return size_ * sizeof(T); }

 private:
  void Swap(BudgetArray& other) {
    std::swap(items_, other.items_);
    std::swap(size_, other.size_);
  }

  T* items_ = nullptr;
  std::size_t size_ = 0;
};

/// `count` zeroed values; an array that tests false when the heap has no room. Any map cache may be purged meanwhile.
template <typename T>
BudgetArray<T> MemBudgetAlloc(std::size_t count) {
  return BudgetArray<T>(count);
}

}  // namespace plotvista
