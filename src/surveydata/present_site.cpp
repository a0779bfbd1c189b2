#include "surveydata/present_site.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "base/plain_text.h"
#include "base/text.h"
#include "core/store/settings.h"
#include "platform/registry.h"

namespace plotvista {

SurveySite PresentSite() {
  return {ReadSettings(setting::PointName), ReadSettings(setting::SiteDescription), TheSurveyState().newSiteEntered};
}

void ChangeSite(const SurveySite& site) {
  WriteSettings(setting::PointName, site.id);
  WriteSettings(setting::SiteDescription, site.description);
  TheSurveyState().newSiteEntered = site.isNew;
}

void ChangeToFreeSite(const SurveySite& site) {
  const std::string id = TheSurveyState().sitesOccupied.FindFree(site.id);
  ChangeSite(id == site.id ? site : SurveySite{id, site.description});
}

void GoToTypedSite(const std::string& id) {
  if (ReadSettings(setting::SiteUser) == SiteUser::Survey) LeaveControlPoint();
  WriteSettings(setting::PointName, id);
  TheSurveyState().newSiteEntered = true;
  KeepSite(kTypedSite, {id});
}

void GoToControlPoint(const ControlPointRecord& point) {
  std::optional<SurveySite>& next = TheSurveyState().siteAfterControlPoint;
  if (!next && ReadSettings(setting::SiteUser) == SiteUser::Survey) {
    next = PresentSite();
    KeepSite(kSiteAfterControlPoint, *next);
  }
  ChangeSite({point.id.c_str(), point.description.c_str()});
}

void LeaveControlPoint() {
  if (!TheSurveyState().siteAfterControlPoint) return;
  ChangeToFreeSite(*TheSurveyState().siteAfterControlPoint);
  ForgetControlPoint();
}

bool ForgetControlPoint() {
  if (!std::exchange(TheSurveyState().siteAfterControlPoint, std::nullopt)) return false;
  KeepSite(kSiteAfterControlPoint, {});
  return true;
}

std::string ReturnToSurveySite() {
  const auto other = std::exchange(TheSurveyState().otherSite, std::nullopt);
  KeepSite(kBaseSite, {});
  if (other && ReadSettings(setting::SiteUser) == SiteUser::BaseStation) ChangeSite(*other);
  WriteSettings(setting::SiteUser, SiteUser::Survey);
  LeaveControlPoint();
  return ReadSettings(setting::PointName);
}

void KeepSite(std::string_view name, const SurveySite& site) {
  std::ignore = Registry::Instance().Write(kSurveySitesKey, name, ToUtf8(site.id) + ' ' + ToUtf8(site.description));
}

std::optional<SurveySite> ReadKeptSite(std::string_view name) {
  const std::string kept = ReadRegistryString(kSurveySitesKey, name, "");
  const std::size_t end = std::min(kept.find(' '), kept.size());
  if (end == 0) return std::nullopt;
  return SurveySite{FromUtf8(kept.substr(0, end)), FromUtf8(Trim(std::string_view(kept).substr(end)))};
}

bool IsTypedSite(std::string_view id) {
  const std::optional<SurveySite> typed = ReadKeptSite(kTypedSite);
  return typed && typed->id == id;
}

bool IsSiteChosen() { return TheSurveyState().siteAfterControlPoint || IsTypedSite(ReadSettings(setting::PointName)); }

}  // namespace plotvista
