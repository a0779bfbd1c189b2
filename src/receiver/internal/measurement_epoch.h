#pragma once

#include <cstdint>

#include "base/bounded_vector.h"
#include "base/gps_calendar.h"
#include "wire/binary_messages.h"

namespace plotvista {

struct Measurement {
  /// As raw-data files have it: a GPS PRN, or the receiver's number of an SBAS satellite less 32.
  int satellite = 0;
  int channel = 0;  ///< from 1
  SignalMeasurement signal;
};

/// All that the receiver reported for one instant.
struct MeasurementEpoch {
  static constexpr std::size_t kFewestMeasurements = 4;

  int week = 0;
  BoundedVector<Measurement, kReceiverChannelCount> measurements;
  PbnMessage solution;  ///< the time and the receiver's own position

  int SecondOfWeek() const { return solution.millisecondsOfWeek / 1000; }
  std::int64_t GpsSeconds() const { return std::int64_t{week} * kSecondsPerWeek + SecondOfWeek(); }
  int WholePdop() const { return (solution.pdop + 50) / 100; }
};

/// Whether fewer than five measurements are free of slips, and of losses of lock within the last `seconds`: too few to
/// carry a survey's ambiguities through the epoch.
bool TooFewSatellitesForRecording(const MeasurementEpoch& epoch, std::int64_t seconds);

}  // namespace plotvista
