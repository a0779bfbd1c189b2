#pragma once

#include "engine/common/records/rtk_epoch.h"
#include "engine/orbits/atmosphere/klobuchar.h"
#include "engine/orbits/geodesy/coordinates.h"
#include "engine/rtk/filter/rtk_filter.h"
#include "engine/rtk/observe/base_rover_table.h"

namespace plotvista::engine {

/// The adjusted model's slant delay is obliquity * (a * broadcast vertical delay + b) + c, in metres on GPS L1.
struct KlobCoefficients {
  double a = 1;
  double b = 0;
  double c = 0;  ///< The receiver's bias between its two codes: fitted, but no part of a correction.

  double VerticalDelay(double broadcast) const { return a * broadcast + b; }
  bool operator==(const KlobCoefficients&) const = default;
};

/// Smooths one coefficient over the epochs.
class KlobCoefficientFilter {
 public:
  explicit KlobCoefficientFilter(double start) : value_(start) {}

  /// Returns the new value. After a gap of more than half an hour that is the sample. Times are seconds.
  double SmoothKlobCoefficient(double timeOfWeek, double sample, double noiseVariance, double correlationTime);
  double Value() const { return value_; }

 private:
  double value_;
  double variance_ = 0;
  double lastTime_ = -kSecondsPerWeek;
};

/// Calibrates the broadcast ionosphere model against the rover's dual-frequency codes, and takes the calibrated delay
/// out of both stations' observations. With a single frequency nothing can be fitted, and half the model is applied.
///
/// Call the three operations in their order, once in each epoch, before the observations are differenced.
class KlobAdjustmentState {
 public:
  explicit KlobAdjustmentState(EngineLog log) : log_(log) {}

  /// Fits the coefficients. For every satellite with an L1 code it also writes the elevation, as seen from `frame`,
  /// into its record, and its ionosphere weight into `scales`.
  void KlobAdjustment(const KlobucharParams& broadcast, const LocalFrame& frame, const GlonassChannels& channels,
                      const ExtraParams& extra, RoverEpoch& rover, ComponentScaleTable& scales);
  /// Corrects the rover. Without `compensate` the observations stay, and the delays are noted as 0.
  void CollectMeasuredIono(const GlonassChannels& channels, bool compensate, RoverEpoch& rover);
  /// Corrects the base likewise, for the satellites that the rover has too.
  void ComputeKlobucharIono(const KlobucharParams& broadcast, const LocalFrame& baseFrame,
                            const GlonassChannels& channels, bool compensate, const RoverEpoch& rover, BaseEpoch& base);

  const KlobCoefficients& Coefficients() const { return coefficients_; }
  /// The slant delays that were taken out, in metres on GPS L1.
  BaseRoverTable& KlobucharCorrectionSets() { return klobucharCorrectionSets_; }
  const BaseRoverTable& KlobucharCorrectionSets() const { return klobucharCorrectionSets_; }

 private:
  static constexpr double kPriorScale = 0.5;  ///< Of a.

  /// The broadcast model along one line of sight.
  struct Path {
    double elevation = 0;
    double vertical = 0;  ///< Metres; 0 without a model.
    double obliquity = 0;
  };
  struct KlobLsq;

  static Path Trace(const KlobucharParams& broadcast, const LocalFrame& frame, WeekMs time, const Vector3& satellite);
  double SlantDelay(const Path& path) const { return path.obliquity * coefficients_.VerticalDelay(path.vertical); }
  void AddMeasuredDelay(const RoverSatellite& satellite, const GlonassChannels& channels, KlobLsq& equations) const;
  KlobCoefficients Estimate(const KlobLsq& equations, const ExtraParams& extra, WeekMs time);
  void Bound(SvSet satellites);

  EngineLog log_;
  KlobCoefficientFilter a_{kPriorScale};
  KlobCoefficientFilter b_{0};
  KlobCoefficientFilter c_{0};
  KlobCoefficients coefficients_;
  SvArray<Path> roverPaths_;
  BaseRoverTable klobucharCorrectionSets_;
};

}  // namespace plotvista::engine
