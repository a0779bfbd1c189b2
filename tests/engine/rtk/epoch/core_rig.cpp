#include "tests/engine/rtk/epoch/core_rig.h"

#include <gtest/gtest.h>

namespace plotvista::engine {
namespace {

constexpr int kLongLocked = 255;

const sky::Signal* SignalOf(const sky::Observation& observation, Band band) {
  if (band == Band::L1) return &observation.l1;
  return observation.l2 ? &*observation.l2 : nullptr;
}

sky::SatelliteState Sender(const sky::Navigation& navigation, const sky::Observation& observation, sky::Instant time) {
  const sky::Ephemeris& ephemeris = *navigation.Find(observation.prn, time);
  const double sent = -observation.l1.code / kSpeedOfLight;
  return sky::ComputeSatellite(ephemeris, time, sent - sky::ComputeSatellite(ephemeris, time, sent).clock);
}

}  // namespace

CoreRig::CoreRig(sky::Enu offset) {
  const sky::Ecef place = sky::PlaceAt(48, 11, 500);
  base = {.track = sky::StandAt(place), .seed = 2};
  rover = {.track = sky::StandAt(sky::Horizon(place).Offset(offset))};
  configuration.main.elevationMask = 10;
  for (const SvIndex sv : kGlonassSatellites) channels_.SetChannel(sv, sv.Offset() % 14 - 7);
}

RtkContext& CoreRig::Context() {
  if (!context_) {
    context_ = std::make_unique<RtkContext>(configuration, log_.Log());
    context_->rtkFilter.glonassChannels = channels_;
    context_->rtkFilter.setAdapt(DynamicsModel::Walking);
    if (sky.ionosphere) context_->klobuchar.Update({sky.ionosphere->alpha, sky.ionosphere->beta});
    context_->BaseCoordinatesChanged(ToVector(base.track(0)));
  }
  return *context_;
}

SvIndex CoreRig::IndexOf(int prn) const {
  const SvIndex gps = *SvIndex::FromGpsPrn(prn);
  return asGlonass.Test(gps) ? SvIndex(GnssSystem::Glonass, gps.Offset()) : gps;
}

double CoreRig::Cycles(SvIndex sv, Band band, const sky::Signal& signal, double metresAdded) const {
  return (signal.phase * kSpeedOfLight / GpsFrequency(band) + metresAdded) * channels_.CyclesPerMetre(sv, band);
}

void CoreRig::AddRover(RoverEpoch& epoch, sky::Instant time, const sky::Navigation& navigation) const {
  const sky::Horizon horizon(sky.TruePosition(rover, time));
  for (const sky::Observation& observation : sky.Observe(rover, time).observations) {
    const auto [position, clock] = Sender(navigation, observation, time);
    const auto [elevation, azimuth] = horizon.LookAt(position);
    RoverSatellite satellite{
        .sv = IndexOf(observation.prn), .azimuth = azimuth, .elevation = elevation, .satPosition = ToVector(position)};
    for (const Band band : kBands) {
      const sky::Signal* const signal = SignalOf(observation, band);
      if (signal == nullptr) continue;
      satellite.signal[band] = {.code = signal->code + clock * kSpeedOfLight,
                                .carrier = Cycles(satellite.sv, band, *signal, clock * kSpeedOfLight),
                                .lockCount = kLongLocked,
                                .snr = static_cast<int>(observation.l1.strength)};
      epoch.sets.code[band].Set(satellite.sv);
    }
    epoch.satellites.Add(satellite);
  }
  epoch.sets.carrier = epoch.sets.code;
}

void CoreRig::AddBase(BaseEpoch& epoch, sky::Instant time, const sky::Navigation& navigation) const {
  const Vector3 antenna = ToVector(sky.TruePosition(base, time));
  for (const sky::Observation& observation : sky.Observe(base, time).observations) {
    const auto [position, clock] = Sender(navigation, observation, time);
    const double computed =
        Distance(ToVector(position), antenna) + SagnacTerm(ToVector(position), antenna) - clock * kSpeedOfLight;
    BaseSatellite satellite{.sv = IndexOf(observation.prn)};
    for (const Band band : kBands) {
      const sky::Signal* const signal = SignalOf(observation, band);
      if (signal == nullptr) continue;
      satellite.signal[band] = {signal->code - computed, Cycles(satellite.sv, band, *signal, -computed)};
      epoch.sets.code[band].Set(satellite.sv);
    }
    epoch.satellites.Add(satellite);
  }
  epoch.sets.carrier = epoch.sets.code;
}

RtkEpoch CoreRig::Pair() const {
  const sky::Instant time = sky.start + elapsed_;
  const sky::Navigation navigation = sky.Broadcast(time);
  RtkEpoch pair;
  pair.base.time = pair.rover.time = sky::MillisecondsOfWeek(time);
  AddRover(pair.rover, time, navigation);
  AddBase(pair.base, time, navigation);
  if (tamper) tamper(pair);
  return pair;
}

CoreRig::Outcome CoreRig::Run(int epochs) {
  for (int i = 0; i < epochs; ++i, Skip(1)) {
    const RtkEpochResult result = processRtkEpoch(Context(), Pair());
    outcomes.push_back({result, Distance(Context().basePosition.frame.origin + result.baseline, TruePosition())});
  }
  return outcomes.back();
}

int CoreRig::RunUntilFixed() {
  constexpr int kPatience = 120;
  for (int epochs = 1; epochs <= kPatience; ++epochs) {
    if (Run().status == RtkStatus::Fixed) return epochs;
  }
  ADD_FAILURE() << "no fix";
  return kPatience;
}

std::vector<SvIndex> CoreRig::Highest() const {
  const RoverEpoch epoch = Pair().rover;
  std::vector<SvIndex> satellites(epoch.sets.code.l1.begin(), epoch.sets.code.l1.end());
  std::ranges::sort(satellites, std::greater(), [&](SvIndex sv) { return epoch.satellites[sv].elevation; });
  return satellites;
}

std::string CoreRig::TakeLog() {
  const std::string all = log_.Text();
  return all.substr(std::exchange(logTaken_, all.size()));
}

}  // namespace plotvista::engine
