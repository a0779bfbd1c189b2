#pragma once

#include <functional>
#include <string>

#include "receiver/receiver_link.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/recording/vector_file_writer.h"
#include "receiver/solution/base_output.h"
#include "receiver/solution/engine_interface.h"
#include "surveydata/survey_state.h"

namespace plotvista {

/// How the receiver and the engine keep time. The defaults are real time; a simulation drives both.
struct PositioningPace {
  const Clock* receiverClock = nullptr;  ///< null for the device's clock
  /// In lock-step, the receiver's thread also does the recorder's work.
  engine::Scheduling engine = engine::Scheduling::Threads;
};

/// The whole road of a position: from the receiver's bytes through the engine to the current fix, the survey's files
/// and the output ports. While one lives, everything in this folder can be reached. Make it after `StartDataStores`.
class Positioning {
 public:
  struct Setup {
    /// Answers what comes in on the data ports.
    PortService& host;
    /// See `SolutionIntake`.
    std::function<void()> onFix = [] {};
    /// See `ReceiverLink`.
    std::string commandLinePort{};
    RawDataRecorder::AntennaNote antennaNote = RawDataRecorder::AntennaNote::FromSettings;
    PositioningPace pace{};
  };

  /// No thread runs yet.
  explicit Positioning(Setup setup);
  ~Positioning() { Stop(); }

  void Start();
  /// When the unit may have been carried elsewhere unnoticed: ends the base station, completes the survey's files, and
  /// forgets the position and all that RTK has fixed. Recording goes on, in another file, in the mode that always
  /// records.
  void StartAfresh();
  /// Ends every thread and completes the survey's files.
  void Stop();

 private:
  const engine::Scheduling scheduling_;
  SurveyState survey_;
  RawDataRecorder recorder_;
  VectorFileWriter vectors_;
  SolutionIntake intake_;
  EngineInterface engine_;
  BaseOutput base_;
  ReceiverLink link_;
};

}  // namespace plotvista
