#include "core/alarms/alarms.h"

#include <cmath>
#include <string>

#include "base/text.h"
#include "core/alarms/alarm_distances.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "core/values/date_time.h"
#include "platform/files/volumes.h"
#include "platform/time/gps_time_base.h"
#include "texts/format_text.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

void UpdateAlarm(AlarmType type, bool raise, TextId title, std::string_view text) {
  if (raise) {
    AddActiveAlarm(MakeAlarm(type, Text(title), text));
  } else {
    RemoveAlarm(type);
  }
}

std::string_view TextOf(StorageFailure cause, TextId outOfSpace) {
  return Text(cause == StorageFailure::OutOfSpace ? outOfSpace : TextId::ErrorWritingFile);
}

void ShowCardAlarm(std::string_view text) {
  const AlarmRecord alarm = MakeAlarm(AlarmType::AlarmNoSdCard, Text(TextId::AlarmTitleRecording), text);
  if (!AddActiveAlarm(alarm)) PostAlarmNotice(alarm);
}

void ShowFailedCardAlarm(TextId failure) {
  ShowCardAlarm(FormatPattern("%s$%s", {Text(failure), Text(TextId::LoggingToInternal)}));
}

void RaiseStoppedAlarm(TextId cause) {
  RemoveAlarm(AlarmType::AlarmStopped);
  AddActiveAlarm(MakeAlarm(AlarmType::AlarmStopped, Text(TextId::Alarm), Text(cause)));
}

std::string_view PresetLabel(const Setting<int>& preset) {
  return Text(AlarmDistanceTable(ReadSettings(setting::DistanceUnit))[ReadSettings(preset)].label);
}

std::string ClockText() {
  const DateTimeText now = FormatGpsDateTime(GetGpsTime());
  return now.hour + ':' + now.minute + now.suffix;
}

}  // namespace

void UpdateArrivalAlarm(int slot) {
  const auto waypoint = GetWaypoint(slot);
  if (!waypoint) return;
  const std::string_view name = waypoint->name;
  std::string text = FormatText(TextId::WithinDistanceOf, PresetLabel(setting::ArrivalPreset));
  text += name.substr(0, name.find(' '));
  if (const auto longName = GetWaypointLongName(slot)) text.append(" - ").append(longName->View());
  AlarmRecord alarm = MakeAlarm(AlarmType::AlarmArrival, Text(TextId::AlarmTitleArrival), text, slot);
  alarm.place = waypoint->position;
  AddActiveAlarm(alarm);
}

void UpdateXteAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmCrossTrack, raise, TextId::AlarmTitleXte,
              raise ? FormatText(TextId::XteExceeds, PresetLabel(setting::CrossTrackPreset)) : "");
}

void UpdatePdopAlarm(bool raise) {
  const float limit = std::trunc(ReadSettings(setting::PdopLimit));
  UpdateAlarm(AlarmType::AlarmPdop, raise, TextId::Pdop,
              std::string(Text(TextId::PdopExceeds)) + Format(" %.0f", limit));
}

void UpdatePoorCoverageAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmPoorCoverage, raise, TextId::AlarmTitleGps, Text(TextId::PoorGpsCoverage));
}

void UpdatePowerLostAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmPowerLost, raise, TextId::AlarmTitlePower,
              raise ? std::string(Text(TextId::ExternalPowerLostAt)) + ClockText() : "");
}

void UpdateLowBatteryAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmLowBattery, raise, TextId::AlarmTitleBattery, Text(TextId::LowBattery));
}

void UpdateNoAntennaAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmNoAntenna, raise, TextId::AlarmTitleAntenna, Text(TextId::NoExternalAntenna));
}

void UpdateAntennaShortAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmAntennaShort, raise, TextId::AlarmTitleAntenna, Text(TextId::ExternalAntennaShort));
}

void UpdateTooFewSatellitesAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmTooFewSatellites, raise, TextId::AlarmTitleRecording, Text(TextId::NotEnoughSatellites));
}

void UpdateLossOfLockAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmLossOfLock, raise, TextId::AlarmTitleAntenna, Text(TextId::LossOfLock));
}

void UpdateRecordingMemoryLowAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmRecordingMemoryLow, raise, TextId::AlarmTitleRecording, Text(TextId::RecordingLowMemory));
}

void UpdateRecordingStoppedAlarm(bool raise, StorageFailure cause) {
  UpdateAlarm(AlarmType::AlarmRecordingStopped, raise, TextId::AlarmTitleRecording,
              TextOf(cause, TextId::RecordingOutOfMemory));
}

void UpdateLoggingMemoryLowAlarm(bool raise) {
  UpdateAlarm(AlarmType::AlarmLoggingMemoryLow, raise, TextId::Alarm, Text(TextId::JobLowMemory));
}

void UpdateLoggingMemoryFullAlarm(bool raise, StorageFailure cause) {
  UpdateAlarm(AlarmType::AlarmLoggingMemoryFull, raise, TextId::Alarm, TextOf(cause, TextId::JobOutOfMemory));
}

void UpdateFileTransferAlarm(bool raise, std::string_view fileName) {
  UpdateAlarm(AlarmType::AlarmFileTransfer, raise, TextId::AlarmTitleFileTransfer,
              std::string(fileName).append(" ").append(Text(TextId::FileTransferInProgress)));
}

void RaiseSleptAlarm() { RaiseStoppedAlarm(TextId::StoppedBySleep); }

void RaiseCarriedBaseAlarm() { RaiseStoppedAlarm(TextId::CarriedBaseStopped); }

void RaiseNoSdCardAlarm() {
  if (!IsVolumePresent(Volume::Card)) return ShowCardAlarm(Text(TextId::NoCardLoggingToInternal));
  ShowFailedCardAlarm(IsVolumeWritable(Volume::Card) ? TextId::ErrorWritingFile : TextId::CardWriteProtected);
}

void RaiseFullCardAlarm() { ShowFailedCardAlarm(TextId::NotEnoughSpace); }

}  // namespace plotvista
