#pragma once

#include "forms/form_screen.h"
#include "survey/next_site.h"
#include "surveydata/control_points.h"
#include "surveydata/survey_state.h"

namespace plotvista {

/// Makes the unit a base station, over a mark that is typed, a control point, or wherever the unit finds itself.
class BaseStationSetupScreen : public FormScreen {
 public:
  BaseStationSetupScreen();

  void OnDestroy() override { site_.End(); }

 private:
  void AddMarkRows();
  void StandOver(const ControlPointRecord& point);
  GeodeticPosition Mark() const;
  void PrepareTyping(PartsOfPosition typed);
  void LeaveSite();
  bool ConfirmLackOfMark();
  void Start();

  SiteLoan site_{SiteUser::BaseStation};
  BaseStationPlan& plan_ = TheSurveyState().basePlan;
  bool withBar_ = false;  ///< A rover is going to initialise on this station's bar.
};

/// With its raw data.
void StopBaseStation();

/// A running base station, which goes on when the screen is left. "Stop" ends it. Where its raw data have ended, on a
/// full volume, the Survey key records again; the rovers notice nothing.
class BaseStationStatusScreen : public FormScreen {
 public:
  BaseStationStatusScreen();

  bool OnKey(Key key) override;

 private:
  void AskToStop();
};

}  // namespace plotvista
