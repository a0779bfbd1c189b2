#include "tools/sky/simulated_sky.h"

#include <algorithm>

#include "tools/sky/atmosphere.h"
#include "tools/sky/constellation.h"
#include "tools/sky/orbit_arc.h"
#include "tools/sky/seeded_noise.h"

namespace plotvista::sky {
namespace {

/// Keeps the random numbers of different purposes apart.
enum Purpose { kClock, kAmbiguity, kMultipath, kWhiteNoise, kBroadcast };

struct Band {
  int number;
  double wavelength;
  double dispersion;  // of the ionosphere and the group delay, against L1
  double weakening;   // dB against L1
};

constexpr Band kL1{1, kL1Wavelength, 1, 0};
constexpr Band kL2{2, kL2Wavelength, (kL1Frequency / kL2Frequency) * (kL1Frequency / kL2Frequency), 3};

/// Rates are taken over this many seconds to either side.
constexpr double kRateStep = 0.05;

/// What the signals of one satellite share, in metres and m/s.
struct Path {
  int prn;
  double elevation;
  double range;  // with both clocks and the troposphere
  double rangeRate;
  double ionosphere;  // on L1
  double groupDelay;  // on L1
};

double SumOfErrors(const std::vector<RangeError>& errors, int prn, Millis elapsed) {
  double sum = 0;
  for (const RangeError& error : errors) sum += error.span.Covers(prn, elapsed) ? error.metres : 0;
  return sum;
}

/// One station at one epoch.
class Observer {
 public:
  Observer(const SimulatedSky& sky, const Station& station, Instant time)
      : sky_(sky),
        station_(station),
        time_(time),
        elapsed_(time - sky.start),
        clock_(FreeClock() + ClockJumps(false) + ClockJumps(true)),
        antenna_(AntennaAt(0)),
        velocity_((AntennaAt(kRateStep) - AntennaAt(-kRateStep)) * (0.5 / kRateStep)),
        horizon_(antenna_) {}

  Epoch Observe() const {
    Epoch epoch{.time = time_, .position = antenna_ + station_.positionError, .velocity = velocity_};
    for (int prn = 1; prn <= kSimulatedSatelliteCount; ++prn) {
      const auto blocks = [&](const Span& outage) { return outage.Covers(prn, elapsed_); };
      if (std::ranges::any_of(station_.faults.outages, blocks)) continue;
      const std::optional<Path> path = Trace(OrbitArc::At(prn, time_));
      if (!path) continue;
      Observation& observation = epoch.observations.emplace_back(Observation{prn, Measure(*path, kL1)});
      if (station_.dualFrequency) observation.l2 = Measure(*path, kL2);
      AddSlips(observation);
    }
    return epoch;
  }

 private:
  double FreeClock() const {
    constexpr double kLargestStartOffset = 1e-4;
    constexpr double kStep = 1e-3;
    return SeededNoise{station_.seed, kClock}.Within(kLargestStartOffset) +
           std::remainder(station_.clockDrift * InSeconds(elapsed_), kStep);
  }

  double ClockJumps(bool codeOnly) const {
    double sum = 0;
    for (const ClockJump& jump : station_.faults.clockJumps) {
      if (jump.at <= elapsed_ && jump.codeOnly == codeOnly) sum += jump.seconds;
    }
    return sum;
  }

  /// `offset` seconds after the measurement, which is made when the receiver's clock shows the epoch's time.
  Ecef AntennaAt(double offset) const { return station_.track(InSeconds(elapsed_) - clock_ + offset); }

  /// From the broadcast orbit, at `offset` seconds after the epoch.
  Ecef Departure(int prn, double offset, Ecef position) const {
    Ecef sum;
    for (const Manoeuvre& manoeuvre : sky_.manoeuvres) {
      if (manoeuvre.prn != prn || manoeuvre.at > elapsed_) continue;
      const double metres = manoeuvre.speed * (InSeconds(elapsed_ - manoeuvre.at) + offset);
      sum = sum + Ecef{-position.y, position.x, 0} * (metres / std::hypot(position.x, position.y));
    }
    return sum;
  }

  std::optional<Path> Trace(const OrbitArc& arc) const {
    const Ephemeris& orbit = arc.Orbit();
    const LookAngles direction = horizon_.LookAt(arc.Satellite(time_).position);
    if (direction.elevation < station_.elevationMask) return std::nullopt;

    const auto rangeAt = [&](double offset) {
      const Ecef antenna = antenna_ + velocity_ * offset;
      const SatelliteState sender = arc.Sender(antenna, time_, offset - clock_);
      return Length(sender.position + Departure(orbit.prn, offset, sender.position) - antenna) +
             kSpeedOfLight * (clock_ + station_.clockDrift * offset - sender.clock);
    };
    const double troposphere = sky_.troposphere ? TroposphereDelay(horizon_.Place(), direction.elevation) : 0;
    return Path{
        .prn = orbit.prn,
        .elevation = direction.elevation,
        .range = rangeAt(0) + troposphere + SumOfErrors(sky_.satelliteErrors, orbit.prn, elapsed_),
        .rangeRate = (rangeAt(kRateStep) - rangeAt(-kRateStep)) / (2 * kRateStep),
        .ionosphere = sky_.ionosphere ? IonosphereDelay(*sky_.ionosphere, horizon_.Place(), direction, time_) : 0,
        .groupDelay = kSpeedOfLight * orbit.tgd};
  }

