#pragma once

#include <algorithm>
#include <array>
#include <cassert>
#include <cstdint>

namespace plotvista::engine {

/// The consumers of a queue, each of which reads it at its own pace.
enum class EpochReader { Main, Filter, BaseStation };

/// A ring that holds one record less than it has slots. A reader that falls farther behind loses its oldest records.
template <typename Record, int kSlotCount = 10>
class EpochQueue {
 public:
  /// Appends a slot for the caller to fill. It still holds the record of the previous lap.
  Record& Push() {
    Record& record = slots_[pushed_++ % kSlotCount];
    for (std::int64_t& taken : taken_) taken = std::max(taken, pushed_ - kSlotCount + 1);
    return record;
  }

  /// How many records the reader has not consumed.
  int Waiting(EpochReader reader = EpochReader::Main) const { return static_cast<int>(pushed_ - Taken(reader)); }

  /// The oldest of them, or null.
  const Record* Front(EpochReader reader = EpochReader::Main) const {
    return Waiting(reader) == 0 ? nullptr : &slots_[Taken(reader) % kSlotCount];
  }

  void Advance(EpochReader reader = EpochReader::Main) {
    assert(Front(reader) != nullptr);
    ++taken_[static_cast<int>(reader)];
  }

  /// The main reader skips all that is queued.
  void Discard() { taken_[static_cast<int>(EpochReader::Main)] = pushed_; }

  /// The record of `age` pushes ago, below the number of slots, consumed or not. A slot that was never filled holds
  /// `Record{}`.
  const Record& Newest(int age = 0) const { return slots_[(pushed_ + kSlotCount - 1 - age) % kSlotCount]; }
  const Record& FirstSlot() const { return slots_.front(); }

 private:
  std::int64_t Taken(EpochReader reader) const { return taken_[static_cast<int>(reader)]; }

  std::array<Record, kSlotCount> slots_{};
  std::int64_t pushed_ = 0;                                                           ///< Since the start.
  std::array<std::int64_t, static_cast<int>(EpochReader::BaseStation) + 1> taken_{};  ///< Or lost.
};

}  // namespace plotvista::engine
