#include "survey/site_loan.h"

#include <utility>

#include "surveydata/site_id.h"
#include "surveydata/survey_state.h"

namespace plotvista {
namespace {

void GiveSettingsTheSiteOf(SiteUser user) {
  SurveyState& state = TheSurveyState();
  const SurveySite present{ReadSettings(setting::PointName), ReadSettings(setting::SiteDescription),
                           state.newSiteEntered};
  const SurveySite next =
      std::exchange(state.otherSite, present)
          .value_or(user == SiteUser::Survey ? SurveySite{AdvanceSurveyPointName(present.id)} : present);
  WriteSettings(setting::PointName, next.id);
  WriteSettings(setting::SiteDescription, next.description);
  state.newSiteEntered = next.isNew;
  WriteSettings(setting::SiteUser, user);
}

}  // namespace

SiteLoan::SiteLoan(SiteUser user) : user_(user), lent_(ReadSettings(setting::SiteUser) != user) {
  if (lent_) GiveSettingsTheSiteOf(user);
}

void SiteLoan::Keep() {
  lent_ = false;
  std::optional<SurveySite>& other = TheSurveyState().otherSite;
  if (user_ == SiteUser::Survey || !other || other->id != ReadSettings(setting::PointName)) return;
  *other = {AdvanceSurveyPointName(other->id), other->description};
}

void SiteLoan::End() {
  if (!std::exchange(lent_, false) || ReadSettings(setting::SiteUser) != user_) return;
  const std::string left = ReadSettings(setting::PointName);
  GiveSettingsTheSiteOf(user_ == SiteUser::Survey ? SiteUser::BaseStation : SiteUser::Survey);
  // A base station without a site of its own was offered the survey's next one, which the survey may occupy first.
  if (left == ReadSettings(setting::PointName)) TheSurveyState().otherSite.reset();
}

}  // namespace plotvista
