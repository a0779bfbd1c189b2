#include "jobs/screens/new_feature_screen.h"

#include "jobs/screens/feature_logging_screen.h"
#include "jobs/screens/grid_setup_screen.h"

namespace plotvista {

NewFeatureScreen::NewFeatureScreen(Level level)
    : FeatureScreen(level == Level::Nested ? TextId::NestedFeature : TextId::NewFeature, TitleButton::None),
      level_(level),
      list_(Add<KitVerticalList>(Body(), Frame::Thin, TextStyle{.font = FontId::BArial15})) {
  ListTypes();
  list_.LeaveAtEnds();
  list_.onChoose = [this](const KitListItem& row) { StartFeature(row.id); };

  auto& log = Add<KitTextButton>(kLeftButton, TextId::Log, [this] { StartFeature(*list_.SelectedId()); });
  log.SetEnabled(list_.Count() > 0);
  if (level == Level::Nested) {
    Add<KitTextButton>(kRightButton, TextId::Cancel, ShowCurrentFeature);
  } else {
    Add<KitTextButton>(kRightButton, TextId::Done, [this] { AskToCloseJob(); });
  }
}

void NewFeatureScreen::ListTypes() {
  const JobContainer& container = job_.container;
  for (int i = 0; i < std::ssize(container.types); ++i) {
    const FeatureType& type = container.types[i];
    if (type.shape != FeatureShape::Grid || !job_.FindTypeOfFirstFeature()) list_.AddToEnd(type.name, i);
  }
  if (job_.logger.CanRepeatLastFeature()) list_.SelectId(container.features.Entries().back().typeIndex);
}

void NewFeatureScreen::StartFeature(int typeIndex) {
  if (!RequirePosition() || !ReopenJobForAppend()) return;
  Destroy();
  if (job_.container.types[typeIndex].shape == FeatureShape::Grid) {
    TheDesktop().Add<GridSetupScreen>(typeIndex);
    return;
  }
  if (job_.logger.StartFeature(typeIndex, level_ == Level::Nested)) job_.logger.StartLogging();
  if (!CloseJobIfFull()) ShowCurrentFeature();
}

void NewFeatureScreen::AskToCloseJob() {
  if (AskQuestion(FormatPattern("%s?", {Text(TextId::CloseJob)}), TextId::Warning)) CloseOpenJob();
}

void RepeatLastFeature() {
  ActiveJob& job = TheOpenJob();
  CloseJobScreens();
  const bool canRepeat =
      RequireRawData(job) && RequirePosition() && ReopenJobForAppend() && job.logger.CanRepeatLastFeature();
  const bool isRepeated = canRepeat && job.logger.RepeatLastFeature();
  if (isRepeated) job.pendingLogFeature.reset();
  if (CloseJobIfFull()) return;
  ShowCurrentFeature();
  if (canRepeat && !isRepeated) ShowError(FormatText(TextId::CannotOpenFile, job.file.name));
}

}  // namespace plotvista
