#pragma once

#include <array>
#include <optional>

#include "engine/common/numeric/sv_set.h"
#include "engine/corrections/network/network_correction.h"
#include "engine/corrections/rtcm2/messages.h"
#include "engine/orbits/geodesy/coordinates.h"

namespace plotvista::engine {

/// Turns a reference station's area correction parameters (FKP: each GPS satellite's error as a plane over north and
/// east) into corrections at the rover. Times are seconds of week. It has no lock of its own.
class IonoModel {
 public:
  void SetReferenceEcef(const Vector3& position) { reference_ = EcefToLlh(position); }
  void SetRoverPosition(const Vector3& position) { rover_ = EcefToLlh(position); }

  /// Replaces the gradients of all satellites. A message with fewer than five is ignored.
  void LoadCorrections(const Rtcm23AreaCorrections& message, double time);
  void ClearSvData() { withGradients_.Clear(); }
  bool HasSvData(SvIndex sv) const { return withGradients_.Test(sv); }

  /// Begins an epoch of the position filter, which has no elevations yet.
  void SetEpoch(double time);
  /// Radians.
  void SetSvElevation(SvIndex sv, double elevation) { elevations_[sv] = elevation; }
  bool HasSvElevation(SvIndex sv) const { return sv.IsGps() && elevations_[sv] > 0; }

  /// Seconds since the elevations' epoch or the gradients' time, within half a week either way; a week without one.
  double EpochAge(double now) const;
  double CorrectionsAge(double now) const;

  /// Nothing without gradients or elevation. No geometric correction when the gradients belong to another orbit than
  /// that of `issue`.
  NetworkCorrection ComputeCorrection(SvIndex sv, int issue) const;

 private:
  Llh reference_;
  Llh rover_;
  SvSet withGradients_;
  std::array<Rtcm23AreaSatellite, kSatellitesPerSystem> gradients_{};
  std::optional<double> gradientsTime_;
  SvArray<double> elevations_;
  std::optional<double> epochTime_;
};

}  // namespace plotvista::engine
