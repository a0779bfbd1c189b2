#include "jobs/format/job_container.h"

#include <algorithm>

#include "jobs/format/job_memory.h"
#include "jobs/format/job_record_codec.h"

namespace plotvista {

FeatureIndexEntry& FeatureIndex::Append(int typeIndex) {
  return entries_.emplace_back(FeatureIndexEntry{.id = FeatureId{nextId_++}, .typeIndex = typeIndex});
}

FeatureIndexEntry* FeatureIndex::Find(std::optional<FeatureId> id) {
  if (!id) return nullptr;
  const auto found = std::ranges::lower_bound(entries_, *id, {}, &FeatureIndexEntry::id);
  return found != entries_.end() && found->id == *id ? &*found : nullptr;
}

FeatureMarker JobContainer::MarkerOf(const FeatureIndexEntry& feature) const {
  const int typeWord = feature.typeIndex | (feature.updated ? FeatureMarker::kUpdated : 0);
  return {static_cast<std::uint16_t>(features.FindFeatureEntry(feature)), static_cast<std::uint16_t>(typeWord)};
}

void JobContainer::ReserveFeatures(int count) {
  const int wanted = std::min(features.Count() + count, FeatureIndex::kMostFeatures);
  if (wanted <= featureCapacity) return;
  featureCapacity = wanted;
  jobMemoryCount += wanted * job_memory::kIndexEntry;
}

Bytes JobContainer::EncodeLibrary() const {
  Bytes bytes;
  ByteWriter header(bytes, kJobByteOrder);
  header.Append(AsBytes(kJobMagic));
  header.Text(name, kJobNameSize);
  header.U16(static_cast<std::uint16_t>(types.size()));
  header.U16(0);  // Features, which are yet to come.

  WriteJobRecord(JobModeRecord{mode}, bytes);
  for (const FeatureType& type : types) {
    FeatureTypeRecord record = type;
    record.attributeCount = static_cast<std::uint16_t>(type.attributes.size());
    WriteJobRecord(type.shape == FeatureShape::Grid ? JobRecord(GridFeatureTypeRecord{record, type.grid}) : record,
                   bytes);
    for (const AttributeDef& definition : type.attributes) WriteJobRecord(ToRecord(definition), bytes);
  }
  if (info) WriteJobRecord(*info, bytes);
  return bytes;
}

}  // namespace plotvista
