#include "jobs/format/job_reader.h"

#include <algorithm>
#include <array>
#include <utility>

#include "jobs/format/job_memory.h"
#include "jobs/format/job_record_codec.h"

namespace plotvista {
namespace {

/// Whether writing stopped between two parts of an outline. An edit adds to the last part alone, so those before it are
/// written as they were.
bool IsCutShort(const FeatureGeometry& written, const FeatureGeometry& before) {
  return written.GetKind() == before.GetKind() && written.Parts().size() < before.Parts().size() &&
         std::ranges::equal(written.Parts(), std::span(before.Parts()).first(written.Parts().size()));
}

std::uint64_t ChargeFor(const MenuAttributeDef& menu) {
  return job_memory::kMenuDefinition + menu.items.size() * job_memory::kListSlot;
}
std::uint64_t ChargeFor(const NumericAttributeDef&) { return job_memory::kNumericDefinition; }
std::uint64_t ChargeFor(const TextAttributeDef&) { return job_memory::kTextDefinition; }

/// Builds a container from a file's records.
///
/// A marker that names an existing feature announces that it is written anew. What it had is kept until the new records
/// are whole, so that an edit that was interrupted leaves the feature as it was.
class Replay {
 public:
  explicit Replay(LoadedJob& loaded) : job_(loaded.container), interruptedEdits_(loaded.interruptedEdits) {}

  void Take(JobRecord record, std::uint64_t position) {
    if (std::optional<AttributeDef> definition = FromRecord<AttributeDef>(record)) {
      TakeDefinition(std::move(*definition));
    } else if (FromRecord<AttributeValue>(record)) {
      TakeValue(position);
    } else {
      std::visit([this](auto& alternative) { Take(alternative); }, record);
    }
  }

  /// Writing stopped here, whether in order or not.
  void EndOfWriting() {
    for (Level& level : levels_) {
      FeatureIndexEntry* const feature = job_.features.Find(level.feature);
      if (feature && level.replaced && IsCutShort(*feature->geometry, *level.replaced)) {
        feature->geometry = std::move(level.replaced);
        level.hasNewGeometry = false;
      }
      NoteWhetherWhole(level);
      level.replaced.reset();
    }
  }

 private:
  struct Level {
    std::optional<FeatureId> feature;
    bool wasUpdated = false;
    bool hasNewGeometry = false;
    std::optional<FeatureGeometry> replaced;
    std::uint64_t valuePosition = 0;
    std::size_t valueCount = 0;
  };

  /// Compares what the feature has with what was written since its marker.
  void NoteWhetherWhole(const Level& level) {
    FeatureIndexEntry* const feature = job_.features.Find(level.feature);
    if (!feature) return;
    std::erase(interruptedEdits_, feature->id);
    if (feature->geometry.has_value() != level.hasNewGeometry || feature->valuePosition != level.valuePosition) {
      interruptedEdits_.push_back(feature->id);
      feature->updated = level.wasUpdated;
    }
  }

  FeatureIndexEntry* CurrentFeature() { return job_.features.Find(level_->feature); }

  void TakeDefinition(AttributeDef definition) {
    job_.jobMemoryCount += std::visit([](const auto& alternative) { return ChargeFor(alternative); }, definition);
    if (!job_.types.empty()) job_.types.back().attributes.push_back(std::move(definition));
  }

  void TakeValue(std::uint64_t position) {
    FeatureIndexEntry* const feature = CurrentFeature();
    if (!feature) return;
    if (level_->valueCount++ == 0) level_->valuePosition = position;
    if (feature->valuePosition == 0 || level_->valueCount == job_.TypeOf(*feature).attributes.size()) {
      feature->valuePosition = level_->valuePosition;
    }
  }

  void Take(FeatureTypeRecord& record) { AddType({record}, job_memory::kFeatureType); }
  void Take(GridFeatureTypeRecord& record) { AddType({record.type, {}, record.grid}, job_memory::kGridFeatureType); }
  void Take(JobInfoRecord& record) { job_.info = record; }

  /// It also opens each stretch that is appended to a job.
  void Take(JobModeRecord& record) {
    EndOfWriting();
    job_.mode = record.mode;
  }

  void Take(NestingRecord& record) {
    if (record.level >= 0 && record.level < std::ssize(levels_)) level_ = &levels_[record.level];
  }

  void Take(FeatureMarker& marker) {
    FeatureIndex& features = job_.features;
    const int previous = std::exchange(lastMarkerNumber_, marker.number);
    const int typeIndex = marker.typeWord & ~FeatureMarker::kUpdated;
    NoteWhetherWhole(*level_);
    *level_ = {};
    if (marker.number == FeatureMarker::kDeleteLast) {
      if (previous < features.Count()) features.Remove(previous);
    } else if (marker.number < features.Count()) {
      FeatureIndexEntry& feature = features.Entries()[marker.number];
      level_->wasUpdated = feature.updated;
      feature.updated |= (marker.typeWord & FeatureMarker::kUpdated) != 0;
      level_->feature = feature.id;
    } else if (typeIndex < std::ssize(job_.types) && features.Count() < FeatureIndex::kMostFeatures) {
      level_->feature = features.Append(typeIndex).id;
    }
  }

