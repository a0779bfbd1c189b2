#include "survey/site_loan.h"

#include <tuple>
#include <utility>

#include "base/text.h"
#include "core/store/memory_file.h"
#include "platform/registry.h"
#include "surveydata/control_points.h"
#include "surveydata/site_id.h"

namespace plotvista {
namespace {

constexpr std::string_view kNextSite = "Next";

/// With which a survey goes on after `site`.
SurveySite NextSite(const SurveySite& site) {
  const SurveySite successor{SkipControlPoints(AdvanceSurveyPointName(site.id)), site.description};
  return TheSurveyState().siteAfterControlPoint.value_or(successor);
}

/// For a restart while the settings have a site that is in use.
void KeepNextSite(const SurveySite& next) {
  std::ignore = Registry::Instance().Write(kSurveySitesKey, kNextSite, next.id + ' ' + next.description);
}

void GiveSettingsTheSiteOf(SiteUser user) {
  const SurveySite present = PresentSite();
  ChangeSite(std::exchange(TheSurveyState().otherSite, present)
                 .value_or(user == SiteUser::Survey ? NextSite({present.id}) : present));
  WriteSettings(setting::SiteUser, user);
}

}  // namespace

SurveySite PresentSite() {
  return {ReadSettings(setting::PointName), ReadSettings(setting::SiteDescription), TheSurveyState().newSiteEntered};
}

void ChangeSite(const SurveySite& site) {
  WriteSettings(setting::PointName, site.id);
  WriteSettings(setting::SiteDescription, site.description);
  TheSurveyState().newSiteEntered = site.isNew;
}

void LeaveControlPoint() {
  if (const auto next = std::exchange(TheSurveyState().siteAfterControlPoint, std::nullopt)) ChangeSite(*next);
}

void OccupyStaticSite() {
  KeepNextSite(NextSite(PresentSite()));
  WriteSettings(setting::SiteUser, SiteUser::StaticSurvey);
  std::ignore = SaveMemoryFile();
}

void RestoreSurveySite() {
  const SiteUser user = ReadSettings(setting::SiteUser);
  if (user == SiteUser::StaticSurvey) WriteSettings(setting::SiteUser, SiteUser::Survey);
  const std::string kept = ReadRegistryString(kSurveySitesKey, kNextSite, "");
  if (user == SiteUser::Survey || kept.size() < kSiteIdLength) return;
  const SurveySite next{kept.substr(0, kSiteIdLength), std::string(Trim(kept.substr(kSiteIdLength)))};
  if (user == SiteUser::BaseStation) {
    TheSurveyState().otherSite = next;
  } else {
    ChangeSite(next);
  }
}

SiteLoan::SiteLoan(SiteUser user) : user_(user), lent_(ReadSettings(setting::SiteUser) != user) {
  if (lent_) GiveSettingsTheSiteOf(user);
}

void SiteLoan::Keep() {
  lent_ = false;
  std::optional<SurveySite>& other = TheSurveyState().otherSite;
  if (user_ == SiteUser::Survey || !other) return;
  if (other->id == ReadSettings(setting::PointName)) {
    *other = NextSite(*other);
    TheSurveyState().siteAfterControlPoint.reset();
  }
  KeepNextSite(*other);
}

void SiteLoan::End() {
  if (!std::exchange(lent_, false) || ReadSettings(setting::SiteUser) != user_) return;
  const std::string left = ReadSettings(setting::PointName);
  GiveSettingsTheSiteOf(user_ == SiteUser::Survey ? SiteUser::BaseStation : SiteUser::Survey);
  // A base station without a site of its own was offered the survey's next one, which the survey may occupy first.
  if (left == ReadSettings(setting::PointName)) TheSurveyState().otherSite.reset();
}

}  // namespace plotvista
