#pragma once

#include <optional>

#include "engine/common/numeric/satellites.h"
#include "engine/corrections/smoothing/signal_filter.h"

namespace plotvista::engine {

/// Smooths the three codes of one satellite with its carriers.
class CarrierSmoother {
 public:
  void SetSystem(GnssSystem system) { system_ = system; }
  /// The signed frequency number. A GLONASS satellite's carriers are not used until it is known.
  void SetChannel(int channel) { channel_ = channel; }
  /// Seconds; an interval that is not above 0 stays as it is. Without `twoCarriers` each code has only its own carrier.
  void SetIntervals(double secondOrder, double firstOrder, bool twoCarriers);
  /// These carriers have slipped.
  void ResetCarriers(const PerSignal<bool>& slipped);

  /// Codes are travel times in seconds and carriers are cycles; 0: not measured. A filter starts afresh after a gap of
  /// more than 100 s, without a usable carrier, and when it is more than 10 m off its code.
  void Smooth(double secondsOfWeek, const PerSignal<double>& codes, const PerSignal<double>& carriers);

  /// A travel time in seconds.
  double SmoothedCode(SmoothedSignal signal) const;
  /// Whole seconds, up to 255.
  int SmoothingTime(SmoothedSignal signal) const { return filters_[signal].SmoothingTime(); }

 private:
  double Wavelength(SmoothedSignal signal) const;

  PerSignal<SignalFilter> filters_;
  SmoothingIntervals intervals_;
  bool twoCarriers_ = true;
  GnssSystem system_ = GnssSystem::Gps;
  std::optional<int> channel_;
};

/// The smoothers of one receiver, one for each satellite and set to its system.
class CodeSmoother {
 public:
  CodeSmoother();

  /// For all satellites.
  void SetIntervals(double secondOrder, double firstOrder, bool twoCarriers);

  CarrierSmoother& operator[](SvNumber number) { return smoothers_[ToSvIndex(number)]; }
  const CarrierSmoother& operator[](SvNumber number) const { return smoothers_[ToSvIndex(number)]; }

 private:
  SvArray<CarrierSmoother> smoothers_;
};

}  // namespace plotvista::engine
