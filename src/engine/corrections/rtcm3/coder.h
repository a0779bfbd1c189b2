#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "base/bytes.h"
#include "engine/common/log/engine_log.h"
#include "engine/corrections/bits/bit_fields.h"
#include "engine/corrections/rtcm3/gpp_epoch.h"
#include "engine/corrections/rtcm3/messages.h"

namespace plotvista::engine {

/// How often each of the messages 1001 to 1008 is sent: at the epochs whose whole second of week is a multiple of the
/// interval in seconds.
struct Rtcm3Intervals {
  static constexpr int kNever = 0;
  static constexpr int kEveryEpoch = 99;

  std::array<int, rtcm3::kAntennaWithSerial - rtcm3::kGpsL1 + 1> seconds{};

  constexpr int& operator[](int number) { return seconds[number - rtcm3::kGpsL1]; }
  constexpr int operator[](int number) const { return seconds[number - rtcm3::kGpsL1]; }
};

/// Turns the epochs of a base station into framed RTCM 3.0 messages. It starts terminated, with nothing due.
class RTCM30Coder {
 public:
  static constexpr int kDefaultStationId = 4095;
  /// The most that one epoch gives.
  static constexpr std::size_t kMaxEpochSize = 1032;

  explicit RTCM30Coder(EngineLog log = {});

  void SetActivated();
  void SetTerminated();

  void SetAdditionalSettings(const Rtcm3Intervals& intervals);
  // After any of these three, the station and antenna messages go out ahead of the next observations, whenever they are
  // due, and again for some epochs, as the radio may lose them: a rover that takes the station to be where it was
  // before is wrong by as much.

  /// `position` is the antenna's, ECEF; the height above the marker, in metres, is only for information. While the
  /// position is all 0, messages 1005 and 1006 are left out.
  void SetPosition(const Vector3& position, double antennaHeight);
  bool HasPosition() const { return position_.x != 0 || position_.y != 0; }
  /// The first 31 characters of each are sent.
  void SetAntenna(std::string_view descriptor, std::string_view serialNumber);
  /// Only takes 0 to 4094.
  void SetStationId(int id);

  /// Writes the messages that are due, as many as fit, and returns their size. GLONASS satellites are not sent.
  std::size_t Encode(const GppEpoch& epoch, MutableByteSpan out);

 private:
  /// The whole cycles that are taken out of a carrier so that it lies near the pseudorange and fits its field.
  struct Continuity {
    std::optional<int> resetCount;  ///< Of the arc that the offset belongs to.
    double cycleOffset = 0;
    std::int64_t lockMsAtOffset = 0;  ///< The arc's age when the offset was first sent.
  };

  static Rtcm3Signal BuildSignal(const GppObservable& observable, double wavelength, double sentPseudorange,
                                 Continuity& continuity);

  bool IsDue(int number, WeekMs time) const;
  /// Writes nothing for a message that has to be left out.
  void WriteBody(BitWriter& out, int number, const GppEpoch& epoch);
  Rtcm3Observations BuildObservations(int number, const GppEpoch& epoch);
  Rtcm3Satellite buildL1L2Entry(int id, const GppSatellite& satellite);
  Rtcm3Station fillStationBlock(int number) const;

  EngineLog log_;
  bool terminated_ = true;
  Rtcm3Intervals intervals_;
  int stationId_ = kDefaultStationId;
  int announcementsLeft_ = 0;
  Vector3 position_;
  double antennaHeight_ = 0;
  Rtcm3Antenna::Text descriptor_;
  Rtcm3Antenna::Text serialNumber_;
  SvArray<PerBand<Continuity>> continuity_;
};

}  // namespace plotvista::engine
