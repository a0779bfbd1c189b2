#pragma once

#include <array>

#include "tests/support/rtcm/rtcm_streams.h"
#include "tools/sky/rtcm3.h"

namespace plotvista::test {

/// A base station's output in RTCM 3 (1002, 1005 and 1008) or RTCM 2.3 (18 and 19, or 20 and 21; 3 and 22, or 24; 23).
class Transmitter {
 public:
  struct Habits {
    bool rtcm2 = false;
    bool corrections = false;  ///< types 20 and 21 in place of 18 and 19
    int stationId = 17;
    int positionEvery = 1;  ///< seconds, whenever it was switched on
    /// Seconds; 0 for never. Then the position that it sends is the phase centre, else the antenna's reference point.
    int antennaEvery = 0;
    bool positionLast = false;  ///< after the observations
  };

  /// Metres above the reference point. Its variation with the elevation is below a millimetre.
  static constexpr double kPhaseCentre = 0.0953;

  explicit Transmitter(const Habits& habits) : habits_(habits), rtcm3_({}, habits.stationId) {}

  /// Takes every epoch that it sends, in order, with its second of the day. `position` is what the station takes for
  /// its own.
  Bytes Send(int second, const sky::Epoch& epoch, const sky::Navigation& navigation, sky::Ecef position);
  /// The last call sent the position.
  bool SentPosition() const { return sentPosition_; }
  /// From now on every carrier counts as newly held. To be called when it is switched on.
  void Start(sky::Instant time) { rtcm3_.Encode({.time = time}, {}); }

 private:
  static constexpr std::size_t kPositionFrameSize = 25;  // That of 1005, with which the encoder begins.

  Bytes Observations3(const sky::Epoch& epoch, const sky::Navigation& navigation);
  Bytes Observations2(const sky::Epoch& epoch);
  Bytes Corrections2(const sky::Epoch& epoch, const sky::Navigation& navigation, sky::Ecef position);
  int CountSlips(const sky::Observation& observation);
  Bytes Position3(sky::Ecef position) const;
  Bytes Position2(sky::Instant time, sky::Ecef position);
  Bytes Antenna(sky::Instant time);
  engine::Rtcm23Header Header2(int type, sky::Instant time) const;

  const Habits habits_;
  bool sentPosition_ = false;
  sky::BaseStationEncoder rtcm3_;
  Rtcm23Encoder rtcm2_;
  std::array<std::optional<int>, sky::kGpsSatelliteCount + 1> slips_;  // by PRN, since it was switched on
};

}  // namespace plotvista::test
