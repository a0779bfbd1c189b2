#pragma once

#include "core/alarms/alarm_monitor.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "jobs/logging/job_surroundings.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "surveydata/antenna.h"
#include "surveydata/survey_state.h"

namespace plotvista {

/// Gives the open job the raw-data recorder and the antenna's height.
class JobServices final : public JobSurroundings {
 public:
  // The recorder raises an alarm of its own when it cannot make its file.
  void StartRawDataSession() override {
    TheRawDataRecorder().StartRawDataSession();
    SetDataCollectionActive(true);
  }
  // A survey, a base station and the receiver mode record into the same file as a job, and close it when they end.
  void StopRawDataSession() override {
    const bool goesOn = TheSurveyState().sessionOpen || TheBaseOutput().IsRunning() ||
                        ReadSettings(setting::ReceiverMode) == ReceiverMode::PostProcessing;
    if (goesOn) return;
    TheRawDataRecorder().StopRawDataSession();
    SetDataCollectionActive(ReadSettings(setting::ReceiverMode) != ReceiverMode::Navigation);
  }
  // Without an open file nothing is left to secure, or an alarm has told so.
  bool SecureRawData(Volume volume) override {
    return !TheRawDataRecorder().FileName() || TheRawDataRecorder().SecureRawData(volume);
  }
  // Without the external antenna, of which an alarm tells, nothing is recorded.
  std::optional<int> RecordedEpochs() const override {
    if (!TheRawDataRecorder().IsRecording() || !IsExternalAntennaConnected()) return std::nullopt;
    return TheRawDataRecorder().RecordedEpochCount();
  }

  double AntennaVerticalHeight() const override { return ComputeAntennaVerticalHeight(); }
};

}  // namespace plotvista
