#include "survey/data_collection.h"

#include "core/alarms/alarm_monitor.h"
#include "core/store/settings.h"
#include "jobs/logging/job_store.h"
#include "receiver/recording/raw_data_recorder.h"
#include "surveydata/site_id.h"

namespace plotvista {
namespace {

void NoteSite(const RawSite& site, std::string_view description) {
  TheRawDataRecorder().WriteRawDataEvent(FormatSiteNote(site, description, ReadAntennaSetup()));
}

}  // namespace

bool StartDataCollection() {
  // The receiver mode or a job may have begun the file before the user named the receiver and the antenna.
  if (!TheRawDataRecorder().NamesPresentEquipment()) TheRawDataRecorder().StopRawDataSession();
  if (!TheRawDataRecorder().StartRawDataSession()) return false;
  SetDataCollectionActive(true);
  return true;
}

void StopDataCollection() {
  if (JobStore::Exists() && JobStore::Instance().IsRecordingRawData()) return NoteDeparture();
  const ReceiverMode mode = ReadSettings(setting::ReceiverMode);
  SetDataCollectionActive(mode != ReceiverMode::Navigation);
  TheRawDataRecorder().StopRawDataSession();
  if (mode == ReceiverMode::PostProcessing) TheRawDataRecorder().StartWithNextEpoch();
}

void NoteArrivalAtSite() {
  NoteSite({.name = ReadSettings(setting::PointName), .moving = false}, ReadSettings(setting::SiteDescription));
}

void NoteDeparture() { NoteSite({.name = std::string(kUnnamedSite), .moving = true}, ""); }

}  // namespace plotvista
