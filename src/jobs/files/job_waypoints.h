#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/store/waypoint_record.h"
#include "platform/files/volumes.h"

namespace plotvista {

/// In the registry: the fingerprint of each file that was taken.
inline constexpr std::string_view kJobWaypointsKey = R"(\Software\Korvane\JobWaypoints)";

/// The waypoints and routes that the office sends along with a job, in a file beside it. They are added to the unit's
/// own each time the job is opened, and replace none of them without being told to.
class JobWaypoints {
 public:
  /// Nothing when the job has no such file.
  static std::optional<JobWaypoints> Read(std::string_view jobName, Volume volume);

  const std::string& FileName() const { return fileName_; }

  /// Those that the unit has too, but not as they are here. None once the file has been taken, until it changes.
  std::vector<WaypointName> NewsOfStoredOnes() const;

  /// The worst that happened. What there is no room for and lines with errors are left out, and so are further
  /// waypoints whose names come to the same, like "S1" and "S10". A route is left out, too, if it would lead through a
  /// waypoint of the user's own that is only a namesake, in another place.
  enum class Outcome { Complete, LongNamesFull, DuplicateNames, Errors, RoutesMisled, RoutesFull, WaypointsFull };
  Outcome Take(bool replaceWaypoints) const;

  /// Once what was taken is saved.
  void MarkAsTaken() const;
  /// Once the unit's waypoints may be others: each job asks for its own again.
  static void ForgetAllTaken();

 private:
  JobWaypoints(std::string fileName, std::string text);

  bool WereTaken() const;

  std::string fileName_;
  std::string text_;
  std::string fingerprint_;
};

}  // namespace plotvista
