#pragma once

#include <cmath>
#include <cstdint>
#include <optional>

#include "base/bounded_text.h"
#include "core/geodesy/position.h"
#include "platform/time/week_time.h"

namespace plotvista {

/// Slots below this are the user's; the others hold points that the program places.
inline constexpr int kUserWaypointCount = 1000;
inline constexpr int kWaypointSlotCount = 1008;
inline constexpr int kTemporaryGoToSlot = 1003;
inline constexpr int kTrackBackStartSlot = 1004;
inline constexpr int kTrackBackEndSlot = 1005;
inline constexpr int kMapPointSlot = 1006;
inline constexpr int kGoToStartSlot = 1007;

inline constexpr int kWaypointSymbolCount = 128;
inline constexpr int kLongNameCount = 200;

using WaypointName = BoundedText<8>;
using WaypointLongName = BoundedText<30>;

/// Who made a waypoint. Either kind can have a long name.
enum class WaypointKind : std::uint8_t { Plain = 1, Marked = 2 };

/// False for 0, to the half millimetre that a way to another datum and back may add.
inline bool IsKnownAltitude(float altitude) { return std::abs(altitude) >= 0.0005F; }

struct WaypointRecord {
  WaypointName name;
  int symbol = 0;
  LatLon position;
  float altitude = 0;           ///< Metres; 0 also when it is not known
  std::uint32_t timeStamp = 0;  ///< Seconds since the start of GPS time
  WaypointKind kind = WaypointKind::Plain;

  std::optional<float> KnownAltitude() const {
    return IsKnownAltitude(altitude) ? std::optional(altitude) : std::nullopt;
  }

  bool operator==(const WaypointRecord&) const = default;
};

constexpr std::uint32_t ToTimeStamp(WeekTime time) {
  return static_cast<std::uint32_t>(std::int64_t{time.week} * kSecondsPerWeek +
                                    static_cast<std::int64_t>(time.seconds));
}

}  // namespace plotvista
