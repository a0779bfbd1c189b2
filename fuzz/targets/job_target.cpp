// Jobs and feature libraries. A piece is a record's type and body.

#include "base/checksums.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/targets.h"
#include "jobs/format/built_in_libraries.h"
#include "jobs/format/job_reader.h"
#include "jobs/format/job_record_codec.h"

namespace plotvista::fuzz {
namespace {

constexpr std::size_t kHeaderSize = kJobMagic.size() + kJobNameSize + 2 * sizeof(std::uint16_t);
constexpr std::size_t kReservedSize = 3;
constexpr std::size_t kCheckSize = 2;

Bytes SealRecord(ByteSpan piece) {
  Bytes record;
  ByteWriter out(record, kJobByteOrder);
  out.U8(piece[0]);
  out.Fill(kReservedSize);
  out.Append(piece.subspan(1));
  out.Unsigned(SumBytes(piece.subspan(1)), kCheckSize);
  return record;
}

/// A feature of each type of the tutorial library, and a deleted one.
Bytes MakeJob() {
  JobContainer job = BuildTutorialLibrary();
  job.mode = JobMode::RealTime;
  job.info.emplace();
  Bytes file = job.EncodeLibrary();
  const auto write = [&](JobRecord record) { WriteJobRecord(std::move(record), file); };

  const LineVerticesRecord line{120, {{990000, -4920000}, {990100, -4920000}, {990100, -4920100}}};
  for (std::uint16_t number = 0; number < job.types.size(); ++number) {
    const FeatureType& type = job.types[number];
    write(FeatureMarker{number, number});
    write(FixQualityRecord{.week = 2450, .position = {4e6, 8e5, 4.7e6}});
    write(OccupationRecord{});
    if (type.shape == FeatureShape::Line) write(line);
    if (type.shape == FeatureShape::Area) write(AreaVerticesRecord{line, 5000});
    if (!type.HasVertices()) write(PointVertexRecord{line.vertices[0]});
    for (const AttributeValue& value : DefaultValues(type.attributes)) write(ToRecord(value));
  }
  for (const JobRecord& record :
       std::initializer_list<JobRecord>{PointOffsetRecord{}, LineOffsetRecord{}, AuxTextRecord{"note"},
                                        FeatureMarker{FeatureMarker::kDeleteLast}, NestingRecord{1}}) {
    write(record);
  }
  return file;
}

std::vector<Bytes> MakeSeeds() {
  const Bytes file = MakeJob();
  Bytes input;
  ByteReader in(file, kJobByteOrder);
  AddPieceAsItIs(input, in.Take(kHeaderSize));
  for (std::size_t start = in.Position(); ReadJobRecord(in, file); start = in.Position()) {
    input.push_back(file[start]);
    AddPiece(input, ByteSpan(file).first(in.Position() - kCheckSize).subspan(start + 1 + kReservedSize));
  }
  return {input};
}

bool Read(ByteSpan input) {
  Bytes file;
  for (const ByteSpan piece : SplitPieces(input)) Append(file, Sealed(piece, SealRecord));
  const std::optional<LoadedJob> job = ReadJob(file);
  if (!job) return false;

  const JobContainer& container = job->container;
  for (const FeatureIndexEntry& feature : container.features.Entries()) {
    ReadAttributeValues(ByteSpan(file).subspan(feature.valuePosition), container.TypeOf(feature).attributes);
    if (feature.geometry) feature.geometry->ToRecords();
  }
  // A new job is made from the library of whatever file was accepted, and must open in its turn.
  if (!ReadJob(container.EncodeLibrary())) std::abort();
  return job->appendPosition == file.size() && container.features.Count() > 0;
}

}  // namespace

const Target kJob{"job", Read, MakeSeeds, 1000};

}  // namespace plotvista::fuzz
