#pragma once

#include "forms/form_screen.h"
#include "survey/next_site.h"
#include "survey/survey_plan.h"

namespace plotvista {

/// What the Survey key opens: the kind of survey, its first site and its antenna. "Start" replaces it by the session.
class SurveySettingsScreen : public FormScreen {
 public:
  SurveySettingsScreen();

  void OnDestroy() override { site_.End(); }

 private:
  void AddRows();
  void Start();

  SiteLoan site_{SiteUser::Survey};
};

/// The part of those settings that may change between two sites of a running survey.
void OpenNextSiteSettings(const SurveyPlan& plan);

}  // namespace plotvista
