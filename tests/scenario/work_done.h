#pragma once

#include <array>
#include <atomic>
#include <set>
#include <span>

#include "base/bounded_text.h"
#include "core/store/waypoint_store.h"
#include "tests/support/device/test_device.h"
#include "tests/support/receiver/office_survey_files.h"

namespace plotvista::test {

/// What the screen has shown as done, to be found again after a mishap. It holds no pointers, so that it can lie in
/// memory that a forked process shares, and a process that is killed leaves no half entry.
class WorkDone {
 public:
  // Each of these is for the moment when the program has just confirmed the thing.

  /// `number` counts in the job, where a feature that was cut short keeps its place.
  /// `value` is what the user has given to its first attribute, if anything.
  void NoteFeature(int number, std::string_view type, std::string_view value = {});
  void NoteWaypoint(int slot);
  void NoteSurveyPoint();
  /// The epochs in the open raw-data file, if there is one.
  void NoteRawData();

  /// In the stores of a running program.
  void ExpectWaypoints() const;
  /// In the files, as the office reads them.
  void ExpectFiles(const TestDevice& device, std::string_view jobFile, Ending ending) const;
  /// Prints how much there is.
  void ExpectSomeOfEach() const;

 private:
  using Name = BoundedText<15>;

  struct Feature {
    int number;
    Name type;
    Name value;
    Ecef position;  ///< at its end
  };
  struct Waypoint {
    WaypointName name;
    LatLon position;
  };
  struct SurveyPoint {
    Name file;
    int number;
    Name siteId;
    Ecef mark;
  };
  struct RawData {
    Name file;
    int epochCount;
  };

  template <typename Entry>
  class List {
   public:
    void Add(const Entry& entry) {
      entries_.at(count_) = entry;
      ++count_;
    }
    std::span<const Entry> All() const { return {entries_.data(), count_}; }

   private:
    std::array<Entry, 8192> entries_{};
    std::atomic<std::size_t> count_ = 0;
  };

  void ExpectFeatures(const std::filesystem::path& job, const std::set<int>& recorded) const;
  void ExpectSurveyPoints(const TestDevice& device, Ending ending) const;
  /// Gives the seconds of the week from which there are any.
  std::set<int> ExpectRawData(const TestDevice& device, Ending ending) const;

  List<Feature> features_;
  List<Waypoint> waypoints_;
  List<SurveyPoint> surveyPoints_;
  List<RawData> rawData_;
};

}  // namespace plotvista::test
