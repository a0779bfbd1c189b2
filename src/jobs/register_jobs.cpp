#include "jobs/register_jobs.h"

#include "core/store/settings.h"
#include "core/store/storage_volume.h"
#include "core/store/waypoint_store.h"
#include "jobs/files/job_waypoints.h"
#include "jobs/map/job_view.h"
#include "jobs/screens/about_screen.h"
#include "jobs/screens/alarms_screen.h"
#include "jobs/screens/feature_logging_screen.h"
#include "jobs/screens/file_manager_screen.h"
#include "jobs/screens/interval_screens.h"
#include "jobs/screens/job_choice_screens.h"
#include "jobs/screens/new_feature_screen.h"
#include "jobs/screens/offset_entry_screen.h"
#include "jobs/screens/tips_screens.h"

namespace plotvista {
namespace {

ActiveJob* Job() { return JobStore::Instance().Job(); }

bool IsJobOpen() { return Job() != nullptr; }
bool IsFeatureCurrent() { return Job() && Job()->logger.GetCurrentFeature(); }

std::optional<std::string> TypeNameOf(const ActiveJob& job, std::optional<FeatureId> id) {
  const FeatureType* const type = job.FindTypeOf(id);
  return type ? std::optional<std::string>(type->name) : std::nullopt;
}

std::optional<FeatureId> GoToTarget() { return Job() ? Job()->grid.GridTargetFeature() : std::nullopt; }

void RegisterJobCommands(Shell& shell) {
  shell.RegisterCommand(CommandId::NewJob, StartNewJob);
  shell.RegisterCommand(CommandId::OpenJob, ChooseJobToOpen);
  shell.RegisterCommand(CommandId::CloseJob, AskToEndJob, IsJobOpen);
  shell.RegisterCommand(CommandId::NewFeature, ShowCurrentFeature, [] { return IsJobOpen() && !IsFeatureCurrent(); });
  shell.RegisterCommand(CommandId::CurrentFeature, ShowCurrentFeature, IsFeatureCurrent);
  shell.RegisterCommand(CommandId::RepeatFeature, RepeatLastFeature,
                        [] { return Job() && Job()->logger.CanRepeatLastFeature(); });
  shell.RegisterActivity(AskToEndFeature);
  shell.RegisterRecording([] {
    if (IsFeatureCurrent()) CloseJobScreens();
    return JobStore::Instance().EndFeatures();
  });
  shell.RegisterScreen<OffsetEntryScreen>(CommandId::Offset, IsFeatureCurrent);
  shell.RegisterScreen<LogIntervalTypeScreen>(CommandId::LoggingInterval, IsJobOpen);

  shell.Queries().goToFeatureType = [] { return Job() ? TypeNameOf(*Job(), GoToTarget()) : std::nullopt; };
  shell.RegisterCommand(
      CommandId::UpdateGoToFeature, [] { EditFeature(*GoToTarget()); }, [] { return GoToTarget().has_value(); });
}

void RegisterJobOnMap(MapPlugins& map) {
  map.drawJobFeatures = [view = JobView()](MapPainter& painter, const MapWorld& world, WaypointIcons& icons) mutable {
    if (const ActiveJob* job = Job()) view.DrawFeatures(painter, world, icons, *job);
  };
  map.selectJobFeature = [](const MapWorld& world, Point pixel) -> std::optional<PickedJobFeature> {
    ActiveJob* const job = Job();
    if (!job) return std::nullopt;
    SelectFeatureAt(*job, world, pixel);
    const FeatureIndexEntry* const feature = job->container.features.Find(job->selectedFeature);
    if (!feature) return std::nullopt;
    return PickedJobFeature{std::string(job->container.TypeOf(*feature).name), PointPosition(feature)};
  };
  map.showSelectedFeature = [] {
    const ActiveJob* const job = Job();
    if (!job || IsFeatureCurrent() || !job->container.features.Find(job->selectedFeature)) return;
    if (!job->logger.ReadFeatureRecords(*job->selectedFeature)) {
      return ShowError(FormatText(TextId::CannotOpenFile, job->file.name));
    }
    TheDesktop().Add<FeatureLoggingScreen>(*job->selectedFeature);
  };
}

}  // namespace

void RegisterJobs(Shell& shell, MapPlugins& map) {
  WaypointStore::Instance().onAllGone = JobWaypoints::ForgetAllTaken;
  RegisterJobCommands(shell);
  RegisterJobOnMap(map);
  shell.RegisterCommand(CommandId::FileManager, [] { TheDesktop().Add<FileManagerScreen>(SettleVolumeToRead()); });
  shell.RegisterScreen<AlarmsScreen>(CommandId::Alarms);
  shell.RegisterScreen<TipsMenuScreen>(CommandId::Tips);
  shell.RegisterScreen<AboutScreen>(CommandId::About);
}

}  // namespace plotvista
