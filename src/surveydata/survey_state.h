#pragma once

#include <atomic>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/singleton.h"
#include "core/geodesy/position.h"
#include "platform/files/volumes.h"
#include "surveydata/control_points.h"
#include "surveydata/occupied_sites.h"

namespace plotvista {

/// How a post-processed rover gets its first ambiguities. The numbers are those of `setting::SurveyOption`.
enum class SurveyStart { None = 30, Bar, KnownPoint };

/// What a base station sends.
struct BaseStationPlan {
  std::optional<GeodeticPosition> mark;  ///< Nothing for the current position, which is then taken at the start.
  // What of the mark has not been typed:
  PartsOfPosition ofFix;     ///< It is the current position's until the start,
  PartsOfPosition notFixed;  ///< or was that of an earlier start, before that position was fixed,
  PartsOfPosition ofSite;    ///< or is that of the site `typedAt`, where the rest was typed.
  std::string typedAt;
  /// Whose mark it is, also when that control point is gone or has none; empty when it is typed, or the current
  /// position was chosen.
  std::string site;
  int period = 1;  ///< Seconds between two sets of observations.
};

/// The point that is going to be occupied next.
struct SurveySite {
  std::string id;
  std::string description;
  bool isNew = false;  ///< as `SurveyState::newSiteEntered`
};

/// What the survey screens tell the rest of the program. It is not saved, and any thread may use it.
struct SurveyState : Singleton<SurveyState> {
  /// The survey session screen is on the desktop.
  std::atomic<bool> sessionOpen = false;
  /// The antenna stands on a mark.
  std::atomic<bool> occupying = false;
  /// Solutions go into the vector file by themselves, at the logging interval.
  std::atomic<bool> autoPointLoggingFlag = false;
  /// The user has typed a site ID that is to become a control point. The recorder clears this when it has added it.
  std::atomic<bool> newSiteEntered = false;
  /// A recorded epoch with too few unbroken carriers raises the loss-of-lock alarm.
  std::atomic<bool> checkLossOfLock = false;

  /// In the present survey, or in one static survey after the other.
  OccupiedSites sitesOccupied;

  /// As `SkipControlPoints` last read them; under the global data lock.
  std::vector<ControlPointRecord> lastControlPoints;

  // For the main thread only:

  /// As the base station's form was left, for the next start.
  BaseStationPlan basePlan;
  /// The settings have one site. This is that of the other `SiteUser`, once there has been one.
  std::optional<SurveySite> otherSite;
  /// With which a survey goes on after the control point that is its present site.
  std::optional<SurveySite> siteAfterControlPoint;
  /// With which the first survey goes on unless the files of the last run tell better.
  std::optional<SurveySite> unsavedSite;
  /// Where the point name has been moved on past the stored sites.
  std::set<Volume> volumesSkipped;
};

inline SurveyState& TheSurveyState() { return SurveyState::Instance(); }

}  // namespace plotvista