  void Take(PointVertexRecord& record) {
    FeatureIndexEntry* const feature = CurrentFeature();
    if (!feature) return;
    if (level_->hasNewGeometry && feature->geometry->GetKind() != FeatureShape::Point) {
      feature->geometry->AddVertex(record.vertex);
    } else {
      ReplaceGeometry(*feature, FeatureGeometry(record.vertex));
    }
  }

  void Take(LineVerticesRecord& record) { AddPart(FeatureShape::Line, {std::move(record.vertices), record.length}); }

  void Take(AreaVerticesRecord& record) {
    AddPart(FeatureShape::Area, {std::move(record.outline.vertices), record.outline.length, record.area});
  }

  /// The other records are for the office.
  void Take(auto&) {}

  void AddType(FeatureType type, int charge) {
    job_.jobMemoryCount += charge + (1 + type.attributeCount) * job_memory::kListSlot;
    job_.types.push_back(std::move(type));
  }

  void AddPart(FeatureShape shape, FeatureGeometry::Part part) {
    FeatureIndexEntry* const feature = CurrentFeature();
    if (!feature) return;
    if (level_->hasNewGeometry && feature->geometry->GetKind() != FeatureShape::Point) {
      feature->geometry->AddPart(std::move(part));
    } else {
      ReplaceGeometry(*feature, FeatureGeometry(shape, std::move(part)));
    }
  }

  void ReplaceGeometry(FeatureIndexEntry& feature, FeatureGeometry geometry) {
    level_->replaced = std::exchange(feature.geometry, std::move(geometry));
    level_->hasNewGeometry = true;
  }

  JobContainer& job_;
  std::vector<FeatureId>& interruptedEdits_;
  std::array<Level, 2> levels_;
  Level* level_ = levels_.data();
  int lastMarkerNumber_ = FeatureMarker::kDeleteLast;
};

std::uint64_t ChargeFor(const FeatureGeometry& geometry) {
  if (geometry.GetKind() == FeatureShape::Point) return job_memory::kPoint;
  const int perPart = geometry.GetKind() == FeatureShape::Area ? job_memory::kAreaPart : job_memory::kLinePart;
  std::uint64_t charge = 0;
  for (const FeatureGeometry::Part& part : geometry.Parts()) {
    charge += perPart + part.vertices.size() * job_memory::kVertex;
  }
  return charge;
}

/// What a file transfer fills its last block with: our own zeros, or the end-of-file character of other programs.
bool IsPadding(std::uint8_t byte) { return byte == 0 || byte == 0x1A; }

/// Whether the bytes that could not be read are no more than one record whose writing was interrupted. `in` stands
/// where the reading of that record stopped.
bool IsUnfinishedRecord(ByteSpan unread, ByteReader& in) {
  const bool nothingFollows = !in.Ok() || std::ranges::all_of(in.Take(in.Remaining()), IsPadding);
  // A damaged length can make a record seem to run past the end, over features that were completed.
  Bytes featureEnd;
  WriteJobRecord(SkippedBlockRecord{}, featureEnd);
  return nothingFollows && std::ranges::search(unread, featureEnd).empty();
}

}  // namespace

std::optional<LoadedJob> ReadJob(ByteSpan file) {
  ByteReader in(file, kJobByteOrder);
  LoadedJob loaded;
  JobContainer& job = loaded.container;
  if (AsText(in.Take(kJobMagic.size())) != kJobMagic) return std::nullopt;
  job.name = in.Text(kJobNameSize);
  in.Skip(2 * sizeof(std::uint16_t));  // The counts of types and features when the file was made.
  if (!in.Ok()) return std::nullopt;

  Replay replay(loaded);
  std::size_t end = in.Position();
  while (std::optional<JobRecord> record = ReadJobRecord(in, file)) {
    replay.Take(std::move(*record), std::exchange(end, in.Position()));
  }
  replay.EndOfWriting();
  for (const FeatureIndexEntry& feature : job.features.Entries()) {
    if (feature.geometry) job.jobMemoryCount += ChargeFor(*feature.geometry);
  }
  if (job.jobMemoryCount >= job_memory::kLimit) return std::nullopt;
  job.ReserveFeatures(JobContainer::kRoomForNewFeatures);
  if (IsUnfinishedRecord(file.subspan(end), in)) loaded.appendPosition = end;
  return loaded;
}

AttributeValues ReadAttributeValues(ByteSpan bytes, std::span<const AttributeDef> definitions) {
  AttributeValues values = DefaultValues(definitions);
  ByteReader in(bytes, kJobByteOrder);
  for (AttributeValue& value : values) {
    const std::optional<JobRecord> record = ReadJobRecord(in, bytes);
    std::optional<AttributeValue> stored = record ? FromRecord<AttributeValue>(*record) : std::nullopt;
    if (!stored) break;
    if (stored->index() == value.index()) value = std::move(*stored);
  }
  return values;
}

}  // namespace plotvista
