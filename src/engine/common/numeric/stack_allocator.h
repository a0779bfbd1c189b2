#pragma once

#include <cstddef>
#include <memory>
#include <span>

#include "engine/common/log/engine_log.h"

namespace plotvista::engine {

/// A last-in-first-out arena of doubles, from which vectors and matrices take their storage so that an epoch costs no
/// heap allocation. It belongs to one thread. Locals and members are destroyed in the order that it needs.
class StackAllocator {
 public:
  /// Storage for as long as the object lives; its values are not initialised. When the arena is exhausted the overflow
  /// is logged and the block comes from the heap: slow, but still correct.
  class Block {
   public:
    Block(StackAllocator& allocator, int size)
        : allocator_(allocator), size_(size), data_(allocator.AllocDoubles(size)) {
      if (data_ != nullptr) return;
      spill_ = std::make_unique<double[]>(size);
      data_ = spill_.get();
    }
    Block(const Block&) = delete;
    Block& operator=(const Block&) = delete;
    ~Block() {
      if (!spill_) allocator_.FreeDoubles(data_, size_);
    }

    double* data() const { return data_; }
    int size() const { return size_; }
    StackAllocator& Allocator() const { return allocator_; }

   private:
    StackAllocator& allocator_;
    int size_;
    double* data_;
    std::unique_ptr<double[]> spill_;
  };

  /// `id` names the arena in its log messages.
  explicit StackAllocator(std::span<double> storage, EngineLog log = {}, int id = 0)
      : storage_(storage), log_(log), id_(id) {}
  StackAllocator(const StackAllocator&) = delete;
  StackAllocator& operator=(const StackAllocator&) = delete;

  int Used() const { return top_; }

 private:
  double* AllocDoubles(int count);
  void FreeDoubles(const double* block, int count);

  std::span<double> storage_;
  EngineLog log_;
  int id_;
  int top_ = 0;
};

/// An allocator together with its storage: a member of a filter, or a local for a small computation.
template <std::size_t Capacity>
class Arena : public StackAllocator {
 public:
  explicit Arena(EngineLog log = {}, int id = 0) : StackAllocator({doubles_, Capacity}, log, id) {}

 private:
  double doubles_[Capacity];
};

}  // namespace plotvista::engine
