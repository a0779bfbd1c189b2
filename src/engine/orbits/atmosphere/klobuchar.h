#pragma once

#include <array>

namespace plotvista::engine {

/// The ionosphere coefficients of the GPS navigation message, in the units of IS-GPS-200.
struct KlobucharCoefficients {
  std::array<double, 4> alpha{};
  std::array<double, 4> beta{};

  bool operator==(const KlobucharCoefficients&) const = default;
};

struct KlobucharParams {
  KlobucharCoefficients coefficients;
  int changeCount = 0;

  void Update(const KlobucharCoefficients& received);
  /// False until coefficients other than 0 have been received.
  bool IsValid() const { return coefficients != KlobucharCoefficients{}; }
};

/// The vertical L1 delay in metres where the line to a satellite crosses the ionosphere; 0 without valid parameters.
/// Angles are in radians. It is the model of IS-GPS-200, 20.3.3.5.2.5, with a smooth bell in place of the cut-off
/// cosine of the day: within 7 % of the amplitude of the published one.
double KlobucharDelay(const KlobucharParams& parameters, double secondsOfWeek, double latitude, double longitude,
                      double elevation, double azimuth);

struct PublishedKlobuchar {
  double delay = 0;                ///< Vertical, on L1, m.
  double geomagneticLatitude = 0;  ///< Of the pierce point, rad.
};

/// The same with the cut-off cosine, exactly as published: the model on which SBAS builds.
PublishedKlobuchar PublishedKlobucharDelay(const KlobucharCoefficients& coefficients, double secondsOfWeek,
                                           double latitude, double longitude, double elevation, double azimuth);

/// The model's slant over vertical delay, for an elevation in radians.
double KlobucharObliquity(double elevation);

}  // namespace plotvista::engine
