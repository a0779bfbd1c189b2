#pragma once

#include <optional>

#include "engine/common/numeric/gps_time.h"
#include "engine/common/records/rtk_epoch.h"
#include "engine/corrections/message_store.h"
#include "engine/streams/intake/antenna_calibration.h"

// What a rover knows of its base station
//
// A station may correct its position, start again, be set up elsewhere, or be replaced by another one with its ID. It
// says nothing of that, but it shows in what it sends next.
//
//   known             what arrives                                       what then holds
//   -----------------------------------------------------------------------------------------------------------------
//   nothing           a position                                         that, and the antenna told ahead of it
//   a position        one within 10 m                                    the new one, and the same antenna
//                     one farther away, or of another ID                 as if nothing had been known
//                     the antenna, after its reference point             the phase centre of that antenna
//                     zeros, or nothing for longer than "Max data hole"  nothing
//   a phase centre    the reference point below it, without an antenna   the phase centre
//   ranges            some in which no carrier goes on                   all have been lost
//                     the same after more than 5 s without any           it has started again
//                     some that were measured elsewhere                  it was carried
//                     others, measured elsewhere at the same time        several stations have its ID
//
// After each of the last three its ranges are in doubt, and none are used:
//
//   the station       until it tells                                     or else
//   -----------------------------------------------------------------------------------------------------------------
//   started again     any position, maybe just before the ranges         for 30 s; then it is where it was
//   was carried       one at least 5 m away                              for 10 s; then nothing is known
//   is one of several                                                    for 10 s after the last; then nothing is known

namespace plotvista::engine {

struct BaseCoordinate {
  Vector3 position;  ///< ECEF; of the L1 phase centre, as far as the station has told it.
  int stationId = 0;
};

enum class CoordinateUpdate {
  None,
  Told,
  Replaced,  ///< Until now another station had this ID.
};

/// Keeps what the reference station says about itself, by the tables above.
class StationTracker {
 public:
  /// `longestSilence` is "Max data hole", in seconds.
  explicit StationTracker(int longestSilence, EngineLog log = {})
      : log_(log), longestSilence_(longestSilence), antenna_(log) {}

  // `now` is the rover's time, at which something arrives.

  /// Takes the messages 1005 and 1006 and the types 3, 22 and 24, of which the later outranks the earlier.
  CoordinateUpdate UpdateBaseCoordinate(RTCM30MessageStore& store, GpsTime now);
  /// Takes the messages 1007 and 1008 and the type 23. True when the antenna moved the coordinate held.
  bool UpdateAntenna(RTCM30MessageStore& store);
  /// For the time of each epoch of observations.
  void HearAt(GpsTime time);
  /// For each epoch of ranges, as they were received. False while they do not belong to the coordinate held.
  bool TrustRanges(const BaseEpoch& received, GpsTime now);
  /// With which the last epoch of ranges was reduced; that of the coordinate held when there was none.
  Vector3 LastPosition() const;
  /// For each epoch of ranges, reduced with the last position: a new one alone loses no carrier. True when all are
  /// lost, though the station may count its losses, or its lock times, just as before.
  bool NoticeRestart(const BaseEpoch& epoch, GpsTime now);
  /// For each epoch of ranges, reduced with the coordinate held. False when they are in doubt.
  bool ConfirmCoordinate(const BaseEpoch& epoch, GpsTime now);

  const std::optional<BaseCoordinate>& Coordinate() const { return coordinate_; }
  const AntennaCalibration& Antenna() const { return antenna_; }

 private:
  enum class AntennaPoint { ReferencePoint, PhaseCenter };

  /// A row of the second table.
  struct Doubt {
    double wayToEnd;  ///< Metres from the coordinate held to one that ends the doubt.
    int longest;      ///< Seconds.
    bool forgets;     ///< After these, the coordinate held.
  };
  static const Doubt kStartedAgain, kCarried, kSeveralSend;

  struct AnnouncedAntenna {
    int stationId;
    AntennaCalibration calibration;
  };

  void ForgetAfterSilence(GpsTime now);
  CoordinateUpdate SetCoordinate(BaseCoordinate coordinate, AntennaPoint point);
  void ForgetCoordinate();
  std::optional<BaseCoordinate> TakeType3(RTCM30MessageStore& store);
  void BeginDoubt(const Doubt& doubt, GpsTime now);

  EngineLog log_;
  int longestSilence_;
  GpsTime lastHeard_;
  std::optional<BaseCoordinate> coordinate_;
  GpsTime coordinateToldAt_;
  std::optional<Vector3> referencePoint_;  ///< Of the antenna, if the coordinate was worked out from it.
  AntennaCalibration antenna_;
  /// Told since the last ranges, and so perhaps by the station that tells its coordinate next.
  std::optional<AnnouncedAntenna> announcedAntenna_;
  const Doubt* doubt_ = nullptr;
  GpsTime doubtSince_;
  std::optional<BaseEpoch> lastReceived_;
  std::optional<BaseEpoch> lastReduced_;  ///< Of the station whose coordinate is held.
  // Each of these two also serves the other's later arrivals.
  std::optional<Rtcm23Station> type3_;
  std::optional<Rtcm23StationOffsets> type22_;
};

}  // namespace plotvista::engine
