#include "tools/sky/sky_view.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "base/angles.h"

namespace plotvista::sky {
namespace {

/// Least squares for three coordinates and a clock.
class NormalEquations {
 public:
  using Vector = std::array<double, 4>;
  using Matrix = std::array<Vector, 4>;

  void Add(const Vector& row, double residual) {
    for (std::size_t i = 0; i < row.size(); ++i) {
      for (std::size_t j = 0; j < row.size(); ++j) normal_[i][j] += row[i] * row[j];
      right_[i] += row[i] * residual;
    }
  }

  /// Gauss-Jordan in place; the matrix is positive definite or singular, so it needs no pivoting.
  std::optional<Matrix> Cofactors() const {
    constexpr double kSmallestPivot = 1e-9;
    Matrix m = normal_;
    for (std::size_t k = 0; k < m.size(); ++k) {
      const double pivot = std::exchange(m[k][k], 1);
      if (!(pivot > kSmallestPivot)) return std::nullopt;
      for (double& element : m[k]) element /= pivot;
      for (std::size_t i = 0; i < m.size(); ++i) {
        if (i == k) continue;
        const double factor = std::exchange(m[i][k], 0);
        for (std::size_t j = 0; j < m.size(); ++j) m[i][j] -= factor * m[k][j];
      }
    }
    return m;
  }

  std::optional<Ecef> SolveCoordinates() const {
    const std::optional<Matrix> q = Cofactors();
    if (!q) return std::nullopt;
    const auto element = [&](std::size_t i) {
      return std::inner_product(right_.begin(), right_.end(), (*q)[i].begin(), 0.0);
    };
    return Ecef{element(0), element(1), element(2)};
  }

 private:
  Matrix normal_{};
  Vector right_{};
};

}  // namespace

std::vector<SeenSatellite> SortByElevation(const Epoch& epoch, const Navigation& navigation,
                                           std::optional<Ecef> position) {
  const Horizon horizon(position.value_or(Ecef{}));
  std::vector<SeenSatellite> satellites;
  for (const Observation& observation : epoch.observations) {
    SeenSatellite& satellite = satellites.emplace_back(SeenSatellite{observation});
    const Ephemeris* ephemeris = navigation.Find(observation.prn, epoch.time);
    if (position && ephemeris) satellite.direction = horizon.LookAt(ComputeSatellite(*ephemeris, epoch.time).position);
  }
  std::ranges::stable_sort(satellites, std::greater(), [](const SeenSatellite& satellite) {
    return satellite.direction ? satellite.direction->elevation : -kPi;
  });
  return satellites;
}

std::optional<Dilution> ComputeDilution(std::span<const SeenSatellite> satellites) {
  NormalEquations equations;
  for (const SeenSatellite& satellite : satellites) {
    if (!satellite.direction) continue;
    const auto [elevation, azimuth] = *satellite.direction;
    const double level = std::cos(elevation);
    equations.Add({level * std::sin(azimuth), level * std::cos(azimuth), std::sin(elevation), 1}, 0);
  }
  const auto q = equations.Cofactors();
  if (!q) return std::nullopt;
  const double horizontal = (*q)[0][0] + (*q)[1][1];
  return Dilution{std::sqrt(horizontal + (*q)[2][2]), std::sqrt(horizontal), std::sqrt((*q)[2][2]),
                  std::sqrt((*q)[3][3])};
}

std::optional<Ecef> LocateRoughly(const Epoch& epoch, const Navigation& navigation, Ecef start) {
  constexpr int kMostRounds = 10;
  constexpr double kSettledMetres = 1;
  Ecef position = start;
  for (int round = 0; round < kMostRounds; ++round) {
    NormalEquations equations;
    for (const Observation& observation : epoch.observations) {
      const Ephemeris* ephemeris = navigation.Find(observation.prn, epoch.time);
      if (!ephemeris || ephemeris->health != 0 || observation.l1.code == 0) continue;
      const SatelliteState sender = ComputeSender(*ephemeris, position, epoch.time);
      const Ecef line = position - sender.position;
      const double range = Length(line);
      equations.Add({line.x / range, line.y / range, line.z / range, 1},
                    observation.l1.code + kSpeedOfLight * sender.clock - range);
    }
    const std::optional<Ecef> step = equations.SolveCoordinates();
    if (!step) break;
    position = position + *step;
    if (Length(*step) < kSettledMetres) return position;
  }
  return std::nullopt;
}

}  // namespace plotvista::sky
