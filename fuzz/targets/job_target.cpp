// Jobs and feature libraries, in the reader alone and in the store that logs into them. A piece is a record's type and
// body, or a line of the job's waypoint file.

#include "base/checksums.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/running_unit.h"
#include "fuzz/targets/targets.h"
#include "jobs/files/job_waypoints.h"
#include "jobs/format/built_in_libraries.h"
#include "jobs/format/job_reader.h"
#include "jobs/format/job_record_codec.h"
#include "jobs/logging/job_store.h"
#include "receiver/host/route_sentences.h"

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

/// A type of each shape, with an attribute of each kind among them.
JobContainer SmallLibrary() {
  JobContainer library{.name = "SMALL"};
  const auto add = [&](FeatureShape shape, AttributeDef attribute) {
    library.types.push_back({{.name = "Type", .shape = shape, .attributeCount = 1}, {attribute}, {2, 2}});
  };
  add(FeatureShape::Grid, NumericAttributeDef{{"Depth"}});
  add(FeatureShape::Point, MenuAttributeDef{{"State"}, {"good", "bad"}, 0});
  add(FeatureShape::Line, TextAttributeDef{{"Owner"}, 20, "none"});
  add(FeatureShape::Area, NumericAttributeDef{{"Yield"}});
  return library;
}

/// A feature of each type of the library, and a deleted one.
Bytes MakeJob(JobContainer job) {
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

Bytes ToPieces(const Bytes& file) {
  Bytes input;
  ByteReader in(file, kJobByteOrder);
  AddPieceAsItIs(input, in.Take(kHeaderSize));
  for (std::size_t start = in.Position(); ReadJobRecord(in, file); start = in.Position()) {
    input.push_back(file[start]);
    AddPiece(input, ByteSpan(file).first(in.Position() - kCheckSize).subspan(start + 1 + kReservedSize));
  }
  return input;
}

std::vector<Bytes> MakeSeeds() {
  return {ToPieces(MakeJob(SmallLibrary())), ToPieces(MakeJob(BuildTutorialLibrary()))};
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

struct Surroundings final : JobSurroundings {
  void StartRawDataSession() override { TheRawDataRecorder().StartRawDataSession(); }
  void StopRawDataSession() override { TheRawDataRecorder().StopRawDataSession(); }
  bool SecureRawData(Volume) override { return true; }
  std::optional<int> RecordedEpochs() const override { return std::nullopt; }
  double AntennaVerticalHeight() const override { return 2; }
};

std::vector<Bytes> MakeFilesSeeds() {
  Bytes input = ToPieces(MakeJob(SmallLibrary()));
  Append(input, JoinTexts({"$PQVWWPL,4916.450,N,00207.500,E,0000123,M,GATE,North gate,a",
                           "$PQVWWPL,4917.450,S,00207.500,W,12,F,HOME,,c", "$PQVWRTE,2,1,c,1,GATE,a,HOME,c",
                           "$PQVWRTE,2,2,c,1,GATE,a"}));
  return {input};
}

void LogAndEndFeature(JobLogger& logger) {
  logger.StartLogging();
  logger.LogFix();
  logger.EndFeature();
}

/// Takes the job's first features up again, and adds one of each of its first types.
void WorkOn(ActiveJob& job) {
  constexpr int kMostOfEach = 4, kLargestGrid = 100;
  for (int number = 0; number < std::min(job.container.features.Count(), kMostOfEach); ++number) {
    if (job.logger.ResumeFeature(job.container.features.Entries()[number].id)) LogAndEndFeature(job.logger);
  }
  for (int index = 0; index < std::min<int>(job.container.types.size(), kMostOfEach); ++index) {
    const GridLayout& grid = job.container.types[index].grid;
    const bool makesGrid = job.grid.CanCreateGrid(index) && grid.columns * grid.rows <= kLargestGrid;
    if (makesGrid ? job.grid.CreateGrid(index) : job.logger.StartFeature(index)) LogAndEndFeature(job.logger);
  }
  if (job.logger.CanRepeatLastFeature()) job.logger.RepeatLastFeature();
}

/// The file is opened as a job, and then serves as the library of a new one.
bool ReadFiles(ByteSpan input) {
  Bytes job, waypoints;
  for (const ByteSpan piece : SplitPieces(input)) {
    const bool isLine = AsText(piece).starts_with('$');
    Append(isLine ? waypoints : job, isLine ? SealSentence(piece) : Sealed(piece, SealRecord));
  }
  const RunningUnit unit;
  unit.Store("OLD.QPJ", job);
  unit.Store("OLD.QPW", waypoints);
  DeliverFix();

  Surroundings surroundings;
  JobStore store(surroundings);
  if (store.OpenJob("OLD.QPJ") != JobOutcome::Opened) return false;
  const JobWaypoints fromOffice = JobWaypoints::Read("OLD", Volume::Internal).value();
  fromOffice.Take(!fromOffice.NewsOfStoredOnes().empty());
  const bool appendable = store.ReopenForAppend();
  if (appendable) WorkOn(*store.Job());
  if (store.NewJob("NEW", "OLD.QPJ", JobMode::RealTime) != JobOutcome::Opened) std::abort();
  WorkOn(*store.Job());
  if (store.OpenJob("NEW.QPJ") != JobOutcome::Opened || !store.ReopenForAppend()) std::abort();
  return appendable && !BuildRouteSentences().empty();
}

}  // namespace

const Target kJob{"job", Read, MakeSeeds, 1000};
const Target kJobFiles{"job-files", ReadFiles, MakeFilesSeeds, 200};

}  // namespace plotvista::fuzz
