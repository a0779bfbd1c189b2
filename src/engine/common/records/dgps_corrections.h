#pragma once

#include <array>
#include <mutex>
#include <optional>

#include "base/bounded_vector.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/satellites.h"
#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

struct DgpsCorrection {
  SvNumber number;
  double metres = 0;  ///< To add to the pseudorange.
  int issue = 0;      ///< Of the ephemeris that the station used.
};

/// The corrections of one message.
struct DgpsCorrectionSet {
  static constexpr int kMaxSatellites = 14;

  GpsTime time;
  int stationId = 0;
  std::optional<Vector3> basePosition;  ///< That they were made with; else the reference's serves.
  BoundedVector<DgpsCorrection, kMaxSatellites> corrections;
};

/// The corrections that serve one rover epoch.
struct DgpsSelection {
  static constexpr int kMaxSets = 4;

  int stationId = 0;
  double age = 0;                       ///< Of the newest set used, seconds.
  std::optional<Vector3> basePosition;  ///< Nothing when the coordinates held are another station's.
  /// Corrections made from base observations contain the satellites' group delays; those of RTCM 2.3 do not.
  bool containsGroupDelay = false;
  BoundedVector<DgpsCorrection, kMaxSets * DgpsCorrectionSet::kMaxSatellites> corrections;  ///< Newest first.

  /// The satellite's newest correction, or null.
  const DgpsCorrection* Find(SvNumber number) const;
};

/// The latest differential corrections: written by the correction decoder, read by the position filter, under a lock
/// of its own.
class DgpsCorrections {
 public:
  static constexpr double kMaxAgeSeconds = 120;

  /// Drops all sets, but not the reference.
  void Clear();
  void SetReference(const Vector3& position, int stationId);
  /// The full set of an RTCM 2.3 type 1 message.
  void AddType1(const DgpsCorrectionSet& set);
  /// The set made from a base epoch.
  void AddType1a(const DgpsCorrectionSet& set);
  /// The partial set of an RTCM 2.3 type 9 message. The last four are kept.
  void AddType9(const DgpsCorrectionSet& set);

  /// The first of these that is young enough: the type 1a set, the type 1 set, the type 9 sets of one station.
  std::optional<DgpsSelection> GetDgpsCorrections(GpsTime time) const;

 private:
  DgpsSelection SelectionOf(const DgpsCorrectionSet& set, GpsTime time) const;

  mutable std::mutex mutex_;
  Vector3 referencePosition_;
  std::optional<int> referenceId_;
  DgpsCorrectionSet type1_;
  DgpsCorrectionSet type1a_;
  std::array<DgpsCorrectionSet, DgpsSelection::kMaxSets> type9_;  ///< Newest first.
};

}  // namespace plotvista::engine
