#pragma once

#include "jobs/logging/job_store.h"
#include "shell/screens.h"

namespace plotvista {

/// The base of the screens that work on the open job. Whoever closes the job, or changes the current feature under
/// them, calls `CloseJobScreens` first; so `job_` is good while the screen is not destroyed. A message box can outlast
/// it, though: an arrival alarm may lead to another feature meanwhile.
class JobScreen : public TitledDialog {
 protected:
  JobScreen(KitText title, TitleButton button) : TitledDialog(std::move(title), button) {}

  ActiveJob& job_ = TheOpenJob();
};

/// The two screens between which the user works, under the job's name: the quality of the fix and two buttons below
/// what is their own. Next Page leaves them for the page below, while logging goes on; Esc does not.
class FeatureScreen : public JobScreen {
 public:
  bool OnKey(Key key) override;

 protected:
  static constexpr Rect kLeftButton{4, 281, 117, 313};
  static constexpr Rect kRightButton{122, 281, 235, 313};

  FeatureScreen(KitText heading, TitleButton button);
  /// Between the heading and the fields of the fix.
  Rect Body() const;
};

struct FixQualityTexts {
  std::string satellites = "--";  ///< With " W" when corrected by SBAS.
  std::string pdop = "--";
};
FixQualityTexts FormatFixQualityTexts();

/// Of room for a job.
bool IsFull(Volume volume);
/// Says what could not be done on `volume`. Where that is out or write-protected, this is the reason.
void ShowRefusal(std::string_view what, Volume volume, std::string_view reason = "");
/// The same with the name of the file, of which a full volume may take no more.
void ShowRefusedFile(TextId what, std::string_view fileName, Volume volume);

/// Closes them, and all that lies over them.
void CloseJobScreens();

// The steps that several screens share. Each tells the user when it fails.

bool RequirePosition();
/// Of the feature being logged.
bool RequireRawData(const ActiveJob& job);
bool ReopenJobForAppend(std::optional<FeatureId> edited = {});
void EndCurrentFeature(ActiveJob& job);
/// For what would end the feature being logged on the way, when the user may mean to go on with it. Raw data that never
/// come keep nobody here, unlike `RequireRawData`.
bool AskToEndFeature();
/// With its screens. Harmless without a job.
void CloseOpenJob();
/// Closes the open job, unless the user would rather go on with the feature being logged.
bool AskToEndJob();
/// True when the job had no more room, and so was closed.
bool CloseJobIfFull();

}  // namespace plotvista
