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

// These find none also when the list cannot be read, of which the user is told.
std::vector<ControlPointRecord> GetControlPoints();
std::optional<ControlPointRecord> GetControlPoint(std::string_view id);

/// `id`, or the first one after it that names no control point. While the list cannot be read, the last one counts. Any
/// thread may call it.
std::string SkipControlPoints(std::string id);

// These fail then, for whoever takes "none" for a reason to store or to send something.
Result<std::optional<ControlPointRecord>> FindControlPoint(std::string_view id);
/// The site that the user means by `typed`.
struct TypedSite {
  ControlPointRecord point;  ///< with a normalised ID where it is new; the office may have given a shorter one
  bool isNew = false;
};
Result<TypedSite> FindTypedSite(std::string_view typed);

/// Does nothing when there is a point of that ID.
Result<void> AddControlPoint(const ControlPointRecord& point);
/// Changes the point of the same ID, or adds one at the end. Without a mark, a position that is there stays.
Result<void> StoreControlPoint(const ControlPointRecord& point);
Result<void> DeleteControlPoint(std::string_view id);
Result<void> ClearControlPoints();

}  // namespace plotvista
