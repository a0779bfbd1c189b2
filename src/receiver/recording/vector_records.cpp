#include "receiver/recording/vector_records.h"

#include <algorithm>
#include <limits>

#include "base/version.h"

namespace plotvista {
namespace {

constexpr std::size_t kSiteSize = 130;
constexpr std::size_t kSolutionBlockSize = 934;
constexpr std::size_t kMostSatellites = 24;

/// One section of the file: zeros, with fields at their offsets.
class Section {
 public:
  explicit Section(std::size_t size) : bytes_(size) {}

  ByteWriter At(std::size_t offset) { return {MutableByteSpan(bytes_).subspan(offset), ByteOrder::Little}; }
  /// Cut so that a NUL ends it within `size`.
  void PutText(std::size_t offset, std::size_t size, std::string_view text) { At(offset).Text(text, size - 1); }
  void PutEcef(std::size_t offset, const Ecef& position) {
    ByteWriter out = At(offset);
    for (const double metres : {position.x, position.y, position.z}) out.F64(metres);
  }
  void PutFloats(std::size_t offset, const std::array<float, 3>& values) {
    ByteWriter out = At(offset);
    for (const float value : values) out.F32(value);
  }

  Bytes Take() { return std::move(bytes_); }

 private:
  Bytes bytes_;
};

std::uint16_t SurveyKindCode(SurveyKind kind) {
  switch (kind) {
    case SurveyKind::Static: break;
    case SurveyKind::StopAndGo:
    case SurveyKind::LoggingPoint: return 1;
    case SurveyKind::Kinematic: return 2;
    case SurveyKind::Stakeout: return 4;
  }
  return 0;
}

Bytes EncodeBaseSite(const VectorRecord& record) {
  Section section(kSiteSize);
  section.PutText(0, 6, "Base");
  if (HasBasePosition(record.type)) section.PutEcef(106, record.base);
  return section.Take();
}

Bytes EncodeRoverSite(const VectorRecord& record) {
  const VectorSite& site = record.site;
  Section section(kSiteSize);
  section.PutText(0, 6, site.id);
  section.PutText(6, 26, site.description);
  section.PutText(32, 4, site.receiverId);
  section.PutText(44, 14, site.pointName);
  section.At(72).U16(static_cast<std::uint16_t>(record.type));
  section.PutFloats(74, {site.antennaHeight, site.antennaRadius, site.antennaOffset});
  section.PutEcef(106, record.mark);
  return section.Take();
}

Bytes EncodeSolutionBlock(const VectorRecord& record) {
  Section section(kSolutionBlockSize);
  section.PutEcef(0, record.mark);
  const auto satellites = std::span(record.satellites).first(std::min(record.satellites.size(), kMostSatellites));
  section.At(32).U16(static_cast<std::uint16_t>(satellites.size()));
  ByteWriter list = section.At(36);
  for (const int number : satellites) list.U16(static_cast<std::uint16_t>(number));
  section.PutFloats(852, record.sigmas);
  section.PutFloats(868, record.covariances);
  if (HasBasePosition(record.type)) section.PutEcef(904, record.mark - record.base);
  section.At(928).F32(std::max(record.ambiguityRatio, 0.0f) * 100);
  return section.Take();
}

void WriteTimes(ByteWriter& out, const VectorRecord& record) {
  const std::array times{record.occupiedSince, record.occupiedSince, record.takenAt, record.takenAt};
  for (const WeekTime& time : times) out.U16(static_cast<std::uint16_t>(time.week));
  for (const WeekTime& time : times) out.F64(time.seconds);
}

}  // namespace

Bytes Encode(const VectorFileHeader& header) {
  Section section(VectorFileHeader::kSize);
  section.PutText(0, 12, "VECTOR FILE");
  section.At(12).U8(1);
  section.PutText(14, 10, kModelName);
  section.PutText(24, 8, "1");
  section.At(58).U8('A');
  section.At(60).U16(static_cast<std::uint16_t>(header.firstPoint.week));
  section.At(62).F64(header.firstPoint.seconds);
  section.At(72).U8(0x80);
  section.At(73).U8('?');
  section.At(74).U16(SurveyKindCode(header.surveyKind));
  section.At(76).U8(1);
  section.At(78).U16(std::min<int>(header.recordCount, std::numeric_limits<std::uint16_t>::max()));
  return section.Take();
}

Bytes Encode(const VectorRecord& record) {
  Bytes bytes;
  ByteWriter out(bytes, ByteOrder::Little);
  out.Append(EncodeBaseSite(record));
  out.Append(EncodeRoverSite(record));
  // A fixed solution goes into the second block, any other into the first.
  if (record.type == VectorPointType::Fixed) out.Fill(kSolutionBlockSize);
  out.Append(EncodeSolutionBlock(record));
  if (record.type != VectorPointType::Fixed) out.Fill(kSolutionBlockSize);
  WriteTimes(out, record);
  out.Fill(VectorRecord::kSize - out.Size());
  return bytes;
}

}  // namespace plotvista
