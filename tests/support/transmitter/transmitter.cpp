#include "tests/support/transmitter/transmitter.h"

#include <algorithm>
#include <span>

namespace plotvista::test {
namespace {

constexpr const char* kAntennaName = "TPSLEGANT3_UHF";
constexpr std::size_t kMostSatellites2 = 14;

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
  const Bytes observations = !habits_.rtcm2        ? Observations3(epoch, navigation)
                             : habits_.corrections ? Corrections2(epoch, navigation, position)
                                                   : Observations2(epoch);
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
  constexpr double kPhaseRollover = 1 << 24;
  BitFields phases = Rtcm23Encoder::MeasurementTime(sky::MillisecondsOfWeek(epoch.time) % 600 * 1000);
  BitFields ranges = phases;
  for (std::size_t i = 0; i < std::min(epoch.observations.size(), kMostSatellites2); ++i) {
    const auto& [prn, l1, l2] = epoch.observations[i];
    const int slips = CountSlips(epoch.observations[i]);
    phases = phases + Rtcm23Encoder::CarrierPhase(prn, std::remainder(-l1.phase, kPhaseRollover), slips);
    ranges = ranges + Rtcm23Encoder::Pseudorange(prn, l1.code);
  }
  rtcm2_.Add(Header2(18, epoch.time), phases);
  rtcm2_.Add(Header2(19, epoch.time), ranges);
  return rtcm2_.TakeStream();
}

/// Computed minus measured. The station takes out its own clock, as the fields are short.
Bytes Transmitter::Corrections2(const sky::Epoch& epoch, const sky::Navigation& navigation, sky::Ecef position) {
  const std::span seen = std::span(epoch.observations).first(std::min(epoch.observations.size(), kMostSatellites2));
  double clock = 0;
  const auto compute = [&](const sky::Ephemeris& orbit) {
    const sky::SatelliteState sender = sky::ComputeSender(orbit, position, epoch.time, -clock);
    return sky::Length(sender.position - position) + sky::kSpeedOfLight * (clock - sender.clock);
  };
  for (int round = 0; round < 2; ++round) {
    double sum = 0;
    for (const auto& [prn, l1, l2] : seen) sum += l1.code - compute(*navigation.Find(prn, epoch.time));
    clock += sum / static_cast<double>(seen.size()) / sky::kSpeedOfLight;
  }

  BitFields carriers = Rtcm23Encoder::MeasurementTime(sky::MillisecondsOfWeek(epoch.time) % 600 * 1000);
  BitFields codes = carriers;
  for (const sky::Observation& observation : seen) {
    const sky::Ephemeris& orbit = *navigation.Find(observation.prn, epoch.time);
    const double range = compute(orbit);
    const double cycles = range / sky::kL1Wavelength - observation.l1.phase;
    const BitFields satellite{{0, 3}, {observation.prn, 5}};
    const int slips = CountSlips(observation);
    carriers = carriers + satellite + BitFields{{0, 3}, {slips, 5}, {orbit.iode, 8}, {std::llround(cycles * 256), 24}};
    const auto steps = std::llround((range - observation.l1.code) / 0.02);
    codes = codes + satellite + BitFields{{0, 8}, {orbit.iode, 8}, {steps, 16}, {0, 8}};
  }
  rtcm2_.Add(Header2(20, epoch.time), carriers);
  rtcm2_.Add(Header2(21, epoch.time), codes);
  return rtcm2_.TakeStream();
}

/// Modulo 32, as RTCM 2.3 tells them.
int Transmitter::CountSlips(const sky::Observation& observation) {
  std::optional<int>& slips = slips_.at(observation.prn);
  slips = slips ? *slips + observation.l1.lossOfLock : 0;
  return *slips % 32;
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
