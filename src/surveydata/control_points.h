#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bounded_text.h"
#include "base/result.h"
#include "core/geodesy/position.h"

// The marks that a survey can come back to, in "ctrlpnt.dat". A line holds the ID and the description and, where the
// position is known, WGS84 latitude and longitude in degrees and the ellipsoidal height in metres.
//
// The file is the only copy, so one that a host uploads holds at once. For the main thread. A failure's message is for
// a message box, and the file is then as it was.

namespace plotvista {

struct ControlPointRecord {
  using Id = BoundedText<5>;

  Id id;
  BoundedText<21> description;
  std::optional<GeodeticPosition> mark;

  bool operator==(const ControlPointRecord&) const = default;
};

std::vector<ControlPointRecord> GetControlPoints();
std::optional<ControlPointRecord> GetControlPoint(std::string_view id);
/// The ID that the user means by `typed`: that of a control point, which may be shorter when it comes from the office,
/// or else a normalised one.
std::string SiteIdOf(std::string_view typed);
/// `id`, or the first one after it that names no control point.
std::string SkipControlPoints(std::string id);

/// Changes the point of the same ID, or adds one at the end. Without a mark, a position that is there stays.
Result<void> StoreControlPoint(const ControlPointRecord& point);
Result<void> DeleteControlPoint(std::string_view id);
Result<void> ClearControlPoints();

}  // namespace plotvista
