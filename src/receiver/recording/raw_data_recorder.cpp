#include "receiver/recording/raw_data_recorder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/version.h"
#include "core/alarms/alarms.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/store/storage_volume.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"
#include "receiver/recording/session_names.h"
#include "receiver/solution/engine_interface.h"
#include "surveydata/control_points.h"
#include "surveydata/site_id.h"
#include "surveydata/survey_state.h"

namespace plotvista {
namespace {

using enum StorageFailure;

constexpr std::size_t kLongestSiteName = 6;
constexpr int kCyclesPerFlush = 120;
constexpr int kLowSpacePercent = 5;

std::optional<RecordFile> CreateSessionFile() {
  const Volume volume = SettleStorageVolume();
  const std::optional<std::string> name = TakeSessionFileName(SessionFile::RawData);
  return name ? RecordFile::Create(*name, volume) : std::nullopt;
}

/// Nothing in a kind of survey that does not tell.
std::optional<bool> IsMovingSite(std::string_view name) {
  switch (ReadSettings(setting::SurveyKind)) {
    case SurveyKind::Static: return false;
    case SurveyKind::Kinematic:
      return !TheSurveyState().occupying || ReadSettings(setting::SurveyOption) == kNoInitialisation;
    case SurveyKind::StopAndGo: return name == kUnnamedSite;
    default: return std::nullopt;
  }
}

Result<void> AddEnteredSiteToControlPoints(std::string_view name) {
  if (name == kUnnamedSite || !TheSurveyState().newSiteEntered.exchange(false) || GetControlPoint(name)) return {};
  return StoreControlPoint({name, ReadSettings(setting::SiteDescription).c_str(), std::nullopt});
}

/// Empty for an antenna of the user's own.
std::string_view PresentAntenna() {
  const AntennaType* const antenna = FindAntennaType();
  return antenna ? antenna->shortName : "";
}

bool IsSpaceLow(Volume volume) {
  const std::optional<VolumeSpace> space = QueryVolumeSpace(volume);
  if (!space || space->totalBytes == 0) return false;
  const double percent = 100.0 * static_cast<double>(space->freeBytes) / static_cast<double>(space->totalBytes);
  return std::round(percent) <= kLowSpacePercent;
}

}  // namespace

RawDataRecorder::Session::Session(RecordFile opened)
    : file(std::move(opened)), receiverId(ReadSettings(setting::ReceiverId)) {}

bool RawDataRecorder::StartRawDataSession() {
  const Lock lock = LockRawLog();
  if (session_) return true;
  // If there is still no room, the user must hear of it again.
  UpdateRecordingStoppedAlarm(false);
  UpdateRecordingMemoryLowAlarm(false);
  std::optional<RecordFile> file = CreateSessionFile();
  if (file) {
    session_.emplace(std::move(*file));
    TheEngine().AmbiguityDop().UpdateAmbiguityDopStatus();
    epochCount_ = 0;
    if (!siteNote_.empty()) WriteRawDataEvent(std::string(siteNote_));
  } else {
    UpdateRecordingStoppedAlarm(true, IsSpaceLow(GetStorageVolume()) ? OutOfSpace : WriteError);
  }
  return recording_ = session_.has_value();
}

bool RawDataRecorder::NamesPresentEquipment() const {
  const Lock lock = LockRawLog();
  if (!session_) return true;
  return session_->receiverId == ReadSettings(setting::ReceiverId) && !session_->antennaChanged &&
         session_->antenna.value_or(PresentAntenna()) == PresentAntenna();
}

void RawDataRecorder::StartWithNextEpoch() {
  const Lock lock = LockRawLog();
  recording_ = endless_ = true;
}

void RawDataRecorder::StopRawDataSession() {
  const Lock lock = LockRawLog();
  endless_ = false;
  siteNote_.clear();
  if (session_) {
    SettleStorageVolume();  // It tells the user when the card has been pulled.
    EndSessionUnless(session_->file.stream.CloseFile());
  }
  EndSession();
}

bool RawDataRecorder::SecureRawData() {
  const Lock lock = LockRawLog();
  if (session_) EndSessionUnless(session_->file.stream.FlushFile());
  return session_.has_value();
}

void RawDataRecorder::EndSession() {
  if (session_) {
    session_->file.DeleteIfEmpty();
    // A site that did not get into its file is none of the next one's, where the antenna may be on its way.
    dueSiteNote_.clear();
    siteSetAt_.reset();
  }
  session_.reset();
  recording_ = false;
}

void RawDataRecorder::EndSessionUnless(bool written) {
  if (written) return;
  const bool cardPulled = SettleStorageVolume() != session_->file.volume;  // Then the user has been told.
  const StorageFailure cause = session_->file.stream.RanOutOfSpace() ? OutOfSpace : WriteError;
  EndSession();
  // A survey counts what one file has, so there the surveyor is to begin the site again.
  recording_ = endless_ && cardPulled && !TheSurveyState().sessionOpen;
  if (recording_) return;
  siteNote_.clear();
  UpdateRecordingStoppedAlarm(true, cause);
}

std::optional<std::string> RawDataRecorder::FileName() const {
  const Lock lock = LockRawLog();
  return session_ ? std::optional(session_->file.name) : std::nullopt;
}

int RawDataRecorder::RecordedEpochCount() const {
  const Lock lock = LockRawLog();
  return epochCount_;
}

Result<void> RawDataRecorder::SetRawDataSite(std::optional<std::string_view> name, bool onInitialiserBar) {
  const std::string siteName = name ? std::string(name->substr(0, kLongestSiteName)) : ReadSettings(setting::PointName);
  {
    const Lock lock = LockRawLog();
    site_ = {siteName, IsMovingSite(siteName).value_or(site_.moving), onInitialiserBar};
    dueSiteNote_ = FormatSiteNote(site_, ReadSettings(setting::SiteDescription), ReadAntennaSetup());
    if (HasStatus(Status::GpsTimeKnown)) {
      if (!siteSetAt_) siteSetAt_ = GetGpsTimeFloat().seconds;
      if (session_) EndSessionUnless(WriteSiteRecord(*siteSetAt_));
    }
  }
  return AddEnteredSiteToControlPoints(siteName);
}

bool RawDataRecorder::WriteRawDataEvent(std::string_view note, Stamp stamp) {
  const Lock lock = LockRawLog();
  const bool namesSite = note.starts_with("%FTR=");
  if (namesSite) {
    // The antenna has left a site that is still due.
    dueSiteNote_.clear();
    siteSetAt_.reset();
  }
  if (!session_) return false;
  const WeekTime now = GetGpsTimeFloat();
  EndSessionUnless(WriteRawFileHeader(now.week));
  const auto record = BuildRawTextRecord(note, stamp == Stamp::None ? std::nullopt : std::optional(now.seconds));
  if (!session_ || !record) return false;
  if (namesSite) siteNote_ = note;
  EndSessionUnless(session_->file.Append(*record));
  return session_.has_value();
}

void RawDataRecorder::RunRecordingCycle(const MeasurementEpoch& epoch, bool due) {
  const Lock lock = LockRawLog();
  if (!recording_ || !StartRawDataSession()) return;
  CheckLock(epoch);
  EndSessionUnless((!HasStatus(Status::GpsTimeKnown) || WriteSiteRecord(GetGpsTimeFloat().seconds)) &&
                   (!due || RecordRawMeasurements(epoch)) && RecordDueEphemerides() && SecureFileIfDue());
}

void RawDataRecorder::RecordReceiverEphemeris(std::uint8_t identifier, const EphemerisFileBlock& block) {
  const Lock lock = LockRawLog();
  if (!session_ || !session_->headerWritten) return;
  EndSessionUnless(session_->file.Append(BuildRawEphemerisRecord(identifier, block)));
}

void RawDataRecorder::WriteRawReceiverRecord(std::string_view tag, ByteSpan payload, int week) {
  const Lock lock = LockRawLog();
  if (!recording_ || !StartRawDataSession()) return;
  const std::string record = std::string(tag).append(AsText(payload));
  EndSessionUnless(WriteRawFileHeader(week) && session_->file.Append(AsBytes(record)));
}

bool RawDataRecorder::RecordRawMeasurements(const MeasurementEpoch& epoch) {
  if (epoch.measurements.size() < MeasurementEpoch::kFewestMeasurements) return true;

  if (!WriteRawFileHeader(epoch.week) || !WriteSiteRecord(epoch.SecondOfWeek()) || !WriteAntennaNoteIfDue() ||
      !session_->file.Append(BuildRawMeasurementRecord(epoch))) {
    return false;
  }
  ++epochCount_;
  session_->ephemerides.NoteEpoch(epoch);
  return true;
}

/// Each loss is an alarm of its own: the ambiguities are gone, however soon the carriers are back, and also if no
/// recorded epoch shows it.
void RawDataRecorder::CheckLock(const MeasurementEpoch& epoch) {
  const std::int64_t now = epoch.GpsSeconds();
  const std::int64_t before = std::exchange(session_->lockCheckedAt, now).value_or(now);
  const bool lost = TooFewSatellitesForRecording(epoch, now - before);
  const bool wasLost = std::exchange(session_->lockLost, lost);
  if (!lost || !TheSurveyState().checkLossOfLock) return;
  if (!wasLost) UpdateLossOfLockAlarm(false);
  UpdateLossOfLockAlarm(true);
}

bool RawDataRecorder::RecordDueEphemerides() {
  return std::ranges::all_of(session_->ephemerides.TakeDue(), [this](const SnvMessage& ephemeris) {
    const auto prn = static_cast<std::uint8_t>(ephemeris.Prn());
    return session_->file.Append(BuildRawEphemerisRecord(prn, BuildEphemerisBlock(ephemeris)));
  });
}

bool RawDataRecorder::WriteRawFileHeader(int week) {
  if (std::exchange(session_->headerWritten, true)) return true;
  return session_->file.Append(BuildRawFileHeaderRecord(week, VersionText(), session_->receiverId));
}

bool RawDataRecorder::WriteSiteRecord(double secondsOfWeek) {
  if (dueSiteNote_.empty() || !session_->headerWritten) return true;
  if (!WriteNote(dueSiteNote_, siteSetAt_.value_or(secondsOfWeek))) return false;
  dueSiteNote_.clear();
  siteSetAt_.reset();
  return true;
}

bool RawDataRecorder::WriteAntennaNoteIfDue() {
  if (antennaNote_ == AntennaNote::LeftToHost) return true;
  const std::string_view antenna = PresentAntenna();
  const std::optional<std::string_view> before = std::exchange(session_->antenna, antenna);
  if (antenna == before.value_or("")) return true;
  session_->antennaChanged = before.has_value();
  return WriteNote(FormatAntennaNote(antenna), GetGpsTimeFloat().seconds);
}

bool RawDataRecorder::WriteNote(std::string_view note, double secondsOfWeek) {
  const std::optional<Bytes> record = BuildRawTextRecord(note, secondsOfWeek);
  return record && session_->file.Append(*record);
}

/// So that a flat battery costs two minutes of data at most, and none of a site that is done.
bool RawDataRecorder::SecureFileIfDue() {
  if (++session_->cycleCount % kCyclesPerFlush != 0) return true;
  UpdateRecordingMemoryLowAlarm(IsSpaceLow(session_->file.volume));
  return session_->file.stream.FlushFile();
}

}  // namespace plotvista
