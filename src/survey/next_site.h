#pragma once

#include "core/store/settings.h"
#include "surveydata/present_site.h"

// With which site ID a survey goes on
//
// The settings have it, whatever the survey is doing. An ID is free when no site of the running survey and no control
// point has it.
//
//   what happens                                        the next ID
//   -----------------------------------------------------------------------------------------------------------------
//   a point is stored, or a static site with data ends  the first free one after it
//   a line is paused                                    the first free one after its last epoch or automatic point
//   any of these on a control point that was chosen     the one from before, or the first free one after that; a line
//                                                       takes it for its second automatic point
//   a site is cut short, or cannot be stored            the same
//
//   an ID is typed, or a control point chosen           that one, even when it was used before
//   a host names the site ("SIT")                       that one
//   the next ID becomes a control point                 the first free one after it
//   a base station starts on the next ID                the first free one after it
//   a base station starts on an ID of its own           the same
//
//   the program ends and starts again                   the same
//   ... and the newest files have more sites            the one after these, unless the next ID was typed or chosen
//   ... after a kill at a static site                   the first free one after it
//   ... after a kill in a line, and its card is out     one that is up to 100 farther on
//   a card is back that was out at the start            as after a start, when the next survey is set up
//   the settings are reset, or all memory is cleared    the same
//   the memory file is lost                             the one after the sites in the newest files

namespace plotvista {

/// The survey's work at `site` has ended, with `used` IDs from there on in the raw-data file. In real time it is none,
/// as the vector file has counted for itself.
void LeaveSite(const std::string& site, int used);
/// Automatic points leave the control point that their line began on by themselves. Whether those of the line from
/// `site` have done so since the last call.
bool FollowAutomaticPoints(const std::string& site);
/// For a static survey, which takes hours: should the battery be flat before its end, the site is done all the same.
void OccupyStaticSite();
/// While a line uses up IDs, `used` of them so far: should the battery be flat, and the card out at the next start,
/// none of them comes again.
void ReserveSites(int used);
/// At the start of the program, which may have ended while a base station or a static survey had the settings' site.
void RestoreSurveySite();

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
