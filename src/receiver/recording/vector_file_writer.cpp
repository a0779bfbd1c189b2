#include "receiver/recording/vector_file_writer.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "base/text.h"
#include "core/geodesy/ellipsoid.h"
#include "core/store/settings.h"
#include "core/store/storage_volume.h"
#include "platform/time/gps_time_base.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/recording/session_names.h"
#include "receiver/solution/solution_fix.h"
#include "surveydata/local_offset.h"
#include "surveydata/site_id.h"
#include "surveydata/survey_state.h"

namespace plotvista {
namespace {

using engine::SolutionIndicator;
using engine::SolutionRecord;

VectorPointType PointTypeOf(SolutionIndicator indicator) {
  switch (indicator) {
    case SolutionIndicator::Autonomous: break;
    case SolutionIndicator::Differential: return VectorPointType::Differential;
    case SolutionIndicator::Sbas: return VectorPointType::Sbas;
    case SolutionIndicator::RtkFloat: return VectorPointType::Float;
    case SolutionIndicator::RtkFixed: return VectorPointType::Fixed;
  }
  return VectorPointType::Autonomous;
}

VectorSite ReadSite(const AntennaSetup& antenna) {
  std::string id = ReadSettings(setting::PointName).substr(0, kSiteIdLength);
  if (id.starts_with('?')) id.front() = '0';
  return {.id = id,
          .description = ReadSettings(setting::SiteDescription),
          .receiverId = ReadSettings(setting::ReceiverId),
          .pointName = "",
          .antennaHeight = static_cast<float>(antenna.height),
          .antennaRadius = static_cast<float>(antenna.TapedRadius()),
          .antennaOffset = static_cast<float>(antenna.TapedOffset())};
}

GeodeticPosition MarkBelow(const SolutionRecord& solution, const AntennaSetup& antenna) {
  const float height = static_cast<float>(solution.altitude) - static_cast<float>(antenna.VerticalHeight());
  return {{solution.latitude, solution.longitude}, height};
}

VectorRecord BuildVectorRecord(const SolutionRecord& solution, VectorSite site, const GeodeticPosition& mark) {
  VectorRecord record;
  record.site = std::move(site);
  record.type = PointTypeOf(solution.posSolIndicator);
  record.mark = GeodeticToEcef(mark);
  record.base = ToEcef(solution.basePosition);
  std::ranges::copy(SatellitesUsed(solution), std::back_inserter(record.satellites));

  const auto covariance = [&](int row, int column) { return static_cast<float>(solution.covariance(row, column)); };
  for (int axis = 0; axis < 3; ++axis) record.sigmas[axis] = std::sqrt(std::abs(covariance(axis, axis)));
  record.covariances = {covariance(0, 1), covariance(0, 2), covariance(1, 2)};
  record.ambiguityRatio = static_cast<float>(solution.ambigRatio);
  return record;
}

/// Points that wait for each other on a slow card must still find room when their turn comes.
bool HasRoomToWait(Volume volume, int points) {
  constexpr std::uint64_t kLeftToOthers = 64'000;
  const std::uint64_t needed = static_cast<std::uint64_t>(points) * VectorRecord::kSize;
  return QueryVolumeSpace(volume).value_or(VolumeSpace()).freeBytes > 2 * needed + kLeftToOthers;
}

std::string FormatVectorPosition(const StakeoutTarget& target, const GeodeticPosition& mark) {
  const Ecef place = GeodeticToEcef({target.position, target.height.value_or(mark.height)});
  const auto [east, north, up] = EcefDeltaToLocal(place - GeodeticToEcef(mark), target.position);
  const std::string level =
      Format("%c%.2f,%c%.2f", east < 0 ? 'W' : 'E', std::abs(east), north < 0 ? 'S' : 'N', std::abs(north));
  return target.height ? level + Format(",%+.2f", up) : level;
}

}  // namespace

bool VectorFileWriter::OpenVectorFile() {
  const std::lock_guard lock(mutex_);
  if (file_ && file_->stream.IsInPlace()) return true;
  SetUpAntenna();
  if (file_) return GoOnInAnotherFile();
  file_ = CreateFile(SettleStorageVolume());
  return file_.has_value();
}

std::optional<VectorFileWriter::OpenFile> VectorFileWriter::CreateFile(Volume volume) const {
  // With raw data on the other volume, an earlier file of that name may be out with its card.
  std::optional<std::string> name = TheRawDataRecorder().FileName(volume);
  if (name) name->front() = static_cast<char>(SessionFile::Vectors);
  if (file_ && file_->name == name) name.reset();  // The office may have taken it already.
  std::optional<RecordFile> file = RecordFile::Create(name, volume);
  if (!file) file = RecordFile::Create(SessionFile::Vectors, volume);
  return file ? std::optional(OpenFile{std::move(*file)}) : std::nullopt;
}

bool VectorFileWriter::GoOnInAnotherFile() {
  const std::optional<Volume> next = FindVolumeToGoOn(file_->stream, file_->volume);
  if (!next) return false;
  TheRawDataRecorder().StartRawDataSession();  // Its file has mostly gone too, and the next ones share their name.
  std::optional<OpenFile> other = CreateFile(*next);
  if (!other) return false;
  const bool isLeft = other->Write(points_) || !file_->stream.IsInPlace();
  if (isLeft) file_.swap(other);
  other->Write({});  // The office would get them twice.
  other->DeleteIfEmpty();
  return isLeft;
}

bool VectorFileWriter::Store(std::size_t counted, bool secured) {
  heldBack_ = 0;
  while (!points_.empty() && !file_->Write(points_, secured)) {
    if (GoOnInAnotherFile()) continue;
    const bool isFull = file_->stream.RanOutOfSpace();
    points_.resize(counted);
    std::span<const VectorRecord> fitting = points_;  // A slow card may lack more than the last one.
    while (!file_->Write(fitting) && isFull && !fitting.empty()) fitting = fitting.first(fitting.size() - 1);
    if (!isFull) LeaveFile();  // Else the user may make room.
    return false;
  }
  if (secured) points_.clear();
  return true;
}

bool VectorFileWriter::SecureVectorFile() {
  const std::lock_guard lock(mutex_);
  return Store(points_.size(), true);
}

bool VectorFileWriter::CloseVectorFile() {
  const std::lock_guard lock(mutex_);
  const bool completed = Store(points_.size(), true);
  LeaveFile();
  return completed;
}

void VectorFileWriter::LeaveFile() {
  if (file_) file_->DeleteIfEmpty();
  file_.reset();
  points_.clear();
  lastPoint_.reset();
}

void VectorFileWriter::BeginOccupation() {
  const std::lock_guard lock(mutex_);
  SetUpAntenna();
}

void VectorFileWriter::SetUpAntenna() {
  occupiedSince_ = GetGpsTimeFloat();
  antenna_ = PresentAntennaSetup();
}

bool VectorFileWriter::LogVectorPoint(const SolutionRecord& solution, const std::optional<StakeoutTarget>& target) {
  const std::lock_guard lock(mutex_);
  if (!file_ || !solution.valid) return false;

  const SurveyKind kind = ReadSettings(setting::SurveyKind);
  if (kind == SurveyKind::Kinematic) SetUpAntenna();
  const GeodeticPosition mark = MarkBelow(solution, antenna_);
  VectorRecord record = BuildVectorRecord(solution, ReadSite(antenna_), mark);
  if (target) {
    record.site.pointName = target->name;
    record.site.description = FormatVectorPosition(*target, mark);
  }

  const WeekTime now = GetGpsTimeFloat();
  record.solvedAt = TimeOfWeekNear(solution.tow, now);
  if (kind == SurveyKind::Kinematic) {
    record.occupiedSince = record.takenAt = {solution.wn, std::floor(solution.tow)};
  } else {
    record.occupiedSince = occupiedSince_;
    // A solution from just before the week's end must not get the new week's seconds in the old week.
    record.takenAt = record.solvedAt.week == now.week ? now : record.solvedAt;
  }

  points_.push_back(record);
  ++heldBack_;
  // A point that the surveyor has stood and waited for must outlast a flat battery. For those of a line, the engine
  // waits.
  const bool isOfLine = kind == SurveyKind::Kinematic;
  const auto store = [&] { return Store(points_.size() - 1, !isOfLine); };
  const bool mayWait = isOfLine && HasRoomToWait(file_->volume, heldBack_);
  if (!(mayWait ? writes_.Write(store) : store())) return false;
  lastPoint_ = {record.site.id, mark, solution};
  WriteSettings(setting::PointName, TheSurveyState().sitesOccupied.Add(record.site.id));
  return true;
}

bool VectorFileWriter::OpenFile::Write(std::span<const VectorRecord> points, bool secured) {
  const auto sizeWith = [](int count) { return VectorFileHeader::kSize + count * VectorRecord::kSize; };
  VectorFileHeader header = safe;
  header.recordCount += static_cast<int>(points.size());
  header.surveyKind = ReadSettings(setting::SurveyKind);
  if (safe.recordCount == 0 && !points.empty()) header.firstPoint = points.front().solvedAt;

  const bool isNew = stream.Size() == 0;
  Bytes bytes = isNew ? Encode(header) : Bytes();
  ByteWriter out(bytes, ByteOrder::Little);
  for (const VectorRecord& point : points) out.Append(Encode(point));
  // In this order, a file that is never closed neither hides a point nor counts one that it lacks.
  const bool written = stream.SeekFile(isNew ? 0 : sizeWith(safe.recordCount)) && stream.WriteFileBytes(bytes) &&
                       stream.SeekFile(0) && stream.WriteFileBytes(Encode(header)) &&
                       stream.Truncate(header.recordCount > 0 ? sizeWith(header.recordCount) : 0);
  if (!written && isNew) std::ignore = stream.Truncate(0);  // Its header may count points that found no room.
  if (!secured) return written;
  if (!written || !stream.FlushFile()) return false;
  safe = header;
  return true;
}

std::optional<std::string> VectorFileWriter::FileName() const {
  const std::lock_guard lock(mutex_);
  return file_ ? std::optional(file_->name) : std::nullopt;
}

int VectorFileWriter::RecordCount() const {
  const std::lock_guard lock(mutex_);
  if (!file_) return 0;
  return static_cast<int>(file_->stream.Size() / VectorRecord::kSize) + heldBack_;  // The header is shorter.
}

std::optional<VectorPoint> VectorFileWriter::LastPoint() const {
  const std::lock_guard lock(mutex_);
  return lastPoint_;
}

}  // namespace plotvista
