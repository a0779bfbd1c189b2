#include "survey/data_collection.h"

#include "core/alarms/alarm_monitor.h"
#include "core/store/settings.h"
#include "jobs/logging/job_store.h"
#include "receiver/recording/raw_data_recorder.h"
#include "surveydata/site_id.h"

namespace plotvista {
namespace {

bool IsJobRecording() {
  return JobStore::Exists() && JobStore::Instance().IsFileOpen() &&
         JobStore::Instance().Job()->container.mode == JobMode::PostProcessing;
}

void NoteSite(const RawSite& site, std::string_view description) {
  TheRawDataRecorder().WriteRawDataEvent(FormatSiteNote(site, description, ReadAntennaSetup()));
}

}  // namespace

bool StartDataCollection() {
  if (!TheRawDataRecorder().StartRawDataSession()) return false;
  SetDataCollectionActive(true);
  return true;
}

void StopDataCollection() {
  const ReceiverMode mode = ReadSettings(setting::ReceiverMode);
  SetDataCollectionActive(mode != ReceiverMode::Navigation);
  if (IsJobRecording()) return NoteDeparture();
  TheRawDataRecorder().StopRawDataSession();
  if (mode == ReceiverMode::PostProcessing) TheRawDataRecorder().StartWithNextEpoch();
}

void NoteArrivalAtSite() {
  NoteSite({.name = ReadSettings(setting::PointName), .moving = false}, ReadSettings(setting::SiteDescription));
}

void NoteDeparture() { NoteSite({.name = std::string(kUnnamedSite), .moving = true}, ""); }

}  // namespace plotvista
