#include "survey/next_site.h"

#include <optional>
#include <tuple>
#include <utility>

#include "core/store/memory_file.h"
#include "jobs/screens/please_wait.h"
#include "receiver/recording/stored_sites.h"
#include "surveydata/site_id.h"

namespace plotvista {
namespace {

/// With which a survey goes on after `site`.
SurveySite NextSite(const SurveySite& site) {
  const SurveyState& state = TheSurveyState();
  const std::string successor = state.sitesOccupied.FindFree(AdvanceSurveyPointName(site.id));
  return state.siteAfterControlPoint.value_or(SurveySite{successor, site.description});
}

/// Between two sites, with all stores. The registry takes the next site where the memory file finds no room.
void SaveNextSite(const SurveySite& next = PresentSite()) {
  if (!SaveMemoryFile()) return KeepSite(kUnsavedSite, next);
  if (ReadKeptSite(kUnsavedSite)) KeepSite(kUnsavedSite, {});
}

/// Within half a round of four digits. A site that is not may be left from an earlier survey.
bool IsAhead(std::string_view site, std::string present) {
  constexpr int kFarthest = 5000;
  for (int steps = 0; steps < kFarthest; ++steps) {
    present = AdvanceSurveyPointName(present);
    if (present == site) return true;
  }
  return false;
}

/// The registry may be newer than the memory file, for which there was no room, or a line may have begun on the point.
void LeaveOutdatedControlPoint() {
  const std::string present = ReadSettings(setting::PointName);
  const std::optional<SurveySite>& next = TheSurveyState().siteAfterControlPoint;
  const std::optional<SurveySite>& unsaved = TheSurveyState().unsavedSite;
  if (next) {
    if (unsaved || next->id == present) LeaveControlPoint();
  } else if (unsaved && GetControlPoint(present) && !IsTypedSite(present)) {
    ChangeSite(*unsaved);
  }
}

void SkipStoredSitesBehindNotice() {
  std::optional<PleaseWait> notice;
  SkipStoredSites([&notice] { notice.emplace(); });
}

/// When a survey or a base station is set up: the card may be back, and the user may have added control points.
void SkipUsedSites() {
  SkipStoredSitesBehindNotice();
  const auto unsaved = std::exchange(TheSurveyState().unsavedSite, std::nullopt);
  if (unsaved && IsAhead(unsaved->id, ReadSettings(setting::PointName))) {
    ChangeSite(*unsaved);
    SaveNextSite();
  }
  if (!IsSiteChosen()) WriteSettings(setting::PointName, SkipControlPoints(ReadSettings(setting::PointName)));
}

void GiveSettingsTheSiteOf(SiteUser user) {
  const SurveySite present = PresentSite();
  ChangeSite(std::exchange(TheSurveyState().otherSite, present)
                 .value_or(user == SiteUser::Survey ? NextSite({present.id}) : present));
  WriteSettings(setting::SiteUser, user);
  KeepSite(user == SiteUser::BaseStation ? kNextSite : kBaseSite, present);
}

}  // namespace

void LeaveSite(const std::string& site, int used) {
  WriteSettings(setting::SiteUser, SiteUser::Survey);
  if (used > 0) WriteSettings(setting::PointName, TheSurveyState().sitesOccupied.Add(site, used));
  if (ReadSettings(setting::PointName) != site) {
    if (IsTypedSite(site)) KeepSite(kTypedSite, {});
    LeaveControlPoint();
  }
  SaveNextSite();
}

bool FollowAutomaticPoints(const std::string& site) {
  if (ReadSettings(setting::PointName) == site || !ForgetControlPoint()) return false;
  SaveNextSite();
  return true;
}

void OccupyStaticSite() {
  const SurveySite next = NextSite(PresentSite());
  KeepSite(kNextSite, next);
  WriteSettings(setting::SiteUser, SiteUser::StaticSurvey);
  SaveNextSite(next);
}

void ReserveSites(int used) {
  constexpr int kAhead = 100;
  SurveySite next = PresentSite();
  next.id = AdvanceSurveyPointName(next.id, used + kAhead);
  KeepSite(kUnsavedSite, next);
}

void RestoreSurveySite() {
  const SiteUser user = ReadSettings(setting::SiteUser);
  const std::string present = ReadSettings(setting::PointName);
  TheSurveyState().newSiteEntered = IsTypedSite(present) && !GetControlPoint(present);
  TheSurveyState().siteAfterControlPoint = ReadKeptSite(kSiteAfterControlPoint);
  TheSurveyState().unsavedSite = ReadKeptSite(kUnsavedSite);
  TheSurveyState().otherSite = ReadKeptSite(user == SiteUser::BaseStation ? kNextSite : kBaseSite);
  if (user == SiteUser::StaticSurvey) {
    WriteSettings(setting::SiteUser, SiteUser::Survey);
    LeaveControlPoint();
    if (const auto next = ReadKeptSite(kNextSite)) ChangeSite(*next);
  } else if (user == SiteUser::Survey) {
    LeaveOutdatedControlPoint();
  }
  SkipStoredSitesBehindNotice();
}

SiteLoan::SiteLoan(SiteUser user) : user_(user), lent_(ReadSettings(setting::SiteUser) != user) {
  if (user == SiteUser::Survey) {
    if (lent_) GiveSettingsTheSiteOf(user);
    SkipUsedSites();
  } else if (lent_) {
    SkipUsedSites();  // A base station without a site of its own is offered the survey's next one.
    GiveSettingsTheSiteOf(user);
  }
}

void SiteLoan::Keep() {
  lent_ = false;
  std::optional<SurveySite>& other = TheSurveyState().otherSite;
  if (user_ == SiteUser::Survey || !other) return;
  if (other->id == ReadSettings(setting::PointName)) {
    *other = NextSite(*other);
    ForgetControlPoint();
  }
  KeepSite(kNextSite, *other);
}

void SiteLoan::End() {
  if (!std::exchange(lent_, false) || ReadSettings(setting::SiteUser) != user_) return;
  const std::string left = ReadSettings(setting::PointName);
  const bool isOffered = user_ == SiteUser::BaseStation && !ReadKeptSite(kBaseSite);
  GiveSettingsTheSiteOf(user_ == SiteUser::Survey ? SiteUser::BaseStation : SiteUser::Survey);
  // A base station without a site of its own was offered the survey's next one, which the survey may occupy first.
  if (isOffered && left == ReadSettings(setting::PointName)) {
    TheSurveyState().otherSite.reset();
    KeepSite(kBaseSite, {});
  }
}

}  // namespace plotvista
