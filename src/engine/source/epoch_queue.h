#pragma once

#include <array>
#include <cassert>

namespace plotvista::engine {

/// The consumers of a queue, each of which reads it at its own pace.
enum class EpochReader { Main, Filter, BaseStation };

/// A ring that holds the last nine records. When it overruns, the main reader loses its oldest record; the other
/// readers are not moved along, and so lose a whole lap when they fall ten behind.
template <typename Record>
class EpochQueue {
 public:
  static constexpr int kSlotCount = 10;

  /// Appends a slot for the caller to fill. It still holds the record of the previous lap.
  Record& Push() {
    Record& record = slots_[write_];
    write_ = Next(write_);
    if (write_ == Cursor(EpochReader::Main)) Cursor(EpochReader::Main) = Next(write_);
    return record;
  }

  /// The oldest record that the reader has not consumed, or null.
  const Record* Front(EpochReader reader = EpochReader::Main) const {
    const int cursor = cursors_[static_cast<int>(reader)];
    return cursor == write_ ? nullptr : &slots_[cursor];
  }

  void Advance(EpochReader reader = EpochReader::Main) {
    assert(Front(reader) != nullptr);
    Cursor(reader) = Next(Cursor(reader));
  }

  /// The main reader skips all that is queued.
  void Discard() { Cursor(EpochReader::Main) = write_; }

  /// The record of `age` pushes ago, from 0 to 9, consumed or not. A slot that was never filled holds `Record{}`.
  const Record& Newest(int age = 0) const { return slots_[(write_ + kSlotCount - 1 - age) % kSlotCount]; }
  const Record& FirstSlot() const { return slots_.front(); }

 private:
  static constexpr int Next(int slot) { return (slot + 1) % kSlotCount; }
  int& Cursor(EpochReader reader) { return cursors_[static_cast<int>(reader)]; }

  std::array<Record, kSlotCount> slots_{};
  std::array<int, static_cast<int>(EpochReader::BaseStation) + 1> cursors_{};
  int write_ = 0;
};

}  // namespace plotvista::engine
