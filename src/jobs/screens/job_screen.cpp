#include "jobs/screens/job_screen.h"

#include "base/text.h"
#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "jobs/screens/please_wait.h"
#include "receiver/solution/solution_intake.h"

namespace plotvista {
namespace {

constexpr int kHeadingHeight = 22;
constexpr Rect kSatellitesField{4, 225, 62, 275};
constexpr Rect kPdopField{66, 225, 117, 275};
constexpr Rect kSolutionField{122, 225, 235, 275};
constexpr int kGapAboveFields = 5;

/// Less than a small job takes, with its feature library.
constexpr std::uint64_t kFullBelowFreeBytes = 4096;

}  // namespace

FeatureScreen::FeatureScreen(KitText heading, TitleButton button)
    : JobScreen([] { return TheOpenJob().Name(); }, button) {
  Add<KitLabel>(Client().CutTop(kHeadingHeight).Inset(4, 0), std::move(heading), TextStyle{.font = FontId::BArial16});
  const auto addField = [this](Rect bounds, TextId caption, KitText value) {
    KitLabel& label = Add<PageHeader>(bounds, std::move(value)).Caption();
    label.SetText(caption);
    label.Style().align = Align::Centre;
  };
  addField(kSatellitesField, TextId::SatCount, [] { return FormatFixQualityTexts().satellites; });
  addField(kPdopField, TextId::Pdop, [] { return FormatFixQualityTexts().pdop; });
  addField(kSolutionField, TextId::Solution, [] { return GetSolutionTypeLabel(); });
}

Rect FeatureScreen::Body() const {
  return {kSatellitesField.left, Client().top + kHeadingHeight, kSolutionField.right,
          kSolutionField.top - kGapAboveFields};
}

bool FeatureScreen::OnKey(Key key) {
  switch (key) {
    case Key::NextPage: Destroy(); return true;
    case Key::Menu: OpenContextMenu(ScreenKind::FeatureScreen); return true;
    default: return KitDecoratedWindow::OnKey(key);
  }
}

FixQualityTexts FormatFixQualityTexts() {
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!fix || !HasStatus(Status::PositionAvailable)) return {};
  return {Format("%d%s", fix->satellitesUsed, fix->sbas ? " W" : ""), Format("%.1f", double{fix->pdop})};
}

bool IsFull(Volume volume) {
  const std::optional<VolumeSpace> space = QueryVolumeSpace(volume);
  return space && space->freeBytes < kFullBelowFreeBytes;
}

void ShowRefusal(std::string_view what, Volume volume, std::string_view reason) {
  if (!IsVolumePresent(volume)) {
    reason = Text(TextId::NoSdCard);
  } else if (!IsVolumeWritable(volume)) {
    reason = Text(volume == Volume::Card ? TextId::CardWriteProtected : TextId::ErrorWritingFile);
  }
  ShowError(FormatPattern("%s$%s", {what, reason}));
}

void ShowRefusedFile(TextId what, std::string_view fileName, Volume volume) {
  ShowRefusal(FormatText(what, fileName), volume, IsFull(volume) ? Text(TextId::NotEnoughSpace) : "");
}

void CloseJobScreens() {
  bool reached = false;
  for (KitWindow* window : TheDesktop().Windows()) {
    reached |= dynamic_cast<JobScreen*>(window) != nullptr;
    if (reached) window->Destroy();
  }
}

bool RequirePosition() {
  const bool simulated = HasStatus(Status::SimulatorRunning);
  if (!simulated && HasStatus(Status::PositionAvailable)) return true;
  ShowMessage(simulated ? TextId::SimulateActivated : TextId::PositionFixNotComputed, TextId::Attention);
  return false;
}

bool RequireRawData(const ActiveJob& job) {
  if (!job.logger.AwaitsRawData()) return true;
  ShowMessage(TextId::PleaseWait, TextId::Attention);
  return false;
}

bool ReopenJobForAppend(std::optional<FeatureId> edited) {
  JobStore& store = JobStore::Instance();
  const auto reopen = [&] { return store.ReopenForAppend(edited); };
  if (store.IsFileOpen() ? reopen() : ShowPleaseWait(reopen)) return true;
  ShowRefusedFile(TextId::CannotUpdateFile, store.Job()->file.name, store.Job()->file.volume);
  return false;
}

void EndCurrentFeature(ActiveJob& job) {
  job.pendingLogFeature.reset();
  job.lastEndedFeature = job.logger.GetCurrentFeature();
  if (!job.logger.EndFeature()) ShowRefusedFile(TextId::CannotUpdateFile, job.file.name, job.file.volume);
}

bool AskToEndFeature() {
  const ActiveJob* const job = JobStore::Instance().Job();
  const FeatureType* const type = job ? job->FindTypeOf(job->logger.GetCurrentFeature()) : nullptr;
  if (!type) return true;
  const TextId question = job->logger.AwaitsRawData() ? TextId::AskCloseWithoutRawData : TextId::AskClose;
  return AskQuestion(FormatText(question, type->name), TextId::Logging);
}

void CloseOpenJob() {
  JobStore& store = JobStore::Instance();
  if (!store.IsJobOpen()) return;
  CloseJobScreens();
  const std::string fileName = store.Job()->file.name;
  const Volume volume = store.Job()->file.volume;
  if (!store.CloseJob()) ShowRefusedFile(TextId::CannotUpdateFile, fileName, volume);
}

bool AskToEndJob() {
  if (!AskToEndFeature()) return false;
  CloseOpenJob();
  return true;
}

bool CloseJobIfFull() {
  const ActiveJob* const job = JobStore::Instance().Job();
  if (job && !job->logger.IsFull()) return false;
  CloseOpenJob();
  return true;
}

}  // namespace plotvista
