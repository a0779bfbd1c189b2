#pragma once

#include <cassert>
#include <cstdint>

#include "base/bounded_vector.h"
#include "engine/common/numeric/sv_set.h"

namespace plotvista::engine {

/// The most satellites that the RTK core takes in one epoch.
inline constexpr int kMaxEpochSatellites = 26;

/// An epoch's records, one for each satellite present, found by satellite or walked in the order of adding.
/// `Record` has a field `SvIndex sv`.
template <typename Record>
class SatelliteRecords {
 public:
  /// False, with nothing added, when the table is full or already has the satellite.
  bool Add(const Record& record) {
    if (Has(record.sv) || !records_.push_back(record)) return false;
    position_[record.sv] = static_cast<std::uint8_t>(records_.size() - 1);
    present_.Set(record.sv);
    return true;
  }

  void Remove(SvIndex sv) {
    if (!Has(sv)) return;
    records_.erase(&(*this)[sv]);
    present_.Reset(sv);
    for (const SvIndex other : present_) {
      if (position_[other] > position_[sv]) --position_[other];
    }
  }

  void Clear() {
    records_.clear();
    present_.Clear();
  }

  SvSet Present() const { return present_; }
  bool Has(SvIndex sv) const { return present_.Test(sv); }
  int Count() const { return static_cast<int>(records_.size()); }
  bool Empty() const { return records_.empty(); }

  Record& operator[](SvIndex sv) {
    assert(Has(sv));
    return records_[position_[sv]];
  }
  const Record& operator[](SvIndex sv) const {
    assert(Has(sv));
    return records_[position_[sv]];
  }

  Record* begin() { return records_.begin(); }
  const Record* begin() const { return records_.begin(); }
  Record* end() { return records_.end(); }
  const Record* end() const { return records_.end(); }

 private:
  BoundedVector<Record, kMaxEpochSatellites> records_;
  SvArray<std::uint8_t> position_;
  SvSet present_;
};

}  // namespace plotvista::engine
