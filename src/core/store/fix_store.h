#pragma once

#include <array>
#include <optional>

#include "base/bytes.h"
#include "base/singleton.h"
#include "core/store/fix_record.h"

// The one shared position of the system. Any thread may call these; each takes the global data lock.

namespace plotvista {

inline constexpr int kRecentFixCount = 21;

/// The newest fix, however old; nothing on a unit that has never had one.
std::optional<FixRecord> GetCurrentFix();
/// Age 0 is the newest fix of this run; the older ones lie `FixHistoryInterval` apart.
std::optional<FixRecord> GetRecentFix(int age);
bool InvalidateRecentFix(int age);
void ClearRecentFixes();
std::optional<VelocityRecord> GetVelocityRecord();
TripStatistics GetTripStatistics();

/// Takes a solution of the engine or the simulator into the current fix, the trip statistics, the track log and the
/// recent fixes.
void ProcessSolutionFix(const FixRecord& fix, const VelocityRecord& velocity);
/// An epoch without a position: only the time of the current fix moves on.
void ProcessNoPosition(WeekTime time);
/// A position typed in by the user. It zeroes both odometers.
void StoreManualFix(FixRecord fix);
/// There is none until the next solution.
void InvalidateVelocity();

/// What is travelled from the last fix to the next does not count.
void InterruptTrip();
/// What is travelled between these two does not count. A reset of the trip odometer does.
void StartSimulatedTrip();
void EndSimulatedTrip();
void ResetTripOdometer();
/// Zeroes the trip's distance, moving time and maximum speed.
void ResetTripComputer();

/// Nothing from a change of target until the next fix.
std::optional<NavigationData> GetNavigationData();
void StoreNavigationData(const NavigationData& data);
void InvalidateNavigationData();

/// As the receiver last reported it.
bool IsExternalAntennaConnected();
void SetExternalAntennaConnected(bool connected);
/// The receiver's channels that are locked on to a satellite.
int GetTrackedSatelliteCount();
void SetTrackedSatelliteCount(int count);
/// The GPS second of week since which the receiver has stood still and averaged its position; nothing while it moves.
std::optional<int> GetStationarySince();
void SetStationarySince(std::optional<int> secondOfWeek);

/// Starts a run from the stored current-fix block, or without a fix when that is missing or damaged.
void CheckFixStore(ByteSpan stored);
Bytes EncodeCurrentFixBlock();

/// The newest fix, and before it one for each interval.
class RecentFixRing {
 public:
  /// With an `interval` of 0 seconds the head stays where the second fix put it.
  void Add(const FixRecord& fix, int interval);
  std::optional<FixRecord>& AtAge(int age) { return slots_[(head_ + kRecentFixCount - age) % kRecentFixCount]; }

 private:
  std::array<std::optional<FixRecord>, kRecentFixCount> slots_;
  int head_ = kRecentFixCount - 1;
  bool keepHead_ = false;  ///< The next fix opens a new slot
};

/// The speed from a running mean of the horizontal velocity.
class SpeedSmoother {
 public:
  float Add(const VelocityRecord& velocity);
  void Restart() { count_ = 0; }

 private:
  int count_ = 0;
  float north_ = 0;
  float east_ = 0;
};

/// Up to where the way has been counted.
struct TripEnd {
  LatLon position;
  double seconds = 0;  ///< Of the GPS week
};

/// The state behind the functions above.
struct FixStore : Singleton<FixStore> {
  static constexpr std::size_t kStoredSize = 128;

  std::optional<FixRecord> current;
  std::optional<VelocityRecord> velocity;
  std::optional<NavigationData> navigation;
  RecentFixRing recent;
  TripStatistics trip;
  std::optional<TripStatistics> realTrip;  ///< While `trip` is a simulated one
  SpeedSmoother smoother;
  std::optional<TripEnd> tripEnd;
  bool externalAntenna = false;
  int trackedSatelliteCount = 0;
  std::optional<int> stationarySince;
};

}  // namespace plotvista
