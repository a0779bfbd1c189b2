#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "tools/receiver/feed.h"

namespace plotvista::standin {

/// A feed as the command line describes it. A point is "latitude,longitude,height[,pause]": degrees, metres above the
/// ellipsoid, and the seconds that a walk stops there.
struct FeedOptions {
  std::vector<std::string> points;
  std::string walkFile;  ///< a point on each line; "#" begins a comment
  double walkSpeed = 1.4;
  bool loop = false;
  std::string basePoint;
  int stationId = sky::BaseStationEncoder::kDefaultStationId;
  std::string start;  ///< "YYYY-MM-DDThh:mm:ss" in UTC
  std::optional<int> duration;
  int seed = 1;
  double noise = 1;  ///< times that of a good antenna in the open

  std::string observationFile;  ///< with it, the feed is a recording
  std::string navigationFile;
  std::string sbasFile;
  std::string baseFile;
  int shiftWeeks = 0;
};

std::optional<sky::Waypoint> ParsePoint(std::string_view text);
Result<std::vector<sky::Waypoint>> ReadWalk(const std::string& file);

/// A simulation with no start of its own begins at `now`.
Result<std::unique_ptr<Feed>> MakeFeed(const FeedOptions& options, sky::Instant now);

}  // namespace plotvista::standin
