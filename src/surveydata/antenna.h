#pragma once

#include <span>
#include <string_view>

#include "core/geodesy/position.h"
#include "core/store/fix_record.h"
#include "core/store/setting_values.h"

// The external antenna and its height above the mark. Metres.

namespace plotvista {

/// Heights count from the antenna's reference point, the bottom of its mount.
struct AntennaConstants {
  double radius = 0;
  double phaseCenterOffset = 0;
  double shmpOffset = 0;  ///< of the point on the rim to which a slant height is measured
};

struct AntennaType {
  std::string_view longName;
  std::string_view shortName;  ///< for raw-data files and RTCM; at most 16 characters
  AntennaConstants constants;
};

std::span<const AntennaType> AntennaTypes();
/// The row whose constants are those of the settings; null for an antenna of the user's own.
const AntennaType* FindAntennaType();
/// Null when no row has exactly that short name.
const AntennaType* FindAntennaTypeByName(std::string_view shortName);
/// Writes the constants into the settings.
void SelectAntenna(const AntennaConstants& constants);

/// How the antenna is set up over the mark.
struct AntennaSetup {
  AntennaHeightType heightType = AntennaHeightType::Vertical;
  double height = 0;  ///< as taped: to the rim when slant, to the reference point when vertical
  AntennaConstants constants;

  /// Whether the tape went to the rim. No shorter one than the radius does: the antenna then stands on the mark itself,
  /// or nearly.
  bool IsSlant() const;
  /// The horizontal distance between the two ends of the tape.
  double TapedRadius() const;
  /// From the upper end of the tape up to the phase centre.
  double TapedOffset() const;
  /// From the mark up to the phase centre.
  double VerticalHeight() const;
};

/// That of the external antenna, as the settings have it.
AntennaSetup ReadAntennaSetup();
/// That of the antenna in use. A unit without the external one lies on the ground itself, unless its height has been
/// typed.
AntennaSetup PresentAntennaSetup();

inline double ComputeAntennaVerticalHeight() { return PresentAntennaSetup().VerticalHeight(); }

GeodeticPosition GroundBelow(const FixRecord& fix);
/// Where the phase centre is when the antenna stands over `mark`.
GeodeticPosition AntennaPositionOver(const GeodeticPosition& mark);

}  // namespace plotvista
