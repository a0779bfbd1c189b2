#pragma once

#include <optional>

#include "engine/common/numeric/gps_time.h"
#include "engine/common/records/rtk_epoch.h"
#include "engine/corrections/message_store.h"
#include "engine/streams/intake/antenna_calibration.h"

namespace plotvista::engine {

struct BaseCoordinate {
  Vector3 position;  ///< ECEF; of the L1 phase centre, as far as the station has told it.
  int stationId = 0;
  bool replacesNamesake = false;  ///< Until now another station had this id.
};

/// Keeps what the reference station says about itself: where it is, and which antenna it has.
class StationTracker {
 public:
  /// Once it has been silent for longer than `longestSilence` seconds, the station may have been carried elsewhere, and
  /// its coordinate is forgotten.
  explicit StationTracker(int longestSilence, EngineLog log = {})
      : log_(log), longestSilence_(longestSilence), antenna_(log) {}

  /// Takes the messages 1005 and 1006 and the types 3, 22 and 24, of which the later outranks the earlier. True when
  /// they gave a coordinate. A station that sends zeros, as some do while they survey themselves in, has none.
  bool UpdateBaseCoordinate(RTCM30MessageStore& store, GpsTime now);
  /// Takes the messages 1007 and 1008 and the type 23. The antenna counts from its own station's coordinate on, and
  /// until there is another station's. True when it moved the coordinate held.
  bool UpdateAntenna(RTCM30MessageStore& store);
  /// For the time of each epoch of observations.
  void HearAt(GpsTime time);
  /// For each epoch of ranges, as they were received. False while it is in doubt whose they are: two stations send
  /// under one id, or the antenna has been carried elsewhere. When that has not shown for a while, the coordinate is
  /// forgotten.
  bool TrustRanges(const BaseEpoch& received, GpsTime time);
  /// For each epoch whose ranges were reduced, before they confirm the coordinate: every carrier has been lost since
  /// the last one. A station that starts again may count its losses, or its lock times, just as before.
  bool HasStartedAgain(const BaseEpoch& epoch) const;
  /// For each epoch whose ranges were reduced with the coordinate held. False when they show that it is not, or no
  /// longer, that of their antenna; the ranges are then in doubt.
  bool ConfirmCoordinate(const BaseEpoch& epoch, GpsTime time);

  const std::optional<BaseCoordinate>& Coordinate() const { return coordinate_; }
  const AntennaCalibration& Antenna() const { return antenna_; }

 private:
  enum class AntennaPoint { ReferencePoint, PhaseCenter };

  struct AntennaDescriptor {
    int stationId = 0;
    Rtcm3Antenna::Text text;
  };

  void ForgetAfterSilence(GpsTime now);
  void SetCoordinate(BaseCoordinate coordinate, AntennaPoint point);
  void ForgetCoordinate();
  std::optional<BaseCoordinate> TakeType3(RTCM30MessageStore& store);

  EngineLog log_;
  int longestSilence_;
  GpsTime lastHeard_;
  std::optional<BaseCoordinate> coordinate_;
  std::optional<BaseEpoch> lastReceived_;
  std::optional<GpsTime> lastDoubt_;
  bool severalSend_ = false;               ///< The reason for the doubt; else the antenna was carried.
  std::optional<BaseEpoch> lastReduced_;   ///< None since the coordinate was last forgotten.
  std::optional<Vector3> referencePoint_;  ///< Of the antenna, if the coordinate was worked out from it.
  AntennaCalibration antenna_;
  std::optional<int> antennaOwner_;  ///< The station whose antenna it is.
  /// No epoch has shown yet that it is the antenna of the coordinate held, and not of its successor under the same id.
  bool antennaIsNew_ = false;
  std::optional<AntennaDescriptor> newDescriptor_;  ///< Waits for its station's coordinate.
  // Each of these two also serves the other's later arrivals.
  std::optional<Rtcm23Station> type3_;
  std::optional<Rtcm23StationOffsets> type22_;
};

}  // namespace plotvista::engine
