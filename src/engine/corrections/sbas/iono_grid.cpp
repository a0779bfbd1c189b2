#include "engine/corrections/sbas/iono_grid.h"

#include <cmath>
#include <cstdlib>

#include "base/angles.h"
#include "base/gps_calendar.h"
#include "engine/common/numeric/packed_sym_matrix.h"

namespace plotvista::engine {
namespace {

constexpr int kSpacing = 5;
constexpr int kHalfWindow = 25;
constexpr int kFullCircle = 360;
constexpr SbasTime kMaxAge = 5400;

/// Square metres, by GIVEI (DO-229). A point with a higher one is not used.
constexpr std::array kGiveVariances = {0.0084, 0.0333, 0.0749, 0.1331, 0.2079, 0.2994, 0.4075,
                                       0.5322, 0.6735, 0.8315, 1.1974, 1.8709, 3.3260};

/// Within [0, 360).
int Eastward(int degrees) { return (degrees % kFullCircle + kFullCircle) % kFullCircle; }

int FirstOrigin(double degrees) {
  const int cell = static_cast<int>(degrees / kSpacing);
  return kSpacing * (cell >= 0 ? cell + 1 : cell) - kHalfWindow;
}

/// The origin, along one axis, of a window that is centred on the receiver; not yet on the grid.
int CentredOrigin(double degrees) { return static_cast<int>(degrees - kHalfWindow); }

int OntoGrid(int degrees) { return kSpacing * (degrees / kSpacing - (degrees < 0 ? 1 : 0)); }

bool AreNear(int a, int b) { return std::min(Eastward(a - b), Eastward(b - a)) <= kSpacing; }

struct GridSquare {
  GridPoint southWest;
  int side;
};

/// Poleward of 55 degrees the points lie 10 degrees apart; beyond 75 they form no squares.
std::optional<GridSquare> GridCellsAround(PiercePoint place) {
  constexpr double kEndOfSmallSquares = 55;
  constexpr double kEndOfSquares = 75;
  const double fromEquator = std::abs(place.latitude);
  if (!(fromEquator < kEndOfSquares)) return std::nullopt;
  const int side = fromEquator < kEndOfSmallSquares ? kSpacing : 2 * kSpacing;
  const auto roundDown = [side](double degrees) { return side * static_cast<int>(std::floor(degrees / side)); };
  return GridSquare{{roundDown(place.latitude - kSpacing) + kSpacing, roundDown(place.longitude)}, side};
}

}  // namespace

std::optional<VerticalDelay> SbasIonoGrid::Cell::SbasCellValid(int slot, SbasTime now) const {
  const std::optional<SbasGridDelay>& delay = received[slot];
  if (!delay || now - delay->received > kMaxAge || delay->givei >= std::ssize(kGiveVariances)) return std::nullopt;
  return VerticalDelay{delay->metres, kGiveVariances[delay->givei]};
}

std::optional<int> SbasIonoGrid::IndexOf(GridPoint point) const {
  if (!origin_) return std::nullopt;
  const int row = (point.latitude - origin_->latitude) / kSpacing;
  const int column = Eastward(point.longitude - origin_->longitude) / kSpacing;
  if (row < 0 || row >= kSide || column >= kSide) return std::nullopt;
  return row * kSide + column;
}

GridPoint SbasIonoGrid::PointOf(int index) const {
  return {origin_->latitude + index / kSide * kSpacing, origin_->longitude + index % kSide * kSpacing};
}

Vector3 SbasIonoGrid::PlaneTerms(int index) {
  const auto [row, column] = std::div(index, kSide);
  return {1, static_cast<double>(column), static_cast<double>(row)};
}

void SbasIonoGrid::Store(int slot, GridPoint point, const SbasGridDelay& delay) {
  if (const std::optional<int> index = IndexOf(point)) cells_[*index].received[slot] = delay;
}

void SbasIonoGrid::ClearDelays(int slot) {
  for (Cell& cell : cells_) cell.received[slot].reset();
}

void SbasIonoGrid::FollowReceiver(const Llh& receiver) {
  const double latitude = ToDegrees(receiver.latitude);
  const double longitude = ToDegrees(receiver.longitude);
  if (!origin_) {
    origin_ = {FirstOrigin(latitude), FirstOrigin(longitude)};
    return;
  }
  const GridPoint centred{CentredOrigin(latitude), CentredOrigin(longitude)};
  if (AreNear(centred.latitude, origin_->latitude) && AreNear(centred.longitude, origin_->longitude)) return;
  MoveWindow({OntoGrid(centred.latitude), OntoGrid(centred.longitude)});
}

void SbasIonoGrid::MoveWindow(GridPoint origin) {
  const SbasIonoGrid before = *this;
  origin_ = origin;
  for (int index = 0; index < std::ssize(cells_); ++index) {
    const std::optional<int> old = before.IndexOf(PointOf(index));
    cells_[index] = old ? before.cells_[*old] : Cell{};
  }
}

void SbasIonoGrid::MaintainGrid(SbasTime now, const KlobucharCoefficients& klobuchar) {
  const auto secondsOfDay = static_cast<double>(now % kSecondsPerDay);
  cells_[nextToRefresh_].broadcast = SbasKlobucharVertical(klobuchar, PointOf(nextToRefresh_), secondsOfDay);
  nextToRefresh_ = (nextToRefresh_ + 1) % (kSide * kSide);

  constexpr double kGain = 0.05;
  for (int slot = 0; slot < kGeoSlotCount; ++slot) {
    std::optional<Vector3>& plane = planes_[slot];
    if (const std::optional<Vector3> fit = SbasPlaneFit(slot, now))
      plane = plane ? *plane + kGain * (*fit - *plane) : *fit;
  }
}

/// Through the differences between a slot's delays and the broadcast ones; a level one while there are few.
std::optional<Vector3> SbasIonoGrid::SbasPlaneFit(int slot, SbasTime now) const {
  constexpr int kMostForLevelPlane = 20;
  Arena<PackedSymMatrix::StorageFor(3)> arena;
  PackedSymMatrix normal(arena, 3);
  Vector3 sums;
  int count = 0;
  for (int index = 0; index < std::ssize(cells_); ++index) {
    const Cell& cell = cells_[index];
    const std::optional<VerticalDelay> delay = cell.SbasCellValid(slot, now);
    if (!delay || !cell.broadcast) continue;
    const Vector3 terms = PlaneTerms(index);
    normal.AddOuterProduct(1, std::array{terms.x, terms.y, terms.z});
    sums += terms * (delay->metres - cell.broadcast->metres);
    ++count;
  }
  if (count == 0) return std::nullopt;
  if (count <= kMostForLevelPlane) return Vector3{sums.x / count, 0, 0};
  if (!normal.Invert()) return std::nullopt;
  return normal.Block3(0) * sums;
}

std::optional<VerticalDelay> SbasIonoGrid::FillCell(GridPoint point, const GeoRanking& ranking, SbasTime now) {
  const std::optional<int> index = IndexOf(point);
  if (!index) return std::nullopt;
  const Cell& cell = cells_[*index];

  PerGeoSlot<std::optional<double>> metres;
  for (int slot = 0; slot < kGeoSlotCount; ++slot) {
    if (const std::optional<VerticalDelay> delay = cell.SbasCellValid(slot, now)) metres[slot] = delay->metres;
  }
  differences_.UpdateSlotDifferences(metres);

  const int best = ranking.front();
  for (const int slot : ranking) {
    if (const std::optional<VerticalDelay> delay = cell.SbasCellValid(slot, now)) {
      return VerticalDelay{delay->metres + differences_.Offset(slot, best), delay->variance};
    }
  }
  if (!cell.broadcast) return std::nullopt;
  const double tilt = Vec3Dot(planes_[best].value_or(Vector3{}), PlaneTerms(*index));
  return VerticalDelay{cell.broadcast->metres + tilt, cell.broadcast->variance};
}

std::optional<VerticalDelay> SbasIonoGrid::InterpolateIono(PiercePoint place, const GeoRanking& ranking, SbasTime now) {
  const std::optional<GridSquare> square = GridCellsAround(place);
  if (!square) return std::nullopt;
  const auto [southWest, side] = *square;

  VerticalDelay sum;
  for (const int latitude : {southWest.latitude, southWest.latitude + side}) {
    for (const int longitude : {southWest.longitude, southWest.longitude + side}) {
      const std::optional<VerticalDelay> corner = FillCell({latitude, longitude}, ranking, now);
      if (!corner) return std::nullopt;
      const double weight =
          (1 - std::abs(place.latitude - latitude) / side) * (1 - std::abs(place.longitude - longitude) / side);
      sum.metres += weight * corner->metres;
      sum.variance += weight * corner->variance;
    }
  }
  return sum;
}

}  // namespace plotvista::engine
