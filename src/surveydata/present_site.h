#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "surveydata/control_points.h"
#include "surveydata/survey_state.h"

namespace plotvista {

/// The site of the settings, which have only one.
SurveySite PresentSite();
void ChangeSite(const SurveySite& site);
/// To `site`, or to the first free one after it.
void ChangeToFreeSite(const SurveySite& site);

/// The user has typed an ID that no control point has.
void GoToTypedSite(const std::string& id);
/// The survey's own next site is put by until it leaves the control point.
void GoToControlPoint(const ControlPointRecord& point);
/// Nothing happens on a site that was not taken from the control points.
void LeaveControlPoint();
/// When the settings have the survey's own next site, or one after it, again. False without a control point.
bool ForgetControlPoint();
/// Gives the settings the survey's own next site, whoever else had them, and forgets all other sites. Returns its ID.
std::string ReturnToSurveySite();

// The registry keeps other sites than the present one over a restart.
inline constexpr std::string_view kSurveySitesKey = R"(\Software\Korvane\SurveySites)";
inline constexpr std::string_view kNextSite = "Next";  ///< the survey's, while a base station has the settings
inline constexpr std::string_view kBaseSite = "Base";  ///< the base station's, while a survey has them
inline constexpr std::string_view kSiteAfterControlPoint = "AfterControlPoint";
inline constexpr std::string_view kUnsavedSite = "Unsaved";  ///< which the memory file lacks
inline constexpr std::string_view kTypedSite = "Typed";
void KeepSite(std::string_view name, const SurveySite& site);
std::optional<SurveySite> ReadKeptSite(std::string_view name);

/// The user has typed this ID, and no other since.
bool IsTypedSite(std::string_view id);
/// The user has typed the survey's present site, or taken it from the control points.
bool IsSiteChosen();

}  // namespace plotvista
