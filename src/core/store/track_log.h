#pragma once

#include <array>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "base/flags.h"
#include "base/singleton.h"
#include "core/geodesy/mercator.h"
#include "core/store/bend_detector.h"
#include "core/store/fix_record.h"
#include "core/store/setting_values.h"

// The trail of the unit: a ring of the last positions recorded. Each function takes the global data lock.

namespace plotvista {

inline constexpr int kTrackCapacity = 2000;
/// Points that lie so far apart are not of one way: between them the unit was off, and may have been carried elsewhere.
inline constexpr double kTrackGapSeconds = 4 * 3600;

enum class TrackPointKind : std::int16_t {
  Corner = 0,
  Passing = 1,     ///< On a straight way, for its height or before a long stop, or the end of such a stop
  SavedPlace = 2,  ///< Where a route was made of the track. A corner too, but the next may be close to it.
};

struct TrackPoint {
  WeekTime time;
  float latitude = 0;  ///< Radians
  float longitude = 0;
  float height = 0;  ///< Metres above the ellipsoid
  MercatorPoint mercator;
  TrackPointKind kind = TrackPointKind::Corner;

  LatLon Position() const { return {latitude, longitude}; }
  bool operator==(const TrackPoint&) const = default;
};

struct TrackExtent {
  int head = kTrackCapacity - 1;  ///< The slot of the newest point
  int count = 0;
  float length = 0;  ///< Metres along the points held
};

TrackExtent GetTrackExtent();
/// Nothing for a slot outside the ring.
std::optional<TrackPoint> GetTrackPoint(int slot);
/// Oldest first.
std::vector<TrackPoint> GetTrackPoints();
/// Of these the corners and both ends: the way without its profile.
std::vector<TrackPoint> GetTrackCorners();

/// Records the fix when the track mode asks for it; in the automatic modes, the bend that the fix reveals.
void RecordTrackIfDue(const FixRecord& fix);
/// Records the fix whatever the mode. A full log loses its oldest point.
void AppendTrackPoint(const FixRecord& fix, TrackPointKind kind = TrackPointKind::Corner);
/// The same for a point that a host sends. The unit's own way goes on when no more of them follow.
void AppendSentPoint(const FixRecord& fix);
/// For one that tells nothing new, as from a stop in the host's track: others may follow.
void SkipSentPoint();
/// The same for the place where the user makes a route of the track. It takes over from one made at the same place, and
/// adds nothing to a corner.
void AppendSavedPlace(const FixRecord& fix);
/// Whenever recording ends, and before the way back: the automatic modes wait for a bend, so the straight stretch since
/// the last one is recorded now.
void FinishTrackRecording();
/// The user's choice.
void ChooseTrackMode(TrackMode mode);

/// For whom recording pauses.
enum class TrackPause : std::uint8_t { TrackBack = 1, FeatureLogging = 2 };

/// Switches recording off. The user's choice waits in `setting::TrackModeSaved`, so a save keeps it.
void SuspendTrackRecording(TrackPause pause);
/// Goes on in the mode that the user chose last, once nobody has it pause any more.
void ResumeTrackRecording(Flags<TrackPause> ended);

void ClearTrackLog();

/// The least distance between points in the current mode, metres; 0 when recording is off.
float GetTrackRecordingInterval();

/// Takes over the stored log, or starts an empty one when that is missing or damaged.
void CheckTrackLog(ByteSpan stored);
/// Empty while the simulator runs: after a kill, its track would pass for the user's.
Bytes EncodeTrackLog();

/// The state behind the functions above.
struct TrackLog : Singleton<TrackLog> {
  static constexpr std::size_t kStoredSize = 64024;

  std::array<TrackPoint, kTrackCapacity> ring;
  TrackExtent extent;
  Flags<TrackPause> pauses;
  std::optional<WeekTime> sentAt;  ///< When a host sent a point, until recording goes on

  // The automatic modes
  bool recordedInThisRun = false;
  WeekTime lastTime;
  FixRecord lastSeen;
  BendDetector bends;
};

}  // namespace plotvista
