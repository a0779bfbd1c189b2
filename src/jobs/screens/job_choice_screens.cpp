#include "jobs/screens/job_choice_screens.h"

#include <algorithm>

#include "base/text.h"
#include "core/store/settings.h"
#include "core/store/storage_volume.h"
#include "jobs/files/data_files.h"
#include "jobs/files/job_waypoints.h"
#include "jobs/format/built_in_libraries.h"
#include "jobs/screens/feature_logging_screen.h"
#include "jobs/screens/please_wait.h"
#include "mapstore/container/map_catalog.h"
#include "mapstore/container/map_containers.h"
#include "platform/files/names.h"
#include "receiver/solution/base_output.h"
#include "shell/save_stores.h"

namespace plotvista {
namespace {

constexpr std::size_t kMostFilesListed = 255;
constexpr TextStyle kRowStyle{.font = FontId::BArial15};

/// The files of one kind on the storage volume. Of very many only the newest are listed, above "...".
class JobFileScreen : public TitledDialog {
 public:
  using OnChoose = std::function<void(const std::string& fileName, Volume volume)>;

  JobFileScreen(TextId title, std::string_view extension, OnChoose onChoose)
      : TitledDialog(title), list_(Add<KitVerticalList>(Client(), Frame::None, kRowStyle)) {
    const Volume volume = SettleVolumeToRead();
    auto [files, isWhole] = ListFilesWithDates(volume);
    std::erase_if(files, [extension](const FileListEntry& file) {
      return file.IsFolder() || !HasExtension(file.name, extension);
    });
    const bool hasMore = KeepNewest(files, kMostFilesListed);
    for (const FileListEntry& file : files) {
      list_.AddToEnd(file.name, [this, onChoose, file, volume] {
        Destroy();
        if (!IsStillThere(file, volume)) return ShowError(FormatText(TextId::CannotOpenFile, file.name));
        onChoose(file.name, volume);
      });
    }
    if (hasMore) list_.AddToEnd("...").enabled = false;
    if (files.empty() || !isWhole) list_.AddToEnd(isWhole ? TextId::NoFiles : TextId::Error, [this] { Destroy(); });
  }

  bool OnKey(Key key) override {
    if (key == Key::Menu) list_.Select(0);
    return IsFunctionKey(key) || TitledDialog::OnKey(key);
  }

 private:
  KitVerticalList& list_;
};

/// There is no way out but to choose.
class JobModeScreen : public TitledDialog {
 public:
  explicit JobModeScreen(std::function<void(JobMode)> onChoose) : TitledDialog(TextId::JobMode, TitleButton::None) {
    auto& list = Add<KitVerticalList>(Client(), Frame::None, kRowStyle);
    list.AddToEnd(TextId::RealTime, static_cast<int>(JobMode::RealTime));
    list.AddToEnd(TextId::PostProcessing, static_cast<int>(JobMode::PostProcessing));
    list.onChoose = [this, onChoose = std::move(onChoose)](const KitListItem& row) {
      Destroy();
      onChoose(static_cast<JobMode>(row.id));
    };
  }

  bool OnKey(Key) override { return false; }
};

/// A job that began with a grid is worked through on the map.
void ShowFirstFeatureScreen(const ActiveJob& job) {
  const FeatureType* const first = job.FindTypeOfFirstFeature();
  if (job.container.types.empty() || (first && first->shape == FeatureShape::Grid)) return;
  ShowCurrentFeature();
}

void CreateJob(const std::string& name, const std::string& library, Volume libraryVolume, JobMode mode) {
  JobStore& store = JobStore::Instance();
  switch (store.NewJob(name, library, mode, libraryVolume)) {
    case JobOutcome::Opened: return ShowFirstFeatureScreen(*store.Job());
    case JobOutcome::CannotRead: return ShowError(FormatText(TextId::CannotOpenFile, library));
    case JobOutcome::CannotCreate:
      return ShowRefusedFile(TextId::CannotCreateFile, JobFileNameOf(name), GetStorageVolume());
  }
}

void ChooseLibraryAndMode(const std::string& jobName) {
  if (!CreateBuiltInLibraries())
    ShowError(IsFull(GetStorageVolume()) ? TextId::NotEnoughSpace : TextId::ErrorWritingFile);
  const auto chooseMode = [jobName](const std::string& library, Volume volume) {
    TheDesktop().Add<JobModeScreen>([=](JobMode mode) { CreateJob(jobName, library, volume, mode); });
  };
  TheDesktop().Add<JobFileScreen>(TextId::FeatureLibrary, kLibraryExtension, chooseMode);
}

class JobNameScreen : public TextEntryPopup {
 public:
  JobNameScreen() : TextEntryPopup(TextId::JobName, kLongestJobName, NextFreeJobName()) {}

