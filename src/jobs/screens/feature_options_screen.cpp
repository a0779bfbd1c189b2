#include "jobs/screens/feature_options_screen.h"

#include "jobs/screens/feature_logging_screen.h"
#include "jobs/screens/interval_screens.h"
#include "jobs/screens/new_feature_screen.h"
#include "jobs/screens/offset_entry_screen.h"

namespace plotvista {
namespace {

constexpr Rect kArea{20, 80, 219, 219};

void AskToDelete(JobLogger& logger, std::string_view typeName) {
  if (!AskQuestion(FormatText(TextId::AskDelete, typeName), TextId::Warning)) return;
  CloseJobScreens();
  logger.DeleteCurrentFeature();
  ShowCurrentFeature();
}

}  // namespace

FeatureOptionsScreen::FeatureOptionsScreen(ActiveJob& job) : ActionListPopup(kArea, TextId::Options) {
  JobLogger& logger = job.logger;
  const FeatureType& type = *job.FindTypeOf(logger.GetCurrentFeature());

  if (type.HasVertices() && logger.IsLogging()) {
    Offer(FormatText(TextId::PauseFeature, type.name), [&logger] { logger.PauseLogging(); });
  } else if (type.HasVertices() && !logger.IsFull()) {
    Offer(FormatText(TextId::ResumeFeature, type.name), [&logger] {
      if (RequirePosition() && ReopenJobForAppend()) logger.StartLogging();
    });
  }
  if (logger.CanRepeatAttributes(job.lastEndedFeature)) {
    // The job may have to go on in another file meanwhile.
    Offer(TextId::RepeatAttributes, [&job, fileName = job.file.name] {
      if (job.logger.RepeatAttributes(*job.lastEndedFeature)) return;
      ShowError(FormatText(TextId::CannotOpenFile, fileName));
    });
  }
  Offer(TextId::Offset, [] { TheDesktop().Add<OffsetEntryScreen>(); });
  if (logger.CanNest()) {
    Offer(TextId::NestFeature, [] {
      CloseJobScreens();
      TheDesktop().Add<NewFeatureScreen>(NewFeatureScreen::Level::Nested);
    });
  }
  if (type.HasVertices()) Offer(TextId::LoggingInterval, [] { TheDesktop().Add<LogIntervalTypeScreen>(); });
  if (logger.CanDeleteCurrent()) {
    Offer(FormatText(TextId::DeleteFeature, type.name), [&logger, &type] { AskToDelete(logger, type.name); });
  }
}

}  // namespace plotvista
