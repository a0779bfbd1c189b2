#include "tools/sky/rtcm3.h"

#include <algorithm>

#include "base/checksums.h"
#include "tools/sky/sky_view.h"

namespace plotvista::sky {
namespace {

constexpr std::uint8_t kPreamble = 0xD3;
constexpr std::size_t kFrameHeaderSize = 3;
constexpr std::size_t kCrcSize = 3;
constexpr int kL1Observations = 1002;
constexpr int kStationPosition = 1005;
constexpr std::size_t kMostSatellites = 31;

// Units in metres and dB-Hz.
constexpr double kCoordinateUnit = 0.0001;
constexpr double kCodeUnit = 0.02;
constexpr double kCodeModulus = kSpeedOfLight / 1000;
constexpr double kPhaseUnit = 0.0005;
constexpr double kStrengthUnit = 0.25;
constexpr double kLargestPhaseDifference = ((1 << 19) - 1) * kPhaseUnit;

/// The indicator counts 24 steps of 1 s, then 24 of 2 s, and so on.
int LockIndicator(Millis lockTime) {
  constexpr int kStepsPerScale = 24;
  constexpr int kLongest = 127;
  auto seconds = std::chrono::floor<std::chrono::seconds>(lockTime).count();
  int indicator = 0;
  for (int step = 1; seconds >= step && indicator < kLongest; step = 1 << ++indicator / kStepsPerScale) seconds -= step;
  return indicator;
}

/// The body of the intact frame that `bytes` begins with.
std::optional<ByteSpan> FrameBody(ByteSpan bytes) {
  constexpr std::uint16_t kLengthMask = 0x3FF;
  ByteReader in(bytes, ByteOrder::Big);
  if (in.U8() != kPreamble) return std::nullopt;
  const ByteSpan body = in.Take(in.U16() & kLengthMask);
  const std::uint64_t crc = in.Unsigned(kCrcSize);
  if (!in.Ok() || crc != Crc24q(bytes.first(kFrameHeaderSize + body.size()))) return std::nullopt;
  return body;
}

/// The time of a message of GPS observations: 1001 to 1004, or 1071 to 1077.
std::optional<int> ObservationTime(ByteSpan body) {
  constexpr std::size_t kHeaderSize = 7;
  if (body.size() < kHeaderSize) return std::nullopt;
  const std::int64_t type = BitField(body, 0, 12);
  if (!(type >= 1071 && type <= 1077) && !(type >= 1001 && type <= 1004)) return std::nullopt;
  return static_cast<int>(BitField(body, 24, 30));
}

bool IsAfter(int millisecondsOfWeek, Instant time) {
  return std::remainder(millisecondsOfWeek - MillisecondsOfWeek(time), kMillisecondsPerWeek) > 0;
}

}  // namespace

void AppendRtcm3Frame(Bytes& stream, ByteSpan body) {
  ByteWriter out(stream, ByteOrder::Big);
  out.U8(kPreamble);
  out.U16(static_cast<std::uint16_t>(body.size()));
  out.Append(body);
  out.Unsigned(Crc24q(out.Written().last(kFrameHeaderSize + body.size())), kCrcSize);
}

Bytes BaseStationEncoder::Encode(const Epoch& epoch, const Navigation& navigation) {
  locks_.Update(epoch);
  std::vector<SeenSatellite> satellites = SortByElevation(epoch, navigation, antenna_);
  std::erase_if(satellites, [](const SeenSatellite& seen) {
    return seen.observation.l1.code == 0 || seen.observation.l1.phase == 0;
  });
  if (satellites.empty()) return {};
  if (satellites.size() > kMostSatellites) satellites.resize(kMostSatellites);

  BitWriter out;
  out.Put(kL1Observations, 12);
  out.Put(stationId_, 12);
  out.Put(MillisecondsOfWeek(epoch.time), 30);
  out.Put(0, 1);  // No more observations of this epoch follow.
  out.Put(std::ssize(satellites), 5);
  out.Put(0, 4);  // No smoothing.
  for (const SeenSatellite& satellite : satellites) PutSatellite(out, satellite.observation, epoch.time);

  Bytes stream;
  AppendRtcm3Frame(stream, EncodePosition());
  AppendRtcm3Frame(stream, out.Written());
  return stream;
}

Bytes BaseStationEncoder::EncodePosition() const {
  constexpr int kGpsOnly = 0b1000;
  BitWriter out;
  out.Put(kStationPosition, 12);
  out.Put(stationId_, 12);
  out.Put(0, 6);  // ITRF year.
  out.Put(kGpsOnly, 4);
  out.Put(std::llround(antenna_.x / kCoordinateUnit), 38);
  out.Put(0, 2);
  out.Put(std::llround(antenna_.y / kCoordinateUnit), 38);
  out.Put(0, 2);
  out.Put(std::llround(antenna_.z / kCoordinateUnit), 38);
  return out.Written();
}

void BaseStationEncoder::PutSatellite(BitWriter& out, const Observation& observation, Instant time) {
  const Signal& signal = observation.l1;
  const double milliseconds = std::floor(signal.code / kCodeModulus);
  const double codeCount = std::round((signal.code - milliseconds * kCodeModulus) / kCodeUnit);
  const double cyclesFromCode = signal.phase - (milliseconds * kCodeModulus + codeCount * kCodeUnit) / kL1Wavelength;

  std::optional<Arc>& arc = arcs_.at(observation.prn);
  const Instant lockedSince = time - *locks_.LockTime(observation.prn);
  if (!arc || arc->start < lockedSince) arc = Arc{std::round(cyclesFromCode), lockedSince};
  if (std::abs(cyclesFromCode - arc->cycles) * kL1Wavelength > kLargestPhaseDifference) {
    arc = Arc{std::round(cyclesFromCode), time};
  }

  out.Put(observation.prn, 6);
  out.Put(0, 1);  // C/A code.
  out.Put(std::lround(codeCount), 24);
  out.Put(std::lround((cyclesFromCode - arc->cycles) * kL1Wavelength / kPhaseUnit), 20);
  out.Put(LockIndicator(time - arc->start), 7);
  out.Put(std::lround(milliseconds), 8);
  out.Put(std::clamp(std::lround(signal.strength / kStrengthUnit), 0L, 255L), 8);
}

ByteSpan Rtcm3Replay::TakeUntil(Instant time) {
  const ByteSpan rest = ByteSpan(stream_).subspan(position_);
  std::size_t size = 0;
  while (size < rest.size()) {
    const std::optional<ByteSpan> body = FrameBody(rest.subspan(size));
    const std::optional<int> millisecondsOfWeek = body ? ObservationTime(*body) : std::nullopt;
    if (millisecondsOfWeek && IsAfter(*millisecondsOfWeek, time)) break;
    size += body ? kFrameHeaderSize + body->size() + kCrcSize : 1;
  }
  position_ += size;
  return rest.first(size);
}

}  // namespace plotvista::sky
