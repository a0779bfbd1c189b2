#pragma once

#include "core/store/settings.h"
#include "jobs/logging/job_surroundings.h"
#include "receiver/host/route_sentences.h"
#include "receiver/host/waypoint_sentences.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "surveydata/antenna.h"
#include "surveydata/survey_state.h"

namespace plotvista {

/// Gives the open job the raw-data recorder, the host link's readers of sentences and the antenna's height.
class JobServices final : public JobSurroundings {
 public:
  // The recorder raises an alarm of its own when it cannot make its file.
  void StartRawDataSession() override { TheRawDataRecorder().StartRawDataSession(); }
  // A survey, a base station and the receiver mode record into the same file as a job, and close it when they end.
  void StopRawDataSession() override {
    const bool goesOn = TheSurveyState().sessionOpen || TheBaseOutput().IsRunning() ||
                        ReadSettings(setting::ReceiverMode) == ReceiverMode::PostProcessing;
    if (!goesOn) TheRawDataRecorder().StopRawDataSession();
  }

  // A line that is refused leaves the job and the other lines usable.
  void ImportWaypoint(std::string_view fields) override { ParseWaypointSentence(fields); }
  void ImportRoute(std::string_view fields) override { routes_.ParseRouteSentence(fields); }

  double AntennaVerticalHeight() const override { return ComputeAntennaVerticalHeight(); }

 private:
  RouteUpload routes_;
};

}  // namespace plotvista
