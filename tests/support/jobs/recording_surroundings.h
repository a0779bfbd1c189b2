#pragma once

#include "jobs/logging/job_surroundings.h"

namespace plotvista::test {

struct RecordingSurroundings : JobSurroundings {
  void StartRawDataSession() override { recordingRawData = true; }
  void StopRawDataSession() override { recordingRawData = false; }
  bool SecureRawData(Volume) override { return true; }
  std::optional<int> RecordedEpochs() const override { return std::nullopt; }
  double AntennaVerticalHeight() const override { return antennaHeight; }

  double antennaHeight = 0;
  bool recordingRawData = false;
};

}  // namespace plotvista::test
