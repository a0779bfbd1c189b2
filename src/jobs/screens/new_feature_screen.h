#pragma once

#include "jobs/screens/job_screen.h"

namespace plotvista {

/// Chooses the type of the next feature, and starts to log it. A grid is offered only as a job's first feature.
class NewFeatureScreen : public FeatureScreen {
 public:
  enum class Level { Outer, Nested };

  explicit NewFeatureScreen(Level level);

 private:
  void ListTypes();
  void StartFeature(int typeIndex);
  void AskToCloseJob();

  const Level level_;
  KitVerticalList& list_;
};

/// Starts and shows a feature like the last of the open job.
void RepeatLastFeature();

}  // namespace plotvista
