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

namespace plotvista {
namespace {

constexpr std::size_t kLongestSiteName = 6;
/// So that a flat battery costs two minutes of data at most, and none of a site that is done.
constexpr int kCyclesPerFlush = 120;
constexpr int kLowSpacePercent = 5;
/// Ten hours at one epoch a second.
constexpr std::uint64_t kMostBytesKept = 14'000'000;

/// Nothing in a kind of survey that does not tell.
std::optional<bool> IsMovingSite(std::string_view name) {
  switch (ReadSettings(setting::SurveyKind)) {
    case SurveyKind::Static: return false;
    case SurveyKind::Kinematic:
      return !TheSurveyState().occupying || ReadSettings(setting::SurveyOption) == static_cast<int>(SurveyStart::None);
    case SurveyKind::StopAndGo: return name == kUnnamedSite;
    default: return std::nullopt;
  }
}

Result<void> AddEnteredSiteToControlPoints(std::string_view name) {
  if (name == kUnnamedSite || !TheSurveyState().newSiteEntered.exchange(false)) return {};
  return AddControlPoint({name, ReadSettings(setting::SiteDescription).c_str(), std::nullopt});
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

/// Bytes that a recording may bring along, so that it can go on there.
std::uint64_t RoomOn(Volume volume) { return QueryVolumeSpace(volume).value_or(VolumeSpace()).freeBytes / 2; }

}  // namespace

void RawDataRecorder::Session::LeaveOutWhatExceeds(std::uint64_t room) {
  bool initialises = false;
  for (std::ptrdiff_t i = 1; bytesKept > room && i < std::ssize(records);) {
    const Bytes& record = records[i];
    if (initialisations.size() > 1 && record == initialisations[1]) {
      initialisations.pop_front();  // No site rests on it any more.
      return LeaveOutWhatExceeds(room);
    }
    if (IsRawSiteRecord(record)) initialises = !initialisations.empty() && record == initialisations.front();
    if (initialises || IsRawTextRecord(record)) {
      ++i;
    } else {
      bytesKept -= record.size();
      records.erase(records.begin() + i);
    }
  }
}

void RawDataRecorder::StartThread() {
  thread_.emplace("recorder", [this](const std::stop_token& stop) {
    while (hasLeft_.Wait(stop)) {
      // Whoever waits does the work too. On a slow card, this thread would always be back before them.
      if (waitingCount_ == 0) LockUpToDate();
    }
  });
}

void RawDataRecorder::Leave(std::function<void()> work) {
  {
    const std::lock_guard lock(mutex_);
    left_.push_back(std::move(work));
  }
  if (thread_) return hasLeft_.Set();
  LockUpToDate();
}

Lock RawDataRecorder::LockUpToDate() {
  ++waitingCount_;
  Lock lock = LockRawLog();
  --waitingCount_;
  if (std::exchange(isCatchingUp_, true)) return lock;
  std::vector<std::function<void()>> left;
  {
    const std::lock_guard leftLock(mutex_);
    left.swap(left_);
  }
  for (const std::function<void()>& work : left) work();
  isCatchingUp_ = false;
  if (session_) WriteOut();
  return lock;
}

bool RawDataRecorder::StartRawDataSession() {
  const Lock lock = LockUpToDate();
  if (!session_) {
    // If there is still no room, the user must hear of it again.
    UpdateRecordingStoppedAlarm(false);
    UpdateRecordingMemoryLowAlarm(false);
    TheEngine().AmbiguityDop().UpdateAmbiguityDopStatus();
    session_ = {.receiverId = ReadSettings(setting::ReceiverId)};
    epochCount_ = 0;
    siteNoteIsDue_ = !siteNote_.empty();
  }
  if (!session_->file || !session_->file->stream.IsInPlace()) BeginFile();
  return recording_ = session_.has_value();
}

void RawDataRecorder::BeginFile() {
  const std::optional<RecordFile>& file = session_->file;
  const std::optional<Volume> volume = file ? FindVolumeToGoOn(file->stream, file->volume) : SettleStorageVolume();
  if (volume && BeginFileOn(*volume)) return;
  const bool isFull = volume ? IsSpaceLow(*volume) : file->stream.RanOutOfSpace();
  UpdateRecordingStoppedAlarm(true, isFull ? StorageFailure::OutOfSpace : StorageFailure::WriteError);
  EndSession();
}

bool RawDataRecorder::BeginFileOn(Volume volume) {
  std::optional<RecordFile> next = RecordFile::Create(SessionFile::RawData, volume);
  if (!next) return false;
  {
    const std::lock_guard lock(mutex_);
    openFile_.emplace(next->name, volume);
  }
  session_->file.swap(next);
  if (next) next->DeleteIfEmpty();
  session_->LeaveOutWhatExceeds(RoomOn(volume));
  session_->ephemerides = {};  // Those that its first epochs need may have been left out.
  session_->unwritten = 0;
  Bytes start;
  for (const Bytes& record : session_->records) start.insert(start.end(), record.begin(), record.end());
  if (!session_->file->Append(start)) BeginFile();
  return true;
}

bool RawDataRecorder::Append(Bytes record) {
  session_->bytesKept += record.size();
  session_->records.push_back(std::move(record));
  session_->LeaveOutWhatExceeds(kMostBytesKept);
  ++session_->unwritten;
  return isCatchingUp_ || WriteOut();
}

/// All in one piece, as a slow card takes as long for a little as for a lot.
bool RawDataRecorder::WriteOut() {
  const auto end = session_->records.end();
  auto first = end - static_cast<std::ptrdiff_t>(std::exchange(session_->unwritten, 0));
  if (first == end) return true;
  const auto append = [&](auto to) {
    Bytes piece;
    for (auto record = first; record != to; ++record) piece.insert(piece.end(), record->begin(), record->end());
    return session_->file->Append(piece);
  };
  const auto count = [this](int epochs) {
    session_->epochsUnwritten -= epochs;
    epochCount_ += epochs;
    epochCountAtSite_ += epochs;
  };
  if (!append(end)) {
    for (; first != end && append(first + 1); ++first) count(IsRawMeasurementRecord(*first));  // Some may find room.
    if (first != end) BeginFile();
  }
  if (!session_) return false;
  count(session_->epochsUnwritten);
  return true;
}

bool RawDataRecorder::NamesPresentEquipment() {
  const Lock lock = LockUpToDate();
  if (!session_) return true;
  return session_->receiverId == ReadSettings(setting::ReceiverId) && !session_->antennaChanged &&
         session_->antenna.value_or(PresentAntenna()) == PresentAntenna();
}

void RawDataRecorder::StartWithNextEpoch() { recording_ = true; }

void RawDataRecorder::StopRawDataSession() {
  const Lock lock = LockUpToDate();
  SecureRawData();
  EndSession();
  siteNote_.clear();
}

bool RawDataRecorder::SecureRawData(std::optional<Volume> volume) {
  const Lock lock = LockUpToDate();
  if (session_) WriteOut();  // In a recording cycle, its records are still to be written.
  if (session_ && volume && session_->file->volume != volume) {
    // Where a card has no room for all of them, the data stay, and the job comes to them.
    const std::uint64_t needed = volume == Volume::Card ? session_->bytesKept : 0;
    if (RoomOn(*volume) > needed) {
      BeginFileOn(*volume);
    } else if (volume == Volume::Card) {
      LeaveFullCard();
    }
  }
  while (session_ && !session_->file->stream.FlushFile()) BeginFile();
  return session_ && (!volume || session_->file->volume == volume);
}

void RawDataRecorder::EndSession() {
  if (session_ && session_->file) session_->file->DeleteIfEmpty();
  session_.reset();
  {
    const std::lock_guard lock(mutex_);
    openFile_.reset();
  }
  ++endedSessionCount_;
  siteSetAt_.reset();
  recording_ = false;
}

std::optional<std::string> RawDataRecorder::FileName(std::optional<Volume> volume) const {
  const std::lock_guard lock(mutex_);
  if (!openFile_ || (volume && openFile_->second != volume)) return std::nullopt;
  return openFile_->first;
}

void RawDataRecorder::BeginSite(std::string note) {
  siteNote_ = std::move(note);
  siteNoteIsDue_ = true;
  siteInitialises_ = false;
  epochCountAtSite_ = 0;
}

Result<void> RawDataRecorder::SetRawDataSite(std::optional<std::string_view> name, SurveyStart start) {
  const std::string siteName = name ? std::string(name->substr(0, kLongestSiteName)) : ReadSettings(setting::PointName);
  {
    const Lock lock = LockUpToDate();
    siteMoves_ = IsMovingSite(siteName).value_or(siteMoves_);
    BeginSite(FormatSiteNote({siteName, siteMoves_, start == SurveyStart::Bar}, ReadSettings(setting::SiteDescription),
                             ReadAntennaSetup()));
    siteInitialises_ = start != SurveyStart::None;
    if (HasStatus(Status::GpsTimeKnown)) {
      const double now = GetGpsTimeFloat().seconds;
      if (!siteSetAt_) siteSetAt_ = now;
      if (session_) WriteSiteRecord(now);
    }
  }
  return AddEnteredSiteToControlPoints(siteName);
}

bool RawDataRecorder::WriteRawDataEvent(std::string_view note, Stamp stamp) {
  const Lock lock = LockUpToDate();
  const WeekTime now = GetGpsTimeFloat();
  auto record = BuildRawTextRecord(note, stamp == Stamp::None ? std::nullopt : std::optional(now.seconds));
  if (!record) return false;
  const bool namesSite = note.starts_with("%FTR=");
  if (namesSite) {
    siteSetAt_.reset();
    BeginSite(std::string(note));
  }
  const bool written = session_ && WriteRawFileHeader(now.week) && WriteSiteRecord(now.seconds) &&
                       (namesSite || Append(std::move(*record)));
  if (note.starts_with("%INB=")) siteNote_ += note;  // The site's next session needs it too.
  return written;
}

void RawDataRecorder::RunRecordingCycle(const MeasurementEpoch& epoch, bool due) {
  Leave([this, epoch, due, now = GetGpsTimeFloat().seconds] { RecordEpoch(epoch, due, now); });
}

void RawDataRecorder::RecordEpoch(const MeasurementEpoch& epoch, bool due, double now) {
  if (!recording_ || !StartRawDataSession()) return;
  CheckLock(epoch);
  if (HasStatus(Status::GpsTimeKnown) && !WriteSiteRecord(now)) return;
  if (due && !RecordRawMeasurements(epoch, now)) return;
  if (!RecordDueEphemerides() || ++session_->cycleCount % kCyclesPerFlush != 0) return;
  UpdateRecordingMemoryLowAlarm(IsSpaceLow(session_->file->volume));
  SecureRawData();
}

void RawDataRecorder::RecordReceiverEphemeris(std::uint8_t identifier, const EphemerisFileBlock& block) {
  Leave([this, identifier, block] {
    if (session_ && !session_->records.empty()) Append(BuildRawEphemerisRecord(identifier, block));
  });
}

void RawDataRecorder::WriteRawReceiverRecord(std::string_view tag, ByteSpan payload, int week) {
  Bytes record(tag.begin(), tag.end());
  record.insert(record.end(), payload.begin(), payload.end());
  Leave([this, record = std::move(record), week] {
    if (recording_ && StartRawDataSession() && WriteRawFileHeader(week)) Append(record);
  });
}

bool RawDataRecorder::RecordRawMeasurements(const MeasurementEpoch& epoch, double now) {
  if (epoch.measurements.size() < MeasurementEpoch::kFewestMeasurements) return true;

  if (!WriteRawFileHeader(epoch.week) || !WriteSiteRecord(epoch.SecondOfWeek()) || !WriteAntennaNoteIfDue(now) ||
      !Append(BuildRawMeasurementRecord(epoch))) {
    return false;
  }
  ++session_->epochsUnwritten;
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
    return Append(BuildRawEphemerisRecord(prn, BuildEphemerisBlock(ephemeris)));
  });
}

