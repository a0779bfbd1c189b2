#pragma once

#include "jobs/screens/job_screen.h"

namespace plotvista {

/// What can be done to the current feature. It lies over that feature's screen, and closes before it acts.
class FeatureOptionsScreen : public ListPopup {
 public:
  explicit FeatureOptionsScreen(ActiveJob& job);

 private:
  void Offer(KitText text, std::function<void()> action);

  KitVerticalList& list_;
};

}  // namespace plotvista
