#pragma once

#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/singleton.h"
#include "engine/common/records/solution_record.h"
#include "platform/files/paced_writes.h"
#include "receiver/recording/record_file.h"
#include "receiver/recording/vector_records.h"
#include "surveydata/antenna.h"

namespace plotvista {

/// A point as it went into the vector file.
struct VectorPoint {
  std::string siteId;
  GeodeticPosition mark;  ///< the solution less the antenna's height
  engine::SolutionRecord solution;
};

/// The waypoint that a point was staked out for.
struct StakeoutTarget {
  std::string name;
  LatLon position;
  std::optional<float> height;
};

/// Writes the points of a real-time survey into its vector file. Where that has gone with its card, the survey goes on
/// at once in another one, which begins with the points that may not be safe on the card. Any thread may use it.
class VectorFileWriter : public Singleton<VectorFileWriter> {
 public:
  ~VectorFileWriter() { CloseVectorFile(); }

  /// Whether a file is open afterwards; nothing changes when one is open already, and still on its volume. It is named
  /// after the raw-data file beside it, so start that session first. The first occupation begins now.
  bool OpenVectorFile();
  /// A file without points is deleted. False when the file could not be completed.
  bool CloseVectorFile();

  /// The antenna has been set on a mark: the points that follow tell that their occupation began now, and have the
  /// present antenna height. A point of a kinematic survey has no occupation, and the height at its own time.
  void BeginOccupation();

  /// Stores the mark below the solution, under the site ID and description of the settings, and then advances the
  /// settings' point name. With a target, its name and its offset from the mark ("E12.34,N5.67,+0.12", or
  /// "E12.34,N5.67" when its height is not known) go into the record. On a slow card, the points of a line wait for
  /// each other. False without a file or a position, and when the volume is full; the file then stays open. False also
  /// when no file can be written any more, which closes it.
  bool LogVectorPoint(const engine::SolutionRecord& solution, const std::optional<StakeoutTarget>& target = {});
  /// What the file has outlasts a flat battery from now on, as each point does that is not of a kinematic survey.
  /// False when it does not, and no other file can be written.
  bool SecureVectorFile();

  /// These tell of the open file.
  std::optional<std::string> FileName() const;
  int RecordCount() const;
  std::optional<VectorPoint> LastPoint() const;

 private:
  struct OpenFile : RecordFile {
    /// Whether it now has exactly these after its safe points, which they join when `secured`.
    bool Write(std::span<const VectorRecord> points, bool secured = false);

    VectorFileHeader safe;  ///< counts the points that outlast a flat battery
  };

  void SetUpAntenna();
  std::optional<OpenFile> CreateFile(Volume volume) const;
  /// After the file has refused a write: whether there is another one. A file that is still in place is left only for
  /// one that takes all of `points_`.
  bool GoOnInAnotherFile();
  void LeaveFile();
  /// Into this file or another one. Where that fails, only the first `counted` of the points remain.
  bool Store(std::size_t counted, bool secured);

  mutable std::mutex mutex_;
  std::optional<OpenFile> file_;
  std::vector<VectorRecord> points_;  ///< that are not yet safe
  PacedWrites writes_;                ///< of a line's points
  int heldBack_ = 0;                  ///< of `points_`, by a slow card
  WeekTime occupiedSince_;
  AntennaSetup antenna_;
  std::optional<VectorPoint> lastPoint_;
};

inline VectorFileWriter& TheVectorFile() { return VectorFileWriter::Instance(); }

}  // namespace plotvista
