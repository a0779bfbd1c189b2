#pragma once

#include <string>
#include <vector>

#include "jobs/logging/job_surroundings.h"

namespace plotvista::test {

struct RecordingSurroundings : JobSurroundings {
  void StartRawDataSession() override { recordingRawData = true; }
  void StopRawDataSession() override { recordingRawData = false; }
  void ImportWaypoint(std::string_view fields) override { imported.emplace_back(fields); }
  void ImportRoute(std::string_view fields) override { imported.emplace_back(fields); }
  double AntennaVerticalHeight() const override { return 2; }

  bool recordingRawData = false;
  std::vector<std::string> imported;
};

}  // namespace plotvista::test
