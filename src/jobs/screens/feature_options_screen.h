#pragma once

#include "jobs/screens/action_list_popup.h"
#include "jobs/screens/job_screen.h"

namespace plotvista {

/// What can be done to the current feature. It lies over that feature's screen.
class FeatureOptionsScreen : public ActionListPopup {
 public:
  explicit FeatureOptionsScreen(ActiveJob& job);
};

}  // namespace plotvista