  Signal Measure(const Path& path, const Band& band) const {
    const Noise& noise = station_.noise;
    SeededNoise white{station_.seed, kWhiteNoise, path.prn, band.number, time_.time_since_epoch().count()};
    SeededNoise reflectors{station_.seed, kMultipath, path.prn, band.number};
    const auto error = [&](double whiteSigma, double multipathSigma) {
      return (2 - std::sin(path.elevation)) * (white.Gaussian(whiteSigma) + multipathSigma * Multipath(reflectors));
    };

    double code = path.range + band.dispersion * (path.groupDelay + path.ionosphere);
    code += error(noise.code, noise.codeMultipath);
    code += SumOfErrors(station_.faults.codeErrors, path.prn, elapsed_);
    double carrier = path.range - band.dispersion * path.ionosphere + error(noise.phase, noise.phaseMultipath);
    carrier -= kSpeedOfLight * ClockJumps(true);
    return {.code = code,
            .phase = carrier / band.wavelength + Ambiguity(path.prn, band),
            .doppler = -path.rangeRate / band.wavelength,
            .strength = Strength(path) - band.weakening};
  }

  /// A wander with a deviation of 1: the sum of some waves, which are minutes long at the usual pace.
  double Multipath(SeededNoise& reflectors) const {
    constexpr int kWaves = 4;
    double sum = 0;
    for (int wave = 0; wave < kWaves; ++wave) {
      const double period = reflectors.Uniform(150, 900) / station_.noise.multipathPace;
      sum += std::sin(kTwoPi * InSeconds(elapsed_) / period + reflectors.Within(kPi));
    }
    return sum * std::sqrt(2.0 / kWaves);
  }

  double Ambiguity(int prn, const Band& band) const {
    constexpr double kLargestCycles = 500;
    const auto arc = std::ranges::count_if(
        station_.faults.outages, [&](const Span& outage) { return outage.Concerns(prn) && outage.until <= elapsed_; });
    return std::round(SeededNoise{station_.seed, kAmbiguity, prn, band.number, arc}.Within(kLargestCycles));
  }

  double Strength(const Path& path) const {
    for (const WeakSignal& weak : station_.faults.weakSignals) {
      if (weak.span.Covers(path.prn, elapsed_)) return weak.strength;
    }
    return 38 + 12 * std::sin(path.elevation);
  }

  void AddSlips(Observation& observation) const {
    for (const CycleSlip& slip : station_.faults.slips) {
      if (slip.prn != observation.prn || slip.at > elapsed_) continue;
      observation.l1.phase += slip.cycles;
      observation.l1.lossOfLock |= slip.flagged && slip.at == elapsed_;
    }
    for (const Span& outage : station_.faults.outages) {
      observation.l1.lossOfLock |= outage.Concerns(observation.prn) && outage.until == elapsed_;
    }
  }

  const SimulatedSky& sky_;
  const Station& station_;
  Instant time_;
  Millis elapsed_;
  double clock_;  // seconds ahead of GPS time
  Ecef antenna_;
  Ecef velocity_;
  Horizon horizon_;
};

}  // namespace

Epoch SimulatedSky::Observe(const Station& station, Instant time) const {
  return Observer(*this, station, time).Observe();
}

Navigation SimulatedSky::Broadcast(Instant from, Instant to) const {
  Navigation navigation{.ionosphere = ionosphere};
  const Instant lastToe = NominalEphemeris(1, to).toe;
  for (Instant toe = NominalEphemeris(1, from).toe; toe <= lastToe; toe += kEphemerisInterval) {
    for (int prn = 1; prn <= kSimulatedSatelliteCount; ++prn) {
      Ephemeris& ephemeris = navigation.ephemerides.emplace_back(NominalEphemeris(prn, toe));
      SeededNoise noise{kBroadcast, prn, toe.time_since_epoch().count()};
      ephemeris.af0 += noise.Gaussian(broadcastError) / kSpeedOfLight;
    }
  }
  return navigation;
}

Recording SimulatedSky::Record(const Station& station, int epochCount, Millis interval) const {
  Recording recording{.navigation = Broadcast(start, start + (epochCount - 1) * interval)};
  for (int i = 0; i < epochCount; ++i) recording.epochs.push_back(Observe(station, start + i * interval));
  return recording;
}

}  // namespace plotvista::sky
