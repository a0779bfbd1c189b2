#pragma once

#include <atomic>

#include "base/singleton.h"

namespace plotvista {

/// The value of `setting::SurveyOption` for a kinematic survey that sets off without initialising on a mark.
inline constexpr int kNoInitialisation = 30;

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
};

inline SurveyState& TheSurveyState() { return SurveyState::Instance(); }

}  // namespace plotvista
