#include "receiver/recording/vector_file_writer.h"

#include <algorithm>
#include <cmath>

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

std::optional<std::string> ChooseFileName(std::string_view nameLeft) {
  if (std::optional<std::string> name = TheRawDataRecorder().FileName()) {
    name->front() = static_cast<char>(SessionFile::Vectors);
    const auto isOn = [&name](Volume volume) { return VolumeFolder(volume).Find(*name).has_value(); };
    if (name != nameLeft && std::ranges::none_of(kStorageVolumes, isOn)) return name;
  }
  return TakeSessionFileName(SessionFile::Vectors);
}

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
  return file_ ? GoOnInAnotherFile() : OpenFile(SettleStorageVolume());
}

bool VectorFileWriter::OpenFile(Volume volume, std::string_view nameLeft) {
  if (const std::optional<std::string> name = ChooseFileName(nameLeft)) file_ = RecordFile::Create(*name, volume);
  return file_.has_value();
}

bool VectorFileWriter::GoOnInAnotherFile() {
  const std::optional<Volume> next = FindVolumeToGoOn(file_->stream, file_->volume);
  if (!next && file_->stream.RanOutOfSpace()) return false;  // The user may make room.
  const std::string name = file_->name;
  LeaveFile();
  if (!next) return false;
  TheRawDataRecorder().SecureRawData();  // Its file has mostly gone too, and the next ones are to share their name.
  return OpenFile(*next, name);
}

bool VectorFileWriter::SecureVectorFile() {
  const std::lock_guard lock(mutex_);
  return !file_ || file_->stream.FlushFile() || GoOnInAnotherFile();
}

bool VectorFileWriter::CloseVectorFile() {
  const std::lock_guard lock(mutex_);
  if (!file_) return true;
  const bool empty = header_.recordCount == 0;
  // With the last point safe on its card, that may have been pulled.
  const bool counted = pointsCounted_ == header_.recordCount || UpdateHeader();
  const bool completed = empty || (counted && file_->stream.CloseFile());
  LeaveFile();
  return completed;
}

void VectorFileWriter::LeaveFile() {
  file_->DeleteIfEmpty();
  file_.reset();
  header_ = {};
  pointsCounted_ = 0;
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
  const WeekTime solutionTime = TimeOfWeekNear(solution.tow, now);
  if (kind == SurveyKind::Kinematic) {
    record.occupiedSince = record.takenAt = {solution.wn, std::floor(solution.tow)};
  } else {
    record.occupiedSince = occupiedSince_;
    // A solution from just before the week's end must not get the new week's seconds in the old week.
    record.takenAt = solutionTime.week == now.week ? now : solutionTime;
  }

  while (!AppendVectorRecord(record, solutionTime, kind)) {
    if (!GoOnInAnotherFile()) return false;
  }
  lastPoint_ = {record.site.id, mark, solution};
  WriteSettings(setting::PointName, TheSurveyState().sitesOccupied.Add(record.site.id));
  return true;
}

bool VectorFileWriter::AppendVectorRecord(const VectorRecord& record, WeekTime solutionTime, SurveyKind kind) {
  const VectorFileHeader before = header_;
  const std::uint64_t end = file_->stream.Position();
  header_.surveyKind = kind;
  Bytes bytes;
  if (header_.recordCount == 0) {
    header_.firstPoint = solutionTime;
    bytes = Encode(VectorFileHeader{solutionTime, kind, 1});
  }
  ByteWriter(bytes, ByteOrder::Little).Append(Encode(record));
  if (!file_->Append(bytes)) return false;
  ++header_.recordCount;
  // A point that the surveyor has stood and waited for must outlast a flat battery.
  if (UpdateHeader() && (kind == SurveyKind::Kinematic || file_->stream.FlushFile())) return true;
  // It is going to be in another file, or in none.
  header_ = before;
  if (file_->stream.Truncate(end) && end > 0) UpdateHeader();
  return false;
}

/// After each point, as a file that is never closed would hide the points that its header does not count.
bool VectorFileWriter::UpdateHeader() {
  File& stream = file_->stream;
  const bool written = stream.SeekFile(0) && stream.WriteFileBytes(Encode(header_));
  if (written) pointsCounted_ = header_.recordCount;
  return stream.SeekFile(0, SeekOrigin::End) && written;
}

std::optional<std::string> VectorFileWriter::FileName() const {
  const std::lock_guard lock(mutex_);
  return file_ ? std::optional(file_->name) : std::nullopt;
}

int VectorFileWriter::RecordCount() const {
  const std::lock_guard lock(mutex_);
  return header_.recordCount;
}

std::optional<VectorPoint> VectorFileWriter::LastPoint() const {
  const std::lock_guard lock(mutex_);
  return lastPoint_;
}

}  // namespace plotvista
