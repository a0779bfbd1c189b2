#pragma once

#include "forms/form_screen.h"
#include "survey/survey_session.h"

namespace plotvista {

/// A survey while it runs: how good the data are, and the commands that log. The Survey key logs too. Next Page lays
/// the navigation pages over it, from where the Survey key leads back; Esc ends the survey, after asking.
class SurveySessionScreen : public FormScreen {
 public:
  /// After `SurveySession::OpenFiles`.
  explicit SurveySessionScreen(const SurveyPlan& plan);

  bool OnKey(Key key) override;
  void OnDestroy() override;

 private:
  std::vector<StatusRow> RealTimeStatus() const;
  std::vector<StatusRow> RecordingStatus() const;
  StatusField AntennaField() const;
  StatusField ElapsedField() const;
  StatusField ProgressField() const;
  void AddCommands();
  TextId LogCommand() const;

  /// Starts the plan's work, or stops it.
  void Log();
  void Watch();
  void CheckActivity();
  void ChooseTarget();
  void AskToEnd();
  bool IsTravelling() const { return session_.Doing() == SurveySession::Activity::Travelling; }

  SurveySession session_;
};

}  // namespace plotvista