bool RawDataRecorder::WriteRawFileHeader(int week) {
  return !session_->records.empty() || Append(BuildRawFileHeaderRecord(week, VersionText(), session_->receiverId));
}

bool RawDataRecorder::WriteSiteRecord(double secondsOfWeek) {
  if (!siteNoteIsDue_ || session_->records.empty()) return true;
  if (!WriteNote(siteNote_, siteSetAt_.value_or(secondsOfWeek))) return false;
  if (siteInitialises_) {
    session_->initialisations.push_back(session_->records.back());
    session_->ephemerides = {};  // So that it has its own.
  }
  siteNoteIsDue_ = false;
  siteSetAt_.reset();
  return true;
}

bool RawDataRecorder::WriteAntennaNoteIfDue(double now) {
  if (antennaNote_ == AntennaNote::LeftToHost) return true;
  const std::string_view antenna = PresentAntenna();
  const std::optional<std::string_view> before = std::exchange(session_->antenna, antenna);
  if (antenna == before.value_or("")) return true;
  session_->antennaChanged = before.has_value();
  return WriteNote(FormatAntennaNote(antenna), now);
}

bool RawDataRecorder::WriteNote(std::string_view note, double secondsOfWeek) {
  std::optional<Bytes> record = BuildRawTextRecord(note, secondsOfWeek);
  return !record || Append(std::move(*record));
}

}  // namespace plotvista
