#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "tools/sky/earth.h"
#include "tools/sky/instant.h"

namespace plotvista::test {

// The GNSS recordings of the field data: see `REQUIRE_FIELD_DATA`.

/// Those that have a base station.
inline const std::string kBaseAndRoverSets[] = {"simulator-moving", "static-1m", "static-3km-30s", "drive-5km"};

std::filesystem::path FieldSetFile(const std::string& set, const std::string& name);

/// The reference position of each epoch that has one.
std::map<sky::Instant, sky::Ecef> ReadTruth(const std::string& set);

/// Sums up how far positions lie from their truth, in metres.
class PositionErrors {
 public:
  void Add(sky::Ecef position, sky::Ecef truth);

  int Count() const { return count_; }
  /// Not a number without any position, so that no bound holds.
  double HorizontalRms() const;
  double VerticalRms() const;
  /// In three dimensions.
  double Worst() const { return worst_; }

 private:
  int count_ = 0;
  double horizontalSquares_ = 0;
  double verticalSquares_ = 0;
  double worst_ = 0;
};

}  // namespace plotvista::test
