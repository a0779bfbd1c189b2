#include "engine/corrections/smoothing/code_smoother.h"

#include <cmath>

#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/sv_set.h"

namespace plotvista::engine {
namespace {

constexpr double kMaxDriftFromCode = 10.0;  // m

}  // namespace

void CarrierSmoother::SetIntervals(double secondOrder, double firstOrder, bool twoCarriers) {
  if (secondOrder > 0) intervals_.secondOrder = secondOrder;
  if (firstOrder > 0) intervals_.firstOrder = firstOrder;
  twoCarriers_ = twoCarriers;
}

void CarrierSmoother::ResetCarriers(const PerSignal<bool>& slipped) {
  for (const SmoothedSignal carrier : kSmoothedSignals) {
    if (!slipped[carrier]) continue;
    for (SignalFilter& filter : filters_.values) filter.ForgetCarrier(carrier);
  }
}

void CarrierSmoother::Smooth(double secondsOfWeek, const PerSignal<double>& codes, const PerSignal<double>& carriers) {
  PerSignal<double> metres;
  for (const SmoothedSignal signal : kSmoothedSignals) metres[signal] = carriers[signal] * Wavelength(signal);
  const double bandRatioSquared = system_ == GnssSystem::Glonass ? kGlonassBandRatioSquared : kGpsBandRatioSquared;

  for (const SmoothedSignal signal : kSmoothedSignals) {
    PerSignal<double> own;
    own[signal] = metres[signal];
    const double code = codes[signal] * kSpeedOfLight;
    SignalFilter& filter = filters_[signal];
    filter.Update(secondsOfWeek, code, twoCarriers_ ? metres : own, signal, bandRatioSquared, intervals_);
    if (code != 0 && std::abs(code - filter.Code()) > kMaxDriftFromCode) filter.Restart(code);
  }
}

double CarrierSmoother::SmoothedCode(SmoothedSignal signal) const { return filters_[signal].Code() / kSpeedOfLight; }

double CarrierSmoother::Wavelength(SmoothedSignal signal) const {
  const Band band = signal == SmoothedSignal::P2 ? Band::L2 : Band::L1;
  if (system_ != GnssSystem::Glonass) return kSpeedOfLight / GpsFrequency(band);
  return channel_ ? kSpeedOfLight / GlonassFrequency(band, *channel_) : 0;
}

CodeSmoother::CodeSmoother() {
  for (const SvIndex sv : SvSet::All()) smoothers_[sv].SetSystem(sv.System());
}

void CodeSmoother::SetIntervals(double secondOrder, double firstOrder, bool twoCarriers) {
  for (CarrierSmoother& smoother : smoothers_) smoother.SetIntervals(secondOrder, firstOrder, twoCarriers);
}

}  // namespace plotvista::engine
