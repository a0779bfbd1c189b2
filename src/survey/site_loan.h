#pragma once

#include "core/store/settings.h"
#include "surveydata/present_site.h"

namespace plotvista {

/// For a static survey, which takes hours: should the battery be flat before its end, the site is done all the same.
void OccupyStaticSite();
/// Between two sites, with all stores. The registry takes the next site's ID where the memory file finds no room.
void SaveNextSite(const SurveySite& next = PresentSite());
/// While a line uses up IDs, `used` of them so far: should the battery be flat, and the card out at the next start,
/// none of them comes again.
void ReserveSites(int used);
/// At the start of the program, which may have ended while a base station or a static survey had the settings' site.
void RestoreSurveySite();
/// When a survey or a base station is set up: the survey's next site is none that the files hold, or that the registry
/// tells of without them, nor a control point that the user has not chosen.
void SkipUsedSites();

/// Gives the settings the site of a base station or of a survey while its form is open. A base station stays on its own
/// site, and a survey goes on from its last one.
class SiteLoan {
 public:
  explicit SiteLoan(SiteUser user);

  /// The site is going to be occupied.
  void Keep();
  /// When the form closes: without `Keep`, the settings get back the site that they had.
  void End();

 private:
  const SiteUser user_;
  bool lent_;
};

}  // namespace plotvista
