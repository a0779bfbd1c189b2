#include "tests/support/transmitter/transmitter.h"

#include <algorithm>

namespace plotvista::test {
namespace {

constexpr const char* kAntennaName = "TPSLEGANT3_UHF";

bool IsTurn(int second, int every) { return every > 0 && second % every == 0; }

sky::Ecef ReferencePoint(sky::Ecef phaseCentre) {
  return sky::Horizon(phaseCentre).Offset({0, 0, -Transmitter::kPhaseCentre});
}

}  // namespace

Bytes Transmitter::Send(int second, const sky::Epoch& epoch, const sky::Navigation& navigation, sky::Ecef position) {
  sentPosition_ = IsTurn(second, habits_.positionEvery);
  const bool withAntenna = IsTurn(second, habits_.antennaEvery);

  Bytes station;
  if (withAntenna) station = Antenna(epoch.time);
  const sky::Ecef sent = habits_.antennaEvery > 0 ? ReferencePoint(position) : position;
  if (sentPosition_) station = Join({station, habits_.rtcm2 ? Position2(epoch.time, sent) : Position3(sent)});
  const Bytes observations = habits_.rtcm2 ? Observations2(epoch) : Observations3(epoch, navigation);
  return habits_.positionLast ? Join({observations, station}) : Join({station, observations});
}

Bytes Transmitter::Observations3(const sky::Epoch& epoch, const sky::Navigation& navigation) {
  const Bytes all = rtcm3_.Encode(epoch, navigation);
  return all.empty() ? all : Bytes(all.begin() + kPositionFrameSize, all.end());
}

Bytes Transmitter::Position3(sky::Ecef position) const {
  return Rtcm3FrameOf(engine::Rtcm3Station{.number = engine::rtcm3::kStation,
                                           .stationId = habits_.stationId,
                                           .gps = true,
                                           .position = {position.x, position.y, position.z}});
}

Bytes Transmitter::Observations2(const sky::Epoch& epoch) {
  constexpr std::size_t kMostSatellites = 14;
  constexpr double kPhaseRollover = 1 << 24;
  BitFields phases = Rtcm23Encoder::MeasurementTime(sky::MillisecondsOfWeek(epoch.time) % 600 * 1000);
  BitFields ranges = phases;
  for (std::size_t i = 0; i < std::min(epoch.observations.size(), kMostSatellites); ++i) {
    const auto& [prn, l1, l2] = epoch.observations[i];
    std::optional<int>& slips = slips_.at(prn);
    slips = slips ? *slips + l1.lossOfLock : 0;
    phases = phases + Rtcm23Encoder::CarrierPhase(prn, std::remainder(-l1.phase, kPhaseRollover), *slips % 32);
    ranges = ranges + Rtcm23Encoder::Pseudorange(prn, l1.code);
  }
  rtcm2_.Add(Header2(18, epoch.time), phases);
  rtcm2_.Add(Header2(19, epoch.time), ranges);
  return rtcm2_.TakeStream();
}

Bytes Transmitter::Position2(sky::Instant time, sky::Ecef position) {
  if (habits_.antennaEvery > 0) {
    constexpr double kUnit = 0.0001;
    const auto coordinate = [](double metres) { return BitField{std::llround(metres / kUnit), 38}; };
    rtcm2_.Add(Header2(24, time),
               {coordinate(position.x), {0, 2}, coordinate(position.y), {0, 2}, coordinate(position.z), {0, 2}});
    return rtcm2_.TakeStream();
  }
  // Type 3 has it to the centimetre, and type 22 the rest.
  constexpr double kCentimetre = 0.01;
  const auto whole = [](double metres) { return std::llround(metres / kCentimetre); };
  const auto rest = [&](double metres) {
    return BitField{std::llround((metres / kCentimetre - static_cast<double>(whole(metres))) * 256), 8};
  };
  rtcm2_.Add(Header2(3, time), {{whole(position.x), 32}, {whole(position.y), 32}, {whole(position.z), 32}});
  rtcm2_.Add(Header2(22, time), {rest(position.x), rest(position.y), rest(position.z)});
  return rtcm2_.TakeStream();
}

Bytes Transmitter::Antenna(sky::Instant time) {
  const std::string_view name = kAntennaName;
  if (!habits_.rtcm2) return Rtcm3FrameOf(engine::Rtcm3Antenna{1008, habits_.stationId, name});
  rtcm2_.Add(Header2(23, time), BitFields{{0b010, 3}, {std::ssize(name), 5}} + TextFields(name) + BitFields{{0, 8}});
  return rtcm2_.TakeStream();
}

engine::Rtcm23Header Transmitter::Header2(int type, sky::Instant time) const {
  return {.type = type, .stationId = habits_.stationId, .zCount = sky::MillisecondsOfWeek(time) % 3600000 / 600 * 0.6};
}

}  // namespace plotvista::test