 private:
  void Accept() override {
    std::string name = GetEntryFieldText();
    if (name.ends_with('_')) name.pop_back();
    if (name.empty()) return;
    if (!std::ranges::all_of(name, [](char c) { return IsDigit(c) || IsUpper(c) || IsLower(c); })) {
      return ShowError(TextId::InvalidFileName);
    }
    const std::string fileName = JobFileNameOf(name);
    if (VolumeFolder(GetStorageVolume()).Find(fileName)) {
      return ShowMessage(FormatText(TextId::FileAlreadyExists, fileName), TextId::Attention);
    }
    Destroy();
    ChooseLibraryAndMode(name);
  }
};

/// Whether a restart would not change the map: it is open, or did not open at the last start and still would not.
bool IsPresentMap(const MapCatalogEntry& map) {
  const MapContainers& containers = MapContainers::Instance();
  const MapContainer* const open = containers.Get(ContainerSlot::Detail);
  if (open) return map.IsAt(open->Path()) && !open->Watched().HasChanged();
  if (map.IsAt(containers.RefusedDetailMap())) return true;
  return CompareFolded(map.name, ReadSettings(setting::DetailMapName)) == 0 &&
         static_cast<int>(map.volume) == ReadSettings(setting::DetailMapVolume) &&
         !CheckMapFile(map.name, map.volume, kMapListMember);
}

void OpenJob(const std::string& fileName, Volume volume) {
  // The restart that the job's own map takes would end a survey, and leave the rovers without corrections.
  const bool mayRestart = !TheShell().Queries().isSurveyOpen() && !TheBaseOutput().IsRunning();
  MapCatalogs::Instance().ListDetailMaps();  // The job's may have come with its card just now.
  const MapCatalogEntry* const map = mayRestart ? FindMapOfJob(fileName, volume) : nullptr;
  if (map && !IsPresentMap(*map)) {
    if (SaveStoresOrWarn()) {
      LinkMapOfJob(fileName, *map);
      return RestartWithoutStartUpScreens();
    }
  }
  JobStore& store = JobStore::Instance();
  if (ShowPleaseWait([&] { return store.OpenJob(fileName, volume); }) != JobOutcome::Opened) {
    return ShowError(FormatText(TextId::CannotOpenFile, fileName));
  }
  if (store.Job()->container.mode != JobMode::Library) ShowFirstFeatureScreen(*store.Job());
  AskForJobMode();
  TakeJobWaypoints();
}

bool AskToReplace(const std::vector<WaypointName>& waypoints) {
  std::string names(waypoints.front().View());
  if (waypoints.size() > 1) names += ", ...";
  return AskQuestion(names.append(Text(TextId::AskReplaceExisting)), TextId::Waypoints);
}

void ReportOutcome(JobWaypoints::Outcome outcome, const std::string& fileName) {
  using enum JobWaypoints::Outcome;
  switch (outcome) {
    case Complete: return;
    case LongNamesFull: return ShowError(TextId::WaypointMessagesFull);
    case DuplicateNames:
    case RoutesMisled: return ShowError(TextId::DuplicateWptName);
    case Errors: return ShowError(FormatText(TextId::CannotOpenFile, fileName));
    case RoutesFull: return ShowError(TextId::RouteMemoryFull);
    case WaypointsFull: return ShowError(TextId::WaypointMemoryFull);
  }
}

}  // namespace

void StartNewJob() {
  if (AskToEndJob()) TheDesktop().Add<JobNameScreen>();
}

void ChooseJobToOpen() {
  if (AskToEndJob()) TheDesktop().Add<JobFileScreen>(TextId::OpenJob, kJobExtension, OpenJob);
}

void AskForJobMode() {
  ActiveJob* const job = JobStore::Instance().Job();
  if (!job || job->container.mode != JobMode::Library) return;
  TheDesktop().Add<JobModeScreen>([job](JobMode mode) { job->container.mode = mode; });
}

void TakeJobWaypoints() {
  const ActiveJob* const job = JobStore::Instance().Job();
  const auto waypoints = job ? JobWaypoints::Read(job->Name(), job->file.volume) : std::nullopt;
  if (!waypoints) return;
  const std::vector<WaypointName> news = waypoints->NewsOfStoredOnes();
  const bool replace = !news.empty() && AskToReplace(news);
  if (TheDesktop().IsQuitting()) return;  // Nobody has answered, so the next opening asks again.
  const JobWaypoints::Outcome outcome = waypoints->Take(replace);
  if (!SaveStoresOrWarn()) return;
  if (outcome <= JobWaypoints::Outcome::Errors) waypoints->MarkAsTaken();
  ReportOutcome(outcome, waypoints->FileName());
}

}  // namespace plotvista
