#pragma once

#include <array>
#include <optional>
#include <vector>

#include "platform/time/week_time.h"
#include "receiver/internal/measurement_epoch.h"
#include "receiver/stores/receiver_status.h"

namespace plotvista {

/// Decides when a raw-data file gets which GPS ephemeris: those of the satellites being recorded, all at the start, and
/// later one at a time whenever a new issue has come or a quarter of an hour has passed.
class EphemerisSchedule {
 public:
  /// Of each epoch that goes into the file.
  void NoteEpoch(const MeasurementEpoch& epoch);
  /// Once in each recording cycle: what is to be written now, which from then on counts as written.
  std::vector<SnvMessage> TakeDue();

 private:
  struct Satellite {
    bool inEpoch = false;
    bool due = true;
    std::optional<int> issueWritten;
    WeekTime writtenAt;
  };

  std::optional<int> NextDueEphemeris();
  std::optional<SnvMessage> Take(int prn);

  std::array<Satellite, kGpsSatelliteCount> satellites_;
  WeekTime epochTime_;
  bool firstCycle_ = true;
  int cursor_ = 0;
};

}  // namespace plotvista
