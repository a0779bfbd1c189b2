#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <string_view>

#include "base/singleton.h"
#include "receiver/internal/raw_data_sink.h"
#include "receiver/recording/ephemeris_schedule.h"
#include "receiver/recording/raw_records.h"
#include "receiver/recording/record_file.h"

namespace plotvista {

/// Records measurements, ephemerides, sites and notes for post-processing: one file for each session, on the storage
/// volume. A file that cannot be created or written ends the session, with an alarm.
///
/// Any thread may use it, but not while it holds the global data lock: that one is taken inside `LockRawLog`.
class RawDataRecorder final : public RawDataSink, public Singleton<RawDataRecorder> {
 public:
  enum class Stamp { None, CurrentTime };
  /// Who names the antenna in the file. Without a screen that is the host, which alone knows it.
  enum class AntennaNote { FromSettings, LeftToHost };

  explicit RawDataRecorder(AntennaNote antennaNote = AntennaNote::FromSettings) : antennaNote_(antennaNote) {}

  /// Whether a file is open afterwards. Nothing changes when one is open already.
  bool StartRawDataSession();
  /// The session starts with the receiver's next epoch, by when the clock that names the file has been set. It goes on
  /// in another file when its card is pulled, unless a survey is open.
  void StartWithNextEpoch();
  void StopRawDataSession();
  /// Whether what the open session has recorded outlasts a flat battery from now on.
  bool SecureRawData();

  /// False when the open file names another receiver ID or another antenna than those of the settings.
  bool NamesPresentEquipment() const;
  bool IsRecording() const override { return recording_; }
  /// Nothing while no file is open.
  std::optional<std::string> FileName() const;
  /// The measurement records of the open session, or of the last one.
  int RecordedEpochCount() const;

  /// The following measurements are made at `name`, by default the point name of the settings. The site goes into the
  /// file as soon as there is a file and a time, with the description and the antenna height that the settings have
  /// now. A site that the user has just entered becomes a control point: only that can fail, and then the user is to be
  /// told.
  Result<void> SetRawDataSite(std::optional<std::string_view> name = {}, bool onInitialiserBar = false);

  /// Writes a note: lines that begin with "%" and end with CR LF. False without a file, for a note too long for its
  /// record, and when the write fails.
  bool WriteRawDataEvent(std::string_view note, Stamp stamp = Stamp::CurrentTime);

  void RunRecordingCycle(const MeasurementEpoch& epoch, bool due) override;
  void RecordReceiverEphemeris(std::uint8_t identifier, const EphemerisFileBlock& block) override;
  void WriteRawReceiverRecord(std::string_view tag, ByteSpan payload, int week) override;

 private:
  struct Session {
    explicit Session(RecordFile opened);

    RecordFile file;
    std::string receiverId;
    bool headerWritten = false;
    std::optional<std::string_view> antenna;  ///< as last noted; nothing before the first measurements
    bool antennaChanged = false;
    bool lockLost = false;
    std::optional<std::int64_t> lockCheckedAt;  ///< GPS seconds
    int cycleCount = 0;
    EphemerisSchedule ephemerides;
  };

  // These are false when the file did not take what they wrote. All need a session, and write only what is due.
  bool RecordRawMeasurements(const MeasurementEpoch& epoch);
  bool RecordDueEphemerides();
  bool WriteRawFileHeader(int week);
  bool WriteSiteRecord(double secondsOfWeek);
  bool WriteAntennaNoteIfDue();
  bool WriteNote(std::string_view note, double secondsOfWeek);
  bool SecureFileIfDue();

  void CheckLock(const MeasurementEpoch& epoch);
  void EndSession();
  void EndSessionUnless(bool written);

  const AntennaNote antennaNote_;
  std::atomic<bool> recording_ = false;
  bool endless_ = false;
  std::string siteNote_;  ///< The last one, for a file that goes on at the same site
  std::optional<Session> session_;
  int epochCount_ = 0;

  // A site may be set before its session starts.
  RawSite site_;
  std::string dueSiteNote_;          ///< empty when it is in the file
  std::optional<double> siteSetAt_;  ///< GPS seconds of week
};

inline RawDataRecorder& TheRawDataRecorder() { return RawDataRecorder::Instance(); }

}  // namespace plotvista
