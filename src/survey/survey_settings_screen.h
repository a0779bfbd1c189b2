#pragma once

#include "forms/form_screen.h"
#include "survey/survey_plan.h"

namespace plotvista {

/// What the Survey key opens: the kind of survey, its first site and its antenna. "Start" replaces it by the session.
class SurveySettingsScreen : public FormScreen {
 public:
  SurveySettingsScreen();

 private:
  void AddRows();
  void Start();
};

/// The part of those settings that may change between two sites of a running survey.
void OpenNextSiteSettings(const SurveyPlan& plan);

}  // namespace plotvista
