#include "tools/sky/town.h"

#include "tools/sky/constellation.h"
#include "tools/sky/seeded_noise.h"

namespace plotvista::sky {
namespace {

using std::chrono::seconds;

/// A standing person's hands: some centimetres to each side, over some seconds.
Track Swaying(Track track, std::int64_t seed) {
  constexpr double kSway = 0.02;
  constexpr int kWaves = 3;
  return [track = std::move(track), seed](double time) {
    SeededNoise noise{seed};
    const auto sway = [&] {
      double sum = 0;
      for (int wave = 0; wave < kWaves; ++wave) {
        sum += kSway * std::sin(kTwoPi * time / noise.Uniform(2, 9) + noise.Within(kPi));
      }
      return sum;
    };
    return track(time) + Ecef{sway(), sway(), sway()};
  };
}

/// Each satellite goes for up to 6 s in every minute or two.
std::vector<Span> Obstacles(std::int64_t seed, seconds duration) {
  std::vector<Span> obstacles;
  for (int prn = 1; prn <= kSimulatedSatelliteCount; ++prn) {
    SeededNoise noise{seed, prn};
    const auto draw = [&noise](double low, double high) { return seconds(std::lround(noise.Uniform(low, high))); };
    for (seconds from = draw(0, 120); from < duration; from += draw(60, 120)) {
      obstacles.push_back({prn, from, from + draw(1, 6)});
    }
  }
  return obstacles;
}

}  // namespace

Station CarriedThroughTown(Station station, seconds duration) {
  station.noise = {.code = 0.5, .phase = 0.002, .codeMultipath = 1, .phaseMultipath = 0.003};
  station.positionError = {1.2, -0.8, 1.5};
  station.track = Swaying(std::move(station.track), station.seed);
  for (const Span& obstacle : Obstacles(station.seed, duration)) station.faults.outages.push_back(obstacle);
  return station;
}

}  // namespace plotvista::sky
