#pragma once

#include <array>
#include <optional>

#include "engine/corrections/sbas/geo_slots.h"
#include "engine/corrections/sbas/iono_shell.h"

namespace plotvista::engine {

/// The delay at one grid point, as a GEO sent it.
struct SbasGridDelay {
  SbasTime received = 0;
  double metres = 0;
  int givei = 0;  ///< 0 (best) to 14; 15 not monitored.
};

/// The vertical delays in a window of 10 by 10 grid points, 5 degrees apart, that follows the receiver. A point that
/// one GEO lacks is taken from another, or else from the broadcast model, tilted to agree with the GEO's other points.
class SbasIonoGrid {
 public:
  /// Dropped when the point lies outside the window, or there is no window yet.
  void Store(int slot, GridPoint point, const SbasGridDelay& delay);
  void ClearDelays(int slot);
  /// The slot is given to another GEO.
  void ForgetDifferences(int slot) { differences_.Forget(slot); }

  /// Places the window, or moves it once the receiver is more than a cell from its middle.
  void FollowReceiver(const Llh& receiver);
  /// Once for each epoch, with a window: computes the broadcast model at one point, so that all are filled after 100
  /// epochs, and refits each slot's plane.
  void MaintainGrid(SbasTime now, const KlobucharCoefficients& klobuchar);

  /// Bilinear between the four points around `place`, in the terms of the first-ranked slot. Nothing unless all four
  /// have a value. It also learns the offsets between the slots there.
  std::optional<VerticalDelay> InterpolateIono(PiercePoint place, const GeoRanking& ranking, SbasTime now);

 private:
  static constexpr int kSide = 10;

  struct Cell {
    PerGeoSlot<std::optional<SbasGridDelay>> received;
    std::optional<VerticalDelay> broadcast;

    std::optional<VerticalDelay> SbasCellValid(int slot, SbasTime now) const;
  };
  using Cells = std::array<Cell, kSide * kSide>;  ///< Row by row from the south-west.

  std::optional<int> IndexOf(GridPoint point) const;
  GridPoint PointOf(int index) const;
  /// The factors of a plane's bias, column slope and row slope at a cell.
  static Vector3 PlaneTerms(int index);
  void MoveWindow(GridPoint origin);
  std::optional<Vector3> SbasPlaneFit(int slot, SbasTime now) const;
  std::optional<VerticalDelay> FillCell(GridPoint point, const GeoRanking& ranking, SbasTime now);

  std::optional<GridPoint> origin_;
  Cells cells_;
  int nextToRefresh_ = 0;
  PerGeoSlot<std::optional<Vector3>> planes_;  ///< SBAS less broadcast delay, in metres.
  SlotDifferences differences_;
};

}  // namespace plotvista::engine
