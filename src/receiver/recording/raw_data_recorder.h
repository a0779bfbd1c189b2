#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/singleton.h"
#include "platform/threads/event.h"
#include "platform/threads/locks.h"
#include "platform/threads/thread.h"
#include "receiver/internal/raw_data_sink.h"
#include "receiver/recording/ephemeris_schedule.h"
#include "receiver/recording/raw_records.h"
#include "receiver/recording/record_file.h"
#include "surveydata/survey_state.h"

namespace plotvista {

/// Records measurements, ephemerides, sites and notes for post-processing: one file for each session, on the storage
/// volume. Where the file has gone with its card, the session goes on at once in another one, which begins with all
/// that it has recorded. When none can be written, an alarm tells that the recording has ended.
///
/// Any thread may use it, but not while it holds the global data lock: that one is taken inside `LockRawLog`. A slow
/// card can hold up each call for many seconds, but for those of `RawDataSink` once `StartThread` has been called: they
/// leave the work to that thread. Whatever is called after them finds it done.
class RawDataRecorder final : public RawDataSink, public Singleton<RawDataRecorder> {
 public:
  enum class Stamp { None, CurrentTime };
  /// Who names the antenna in the file. Without a screen that is the host, which alone knows it.
  enum class AntennaNote { FromSettings, LeftToHost };

  explicit RawDataRecorder(AntennaNote antennaNote = AntennaNote::FromSettings) : antennaNote_(antennaNote) {}

  // While the receiver's thread does not run:
  void StartThread();
  void StopThread() { thread_.reset(); }

  /// Whether a file is open afterwards. Nothing changes when one is open already, and still on its volume.
  bool StartRawDataSession();
  /// The session starts with the receiver's next epoch, by when the clock that names the file has been set.
  void StartWithNextEpoch();
  void StopRawDataSession();
  /// Whether all that has been recorded outlasts a flat battery from now on. False when the session has ended, and when
  /// it could not go on on `volume`.
  bool SecureRawData(std::optional<Volume> volume = {});

  /// False when the open file names another receiver ID or another antenna than those of the settings.
  bool NamesPresentEquipment();
  bool IsRecording() const override { return recording_; }
  /// Nothing while no file is open, or none on `volume`.
  std::optional<std::string> FileName(std::optional<Volume> volume = {}) const;
  /// The measurement records of the open session, or of the last one.
  int RecordedEpochCount() const { return epochCount_; }
  /// Those since the present site was set.
  int EpochCountAtSite() const { return epochCountAtSite_; }
  /// Tells one session from the next, which has none of its data.
  int EndedSessionCount() const { return endedSessionCount_; }

  /// The following measurements are made at `name`, by default the point name of the settings. The site goes into the
  /// file as soon as there is a file and a time, with the description and the antenna height that the settings have
  /// now. With a `start` the later sites rest on this one. A site that the user has just entered becomes a control
  /// point: only that can fail, and then the user is to be told.
  Result<void> SetRawDataSite(std::optional<std::string_view> name = {}, SurveyStart start = SurveyStart::None);

  /// Writes a note: lines that begin with "%" and end with CR LF. False without a file, and for a note too long for its
  /// record. One that names the site ("%FTR=") is kept for the next session.
  bool WriteRawDataEvent(std::string_view note, Stamp stamp = Stamp::CurrentTime);

  void RunRecordingCycle(const MeasurementEpoch& epoch, bool due) override;
  void RecordReceiverEphemeris(std::uint8_t identifier, const EphemerisFileBlock& block) override;
  void WriteRawReceiverRecord(std::string_view tag, ByteSpan payload, int week) override;

 private:
  struct Session {
    void LeaveOutWhatExceeds(std::uint64_t room);

    std::optional<RecordFile> file;
    std::string receiverId;
    /// With which the next file begins. Of a recording that takes days, or where there is little room, the oldest data
    /// are left out, but no note, and an initialisation only after all sites that rest on it.
    std::deque<Bytes> records;
    std::deque<Bytes> initialisations;  ///< their site records
    std::uint64_t bytesKept = 0;
    std::size_t unwritten = 0;  ///< the last so many records, which the present file has not got yet
    int epochsUnwritten = 0;
    std::optional<std::string_view> antenna;  ///< as last noted; nothing before the first measurements
    bool antennaChanged = false;
    bool lockLost = false;
    std::optional<std::int64_t> lockCheckedAt;  ///< GPS seconds
    int cycleCount = 0;
    EphemerisSchedule ephemerides;
  };

  /// `LockRawLog`, with all recorded that the receiver's thread has left to do.
  Lock LockUpToDate();
  void Leave(std::function<void()> work);
  void RecordEpoch(const MeasurementEpoch& epoch, bool due, double now);

  // These are false when the session has ended. All need one, and write only what is due.
  bool RecordRawMeasurements(const MeasurementEpoch& epoch, double now);
  bool RecordDueEphemerides();
  bool WriteRawFileHeader(int week);
  bool WriteSiteRecord(double secondsOfWeek);
  bool WriteAntennaNoteIfDue(double now);
  bool WriteNote(std::string_view note, double secondsOfWeek);

  void CheckLock(const MeasurementEpoch& epoch);
  void BeginSite(std::string note);
  /// In whatever file takes the record. False when the session has ended.
  bool Append(Bytes record);
  bool WriteOut();
  /// The session's first one, or the next one after a refused write. When there can be none, the session ends aloud.
  void BeginFile();
  /// With all that the session has recorded. False when no file can be created there.
  bool BeginFileOn(Volume volume);
  void EndSession();

  const AntennaNote antennaNote_;
  std::atomic<bool> recording_ = false;
  std::optional<Session> session_;
  std::atomic<int> endedSessionCount_ = 0;
  std::atomic<int> epochCount_ = 0;

  // The present site. It may be set before its session starts.
  bool siteMoves_ = false;
  bool siteInitialises_ = false;
  std::string siteNote_;
  bool siteNoteIsDue_ = false;       ///< The open session lacks it.
  std::optional<double> siteSetAt_;  ///< GPS seconds of week, unless the next record tells
  std::atomic<int> epochCountAtSite_ = 0;

  std::atomic<int> waitingCount_ = 0;  ///< for `LockRawLog`
  bool isCatchingUp_ = false;

  mutable std::mutex mutex_;                 ///< for these two, and never while anything is written
  std::vector<std::function<void()>> left_;  ///< by the receiver's thread, in order
  std::optional<std::pair<std::string, Volume>> openFile_;

  Event hasLeft_;
  std::optional<Thread> thread_;
};

inline RawDataRecorder& TheRawDataRecorder() { return RawDataRecorder::Instance(); }

}  // namespace plotvista
