#include "core/store/memory_layout.h"

#include <algorithm>

#include "core/store/fix_store.h"
#include "core/store/route_store.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/store/user_geodesy.h"
#include "core/store/waypoint_store.h"

namespace plotvista {
namespace {

struct RegionSize {
  Region region;
  std::size_t size;
};

/// In the order of the file.
constexpr RegionSize kLayout[] = {
    {Region::Almanac, 1792},
    {Region::UtcModelBlock, 32},
    {Region::Waypoints, WaypointStore::kStoredSize},
    {Region::Routes, RouteStore::kStoredSize},
    {Region::Settings, Settings::kStoredSize},
    {Region::CurrentFix, FixStore::kStoredSize},
    {Region{15}, 128},
    {Region{7}, 152},
    {Region{8}, 648},
    {Region{9}, 474},
    {Region{10}, 1040},
    {Region{11}, 26},
    {Region::TrackLog, TrackLog::kStoredSize},
    {Region::LongNames, WaypointStore::kStoredLongNamesSize},
    {Region::UserDatums, UserGeodesy::kStoredDatumsSize},
    {Region::UserGrids, UserGeodesy::kStoredGridsSize},
};

constexpr std::uint32_t kMagic = 0x7FF37FF3;
constexpr std::uint32_t kSaveCountId = 29;
constexpr std::uint32_t kEndId = 255;
constexpr std::size_t kHeaderSize = 12;
constexpr std::size_t kEntrySize = 12;
constexpr std::size_t kDirectoryEnd = kHeaderSize + (std::size(kLayout) + 2) * kEntrySize;

constexpr std::size_t kSaveCountOffset = [] {
  std::size_t offset = kDirectoryEnd;
  for (const RegionSize& entry : kLayout) offset += entry.size;
  return offset;
}();
static_assert(kDirectoryEnd == 228 && kSaveCountOffset == 135058);

void WriteDirectory(ByteWriter& out) {
  const auto writeThree = [&out](std::size_t first, std::size_t second, std::size_t third) {
    for (const std::size_t word : {first, second, third}) out.U32(static_cast<std::uint32_t>(word));
  };
  writeThree(kMagic, kMagic, kDirectoryEnd);
  writeThree(kSaveCountId, kSaveCountOffset, sizeof(std::uint32_t));
  std::size_t offset = kDirectoryEnd;
  for (const auto& [region, size] : kLayout) {
    writeThree(static_cast<std::size_t>(region), offset, size);
    offset += size;
  }
  writeThree(kEndId, 0, 0);
}

}  // namespace

Bytes EncodeMemoryFile(const Regions& regions, std::uint32_t saveCount) {
  Bytes file;
  ByteWriter out(file, ByteOrder::Little);
  WriteDirectory(out);
  for (const auto& [region, size] : kLayout) {
    const auto found = regions.find(region);
    if (found != regions.end() && found->second.size() == size) {
      out.Append(found->second);
    } else {
      out.Fill(size);
    }
  }
  out.U32(saveCount);
  return file;
}

Regions DecodeMemoryFile(ByteSpan file) {
  ByteReader in(file, ByteOrder::Little);
  if (in.U32() != kMagic || in.U32() != kMagic) return {};
  const std::size_t directoryEnd = std::min<std::size_t>(in.U32(), file.size());

  Regions regions;
  while (in.Ok() && in.Position() + kEntrySize <= directoryEnd) {
    const std::uint32_t id = in.U32();
    const std::size_t offset = in.U32();
    const std::size_t size = in.U32();
    if ((id & 0xFF) == kEndId) break;
    const auto* known = std::ranges::find(kLayout, Region{id}, &RegionSize::region);
    if (known == std::end(kLayout) || size != known->size || offset + size > file.size()) continue;
    const ByteSpan bytes = file.subspan(offset, size);
    regions[known->region].assign(bytes.begin(), bytes.end());
  }
  return regions;
}

}  // namespace plotvista
