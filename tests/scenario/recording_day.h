#pragma once

#include <sys/types.h>

#include <map>
#include <set>

#include "tests/scenario/surveyor.h"
#include "tests/support/storage/sync_watch.h"

namespace plotvista::test {

class RecordingDay;
using Keys = std::function<void(RecordingDay&)>;

/// Of the GPS week.
using Seconds = std::set<int>;
/// What the office has from a file: the seconds of each site, line or feature.
using OfficeFile = std::vector<Seconds>;
/// Its files of one kind from a medium.
using Reader = std::function<std::vector<OfficeFile>(RecordingDay&, const std::filesystem::path& medium)>;

/// A way of recording.
struct Activity {
  const char* name;
  ReceiverMode mode;
  Volume volume;
  Keys open;    ///< from a page to where one key begins it
  Keys begin;   ///< also after it has ended for want of a medium
  Keys finish;  ///< what is being recorded, which is shown as stored then; else it is after the time on site
  std::vector<Reader> records;
  double speed = 0.1;  ///< m/s; mostly that of an antenna which stands, but for the hand that holds it

  friend void PrintTo(const Activity& activity, std::ostream* out) { *out << activity.name; }
};

extern const std::vector<Activity> kSurveysOnTheCard, kJobsOnTheCard, kJobsInTheMemory, kOfTheUnit;

/// A day of one activity, with a card that can be pulled. In the evening the office gets what the media have, and is
/// asked for all that was counted: each site, line or feature whole, in one file with its initialisation, and on one
/// medium with its raw data.
class RecordingDay : public SurveyUnit {
 public:
  explicit RecordingDay(Activity activity);

  const Activity& What() const { return activity_; }
  int Now() { return static_cast<int>(EpochTime().seconds); }

  void PlugInWalker();
  /// Up to where one key begins the activity.
  void Start();
  void Begin() { What().begin(*this); }
  void Finish() {
    if (What().finish) What().finish(*this);
  }
  /// Ten seconds of it, which the office must have.
  void Work(const char* what);
  /// On "PIL1". What follows rests on it.
  void Initialise();
  /// What was recorded between those seconds must be in the office.
  void Expect(const char* what, int from, int to);
  void ExpectAllInTheEvening();

  /// It keeps what was forced onto it.
  void PullCard();
  void ReturnCard();
  void InsertAnotherCard();
  void LockCard(bool locked);
  void DeleteFiles();
  /// Of a file with that extension; of none when it is empty.
  void FailNextSyncOf(std::string_view extension) { failingSync_ = extension; }

 private:
  struct Span {
    int from, to;  ///< without its first second
    long CountMissing(const Seconds& seconds) const;
  };
  struct Stretch {
    const char* what;
    std::vector<Span> spans;
    long CountMissing(const OfficeFile& file) const;
  };

  long CountMissing(const Stretch& stretch, const std::filesystem::path& medium);
  void BringToTheOffice(Volume volume, std::string_view medium);
  std::vector<std::filesystem::path> DataFiles(Volume volume) const;
  void NoteSync(const std::filesystem::path& path);

  const Activity activity_;
  const PseudoTerminal radio_ = PlugInDataPort("COM1:");
  std::vector<Stretch> stretches_;  ///< that must be in the office
  std::optional<Span> initialisation_;

  std::map<ino_t, std::string> secured_;       ///< What was forced onto the card.
  std::map<std::string, std::string> pulled_;  ///< The files of a card that is out.
  std::string failingSync_;
  const TempFolder office_;
  const SyncWatch watch_{[this](const std::filesystem::path& path) { NoteSync(path); }};
};

}  // namespace plotvista::test
