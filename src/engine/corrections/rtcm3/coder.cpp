#include "engine/corrections/rtcm3/coder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/corrections/rtcm3/fields.h"
#include "engine/corrections/rtcm3/lock_time.h"
#include "engine/corrections/rtcm3/message_writer.h"
#include "engine/corrections/rtcm3/transport.h"

namespace plotvista::engine {
namespace {

using namespace rtcm3;

constexpr int kItrfYear = 22;
constexpr int kSmoothingInterval = 6;
constexpr int kL2DirectPCode = 1;
/// Epochs of observations that a new station goes ahead of.
constexpr int kAnnouncements = 15;

std::optional<int> SatelliteIdOf(SvNumber number) {
  if (number.IsGlonass()) return std::nullopt;
  const int id = number.IsGps() ? number.Value() : kFirstSbasId + number.Offset();
  return id < 1 << kSatelliteIdBits ? std::optional(id) : std::nullopt;
}

/// The value that the pseudorange field will carry.
double RoundPseudorange(double metres) {
  const double steps = std::round(metres / kGpsPseudorange.unit);
  return (steps == kNoPseudorange ? steps + 1 : steps) * kGpsPseudorange.unit;
}

}  // namespace

RTCM30Coder::RTCM30Coder(EngineLog log) : log_(log) { SetTerminated(); }

void RTCM30Coder::SetActivated() {
  log_.EngineLogRtcm("RTCM30Coder::Activated\n");
  terminated_ = false;
}

void RTCM30Coder::SetTerminated() {
  log_.EngineLogRtcm("RTCM30Coder::Terminated\n");
  terminated_ = true;
}

void RTCM30Coder::SetAdditionalSettings(const Rtcm3Intervals& intervals) {
  intervals_ = intervals;
  const auto of = [&](int number) { return static_cast<double>(intervals[number]); };
  log_.EngineLogRtcm("RTCM30Coder::SetAdditionalSettings: \n");
  // In two halves, because the whole is longer than a log line may be.
  log_.EngineLogRtcm("1001(%f), 1002(%f),1003(%f), 1004(%f), ", of(kGpsL1), of(kGpsL1Extended), of(kGpsL1L2),
                     of(kGpsL1L2Extended));
  log_.EngineLogRtcm("1005(%f), 1006(%f), 1007(%f), 1008(%f)", of(kStation), of(kStationWithHeight), of(kAntenna),
                     of(kAntennaWithSerial));
}

void RTCM30Coder::SetPosition(const Vector3& position, double antennaHeight) {
  position_ = position;
  antennaHeight_ = antennaHeight;
  announcementsLeft_ = kAnnouncements;
}

void RTCM30Coder::SetAntenna(std::string_view descriptor, std::string_view serialNumber) {
  descriptor_ = descriptor;
  serialNumber_ = serialNumber;
  announcementsLeft_ = kAnnouncements;
}

void RTCM30Coder::SetStationId(int id) {
  if (id >= 0 && id < kDefaultStationId) stationId_ = id;
  announcementsLeft_ = kAnnouncements;
}

std::size_t RTCM30Coder::Encode(const GppEpoch& epoch, MutableByteSpan out) {
  if (terminated_) return 0;
  const MutableByteSpan room = out.first(std::min(out.size(), kMaxEpochSize));
  std::size_t used = 0;
  const auto write = [&](int number) {
    std::array<std::uint8_t, RTCM30Transport::kMaxBodySize> buffer;
    BitWriter body(buffer);
    WriteBody(body, number, epoch);
    if (!body.Written().empty()) used += RTCM30Transport::PackMsg(body.Written(), room.subspan(used), log_);
  };

  const auto isDue = [&](int number) { return IsDue(number, ToWeekMs(epoch.time)); };
  const bool observed = isDue(kGpsL1) || isDue(kGpsL1Extended) || isDue(kGpsL1L2) || isDue(kGpsL1L2Extended);
  const bool announce = HasPosition() && observed && announcementsLeft_ > 0;
  if (announce) --announcementsLeft_;
  for (int number = kStation; announce && number <= kAntennaWithSerial; ++number) {
    if (intervals_[number] != Rtcm3Intervals::kNever) write(number);
  }
  for (int number = kGpsL1; number <= kAntennaWithSerial; ++number) {
    const bool alreadySent = announce && number >= kStation;
    if (!alreadySent && isDue(number)) write(number);
  }
  return used;
}

bool RTCM30Coder::IsDue(int number, WeekMs time) const {
  const int interval = intervals_[number];
  if (interval == Rtcm3Intervals::kNever) return false;
  return interval == Rtcm3Intervals::kEveryEpoch || static_cast<int>(time / 1000) % interval == 0;
}

void RTCM30Coder::WriteBody(BitWriter& out, int number, const GppEpoch& epoch) {
  if (number <= kGpsL1L2Extended) {
    WriteRtcm3Message(out, BuildObservations(number, epoch));
  } else if (number >= kAntenna) {
    WriteRtcm3Message(
        out, Rtcm3Antenna{
                 .number = number, .stationId = stationId_, .descriptor = descriptor_, .serialNumber = serialNumber_});
  } else if (!position_.IsZero()) {
    WriteRtcm3Message(out, fillStationBlock(number));
  }
}

Rtcm3Observations RTCM30Coder::BuildObservations(int number, const GppEpoch& epoch) {
  Rtcm3Observations message{.number = number,
                            .stationId = stationId_,
                            .timeMs = ToWeekMs(epoch.time),
                            .smoothingInterval = kSmoothingInterval};
  for (const GppSatellite& satellite : epoch.satellites) {
    if (const auto id = SatelliteIdOf(satellite.number)) message.satellites.push_back(buildL1L2Entry(*id, satellite));
  }
  return message;
}

Rtcm3Satellite RTCM30Coder::buildL1L2Entry(int id, const GppSatellite& satellite) {
  const auto& [l1, l2] = satellite.observables;
  const double lightMilliseconds = std::floor(l1.Pseudorange() / kMetresPerMillisecond);
  const double rest = RoundPseudorange(l1.Pseudorange() - lightMilliseconds * kMetresPerMillisecond);
  const double sent = lightMilliseconds * kMetresPerMillisecond + rest;

  PerBand<Continuity>& continuity = continuity_[ToSvIndex(satellite.number)];
  Rtcm3Satellite entry{.id = id,
                       .pseudorange = rest,
                       .lightMilliseconds = static_cast<int>(std::llround(lightMilliseconds)),
                       .l1 = BuildSignal(l1, kL1Wavelength, sent, continuity.l1),
                       .l2 = BuildSignal(l2, kL2Wavelength, sent, continuity.l2)};
  entry.l2.codeIndicator = kL2DirectPCode;
  if (sent != 0 && l2.Pseudorange() != 0) entry.l2MinusL1Pseudorange = l2.Pseudorange() - sent;
  return entry;
}

Rtcm3Signal RTCM30Coder::BuildSignal(const GppObservable& observable, double wavelength, double sentPseudorange,
                                     Continuity& continuity) {
  const bool hasPhase = observable.carrierPhase != 0 && observable.Pseudorange() != 0 && sentPseudorange != 0;
  const auto difference = [&] {
    return (observable.carrierPhase - continuity.cycleOffset) * wavelength - sentPseudorange;
  };

  const bool isNewArc = continuity.resetCount != observable.resetCount;
  if (hasPhase && (isNewArc || std::abs(difference()) > kPhaserange.LargestSigned())) {
    // To a rover a new offset is a cycle slip. Some notice it only by a lock time that falls, so that has to start
    // again with this message, and not with the arc.
    continuity = {.resetCount = observable.resetCount,
                  .cycleOffset = std::round(observable.carrierPhase - observable.Pseudorange() / wavelength),
                  .lockMsAtOffset = observable.lockMs};
  }

  const std::int64_t lockMs = hasPhase ? observable.lockMs - continuity.lockMsAtOffset : 0;
  return {.phaserangeMinusPseudorange = hasPhase ? std::optional(difference()) : std::nullopt,
          .lock = lockTimeIndicator(static_cast<int>(lockMs / 1000)),
          .cnr = static_cast<double>(observable.snr)};
}

Rtcm3Station RTCM30Coder::fillStationBlock(int number) const {
  return {.number = number,
          .stationId = stationId_,
          .itrfYear = kItrfYear,
          .gps = true,
          .position = position_,
          .antennaHeight = antennaHeight_};
}

}  // namespace plotvista::engine
