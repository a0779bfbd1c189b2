#include "survey/register_survey.h"

#include "core/alarms/alarms.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/recording/vector_file_writer.h"
#include "receiver/solution/base_output.h"
#include "survey/base_station_screens.h"
#include "survey/rtk_init_popup.h"
#include "survey/survey_settings_screen.h"
#include "surveydata/survey_state.h"

namespace plotvista {
namespace {

/// Opens the screen, or the base station's status while that runs.
template <typename Screen>
void OpenUnlessBaseRuns() {
  if (TheBaseOutput().IsRunning()) {
    TheDesktop().Add<BaseStationStatusScreen>();
  } else {
    TheDesktop().Add<Screen>();
  }
}

/// The next one is started where the unit stands then.
void LeaveMark() {
  if (auto* const status = TheDesktop().FindWindow<BaseStationStatusScreen>()) status->Destroy();
  if (!TheDesktop().FindWindow<BaseStationSetupScreen>()) TheSurveyState().basePlan = {};
}

}  // namespace

void RegisterSurvey(Shell& shell) {
  shell.Queries().isSurveyOpen = [] { return TheSurveyState().sessionOpen.load(); };
  shell.RegisterActivity([] {
    return !TheBaseOutput().IsRunning() ||
           AskQuestion(FormatText(TextId::AskClose, Text(TextId::BaseStation)), TextId::Warning);
  });
  shell.RegisterActivity(
      [] { return !TheSurveyState().sessionOpen || AskQuestion(TextId::AskCloseCurrentFile, TextId::Survey); });
  shell.RegisterRecording([] { return !TheRawDataRecorder().FileName() || TheRawDataRecorder().SecureRawData(); });
  shell.RegisterRecording([] { return TheVectorFile().SecureVectorFile(); });
  shell.RegisterCommand(CommandId::SurveySettings, OpenUnlessBaseRuns<SurveySettingsScreen>);
  shell.RegisterCommand(CommandId::BaseStation, OpenUnlessBaseRuns<BaseStationSetupScreen>,
                        [] { return !TheSurveyState().sessionOpen; });
  shell.RegisterScreen<RtkInitPopup>(CommandId::InitializeRtk, [] { return !TheBaseOutput().IsRunning(); });
}

bool LeaveSurveyedPlace() {
  const SurveyState& state = TheSurveyState();
  // A rover for post-processing is initialised anew, also between two sites.
  const bool surveys = state.occupying || state.autoPointLoggingFlag || state.checkLossOfLock;
  const bool initialises = AbandonRtkInitialisation();
  LeaveMark();
  return surveys || initialises || TheBaseOutput().IsRunning();
}

void WatchBaseStation() {
  if (!TheBaseOutput().IsCarriedOff()) return;
  StopBaseStation();
  LeaveMark();
  RaiseCarriedBaseAlarm();
}

}  // namespace plotvista
