#include "engine/corrections/network/iono_model.h"

#include "base/angles.h"
#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/orbits/atmosphere/klobuchar.h"

namespace plotvista::engine {
namespace {

constexpr std::size_t kFewestSatellites = 5;
/// One ppm of one radian on an earth of 6370 km.
constexpr double kMetresPerPpmRadian = 6.37;
/// The gradients are those of the narrow lane; this makes them the advance of the L1 carrier.
constexpr double kNarrowLaneToL1 = -1 / kGpsBandRatio;

double AgeOf(std::optional<double> time, double now) { return time ? FoldIntoHalfWeek(now - *time) : kSecondsPerWeek; }

}  // namespace

void IonoModel::LoadCorrections(const Rtcm23AreaCorrections& message, double time) {
  if (message.satellites.size() < kFewestSatellites) return;
  withGradients_.Clear();
  for (const Rtcm23AreaSatellite& satellite : message.satellites) {
    if (const std::optional<SvIndex> sv = SvIndex::FromGpsPrn(satellite.prn)) {
      withGradients_.Set(*sv);
      gradients_[sv->Offset()] = satellite;
    }
  }
  gradientsTime_ = time;
}

void IonoModel::SetEpoch(double time) {
  epochTime_ = time;
  elevations_.Fill(0);
}

double IonoModel::EpochAge(double now) const { return AgeOf(epochTime_, now); }

double IonoModel::CorrectionsAge(double now) const { return AgeOf(gradientsTime_, now); }

NetworkCorrection IonoModel::ComputeCorrection(SvIndex sv, int issue) const {
  if (!HasSvData(sv) || elevations_[sv] == 0) return {};
  const Rtcm23AreaSatellite& slopes = gradients_[sv.Offset()];
  const double north = kMetresPerPpmRadian * (rover_.latitude - reference_.latitude);
  const double east =
      kMetresPerPpmRadian * WrapToPi(rover_.longitude - reference_.longitude) * std::cos(reference_.latitude);

  NetworkCorrection correction;
  correction.ionospheric = kNarrowLaneToL1 * KlobucharObliquity(elevations_[sv]) *
                           (slopes.ionosphericNorth * north + slopes.ionosphericEast * east);
  if (slopes.issue == issue) correction.geometric = slopes.geometricNorth * north + slopes.geometricEast * east;
  return correction;
}

}  // namespace plotvista::engine
