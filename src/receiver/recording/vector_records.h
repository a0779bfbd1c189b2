#pragma once

#include <array>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "core/geodesy/position.h"
#include "core/store/setting_values.h"
#include "platform/time/week_time.h"

// A vector file is one header and a record for each point of a real-time survey. docs/survey-files.md gives the layout.

namespace plotvista {

struct VectorFileHeader {
  static constexpr std::size_t kSize = 84;

  WeekTime firstPoint;  ///< GPS
  SurveyKind surveyKind = SurveyKind::Static;
  int recordCount = 0;
};

/// The numbers are the file's.
enum class VectorPointType { Autonomous, Sbas, Differential, Float, Fixed };

/// The corrections of a differential solution come without the position of their station.
constexpr bool HasBasePosition(VectorPointType type) { return type >= VectorPointType::Float; }

/// Texts are cut to their fields.
struct VectorSite {
  std::string id;
  std::string description;
  std::string receiverId;
  std::string pointName;
  float antennaHeight = 0;
  float antennaRadius = 0;
  float antennaOffset = 0;
};

struct VectorRecord {
  static constexpr std::size_t kSize = 2180;
  static constexpr std::size_t kSiteOffset = 130;  ///< the site's ID comes first there

  VectorSite site;
  VectorPointType type = VectorPointType::Autonomous;
  Ecef mark;
  Ecef base;  ///< only written for a type that has one
  std::vector<int> satellites;
  std::array<float, 3> sigmas{};       ///< X, Y, Z in metres
  std::array<float, 3> covariances{};  ///< XY, XZ, YZ in square metres
  float ambiguityRatio = 0;
  WeekTime occupiedSince;  ///< GPS
  WeekTime takenAt;        ///< GPS
  WeekTime solvedAt;       ///< GPS; for the header, when it is the file's first point
};

Bytes Encode(const VectorFileHeader& header);
Bytes Encode(const VectorRecord& record);

}  // namespace plotvista
