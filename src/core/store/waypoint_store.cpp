#include "core/store/waypoint_store.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "core/store/map_link.h"
#include "core/store/word_check.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr std::size_t kCheckOffset = 48384;
constexpr std::size_t kLongNamesCheckOffset = 6432;
constexpr int kNoSlot = -1;

WaypointStore& Store() { return WaypointStore::Instance(); }

bool IsSlot(int slot) { return slot >= 0 && slot < kWaypointSlotCount; }
bool HoldsWaypoint(int slot) { return IsSlot(slot) && Store().slots[slot]; }
std::string_view NameAt(int slot) { return Store().slots[slot]->name; }

/// Waypoints of the same name stay in the order in which they came.
void InsertIntoSortedList(int slot) {
  if (slot >= kUserWaypointCount) return;
  std::vector<int>& list = Store().sortedWaypointList;
  list.insert(std::ranges::upper_bound(list, NameAt(slot), {}, NameAt), slot);
}

void UpdateWaypointIcon(int slot, const WaypointRecord& waypoint, bool present) {
  if (MapLink::Exists()) MapLink::Instance().UpdateWaypointIcon(slot, waypoint, present);
}

WaypointStore::LongName* FindLongName(int slot, std::size_t entryCount = kLongNameCount + 1) {
  const auto entries = std::span(Store().longNameTable).first(entryCount);
  const auto found = std::ranges::find(entries, slot, &WaypointStore::LongName::slot);
  return found == entries.end() ? nullptr : &*found;
}

void WriteWaypoint(ByteWriter& out, const std::optional<WaypointRecord>& slot) {
  const WaypointRecord waypoint = slot.value_or(WaypointRecord{});
  out.Text(waypoint.name, WaypointName::kCapacity);
  out.U8(static_cast<std::uint8_t>(waypoint.symbol));
  out.Fill(7);
  out.F64(waypoint.position.latitude);
  out.F64(waypoint.position.longitude);
  out.U32(waypoint.timeStamp);
  out.F32(waypoint.altitude);
  out.U8(slot ? static_cast<std::uint8_t>(waypoint.kind) : 0);
  out.Fill(7);
}

std::optional<WaypointRecord> ReadWaypoint(ByteReader& in) {
  WaypointRecord waypoint;
  waypoint.name = in.Text(WaypointName::kCapacity);
  waypoint.symbol = in.U8();
  in.Skip(7);
  waypoint.position = {in.F64(), in.F64()};
  waypoint.timeStamp = in.U32();
  waypoint.altitude = in.F32();
  waypoint.kind = static_cast<WaypointKind>(in.U8());
  in.Skip(7);
  if (waypoint.kind != WaypointKind::Plain && waypoint.kind != WaypointKind::Marked) return std::nullopt;
  if (waypoint.symbol >= kWaypointSymbolCount) waypoint.symbol = 0;
  return waypoint;
}

void TellThatAllAreGone() {
  if (Store().onAllGone) Store().onAllGone();
}

}  // namespace

std::optional<WaypointRecord> GetWaypoint(int slot) {
  const Lock lock = LockGlobalData();
  return IsSlot(slot) ? Store().slots[slot] : std::nullopt;
}

std::optional<WaypointName> GetWaypointName(int slot) {
  const auto waypoint = GetWaypoint(slot);
  return waypoint ? std::optional(waypoint->name) : std::nullopt;
}

std::optional<int> GetWaypointSymbol(int slot) {
  const auto waypoint = GetWaypoint(slot);
  return waypoint ? std::optional(waypoint->symbol) : std::nullopt;
}

void PutWaypoint(WaypointRecord waypoint, int slot) {
  if (!IsSlot(slot)) return;
  waypoint.name = TrimWaypointName(waypoint.name);
  if (waypoint.kind != WaypointKind::Marked) waypoint.kind = WaypointKind::Plain;
  if (waypoint.symbol < 0 || waypoint.symbol >= kWaypointSymbolCount) waypoint.symbol = 0;

  const Lock lock = LockGlobalData();
  const bool keepsName = GetWaypointName(slot) == std::optional(waypoint.name);
  Store().slots[slot] = waypoint;
  if (!keepsName) {
    std::erase(Store().sortedWaypointList, slot);
    InsertIntoSortedList(slot);
  }
  UpdateWaypointIcon(slot, waypoint, true);
}

bool InsertWaypointAt(WaypointRecord waypoint, int slot) {
  const Lock lock = LockGlobalData();
  if (!IsSlot(slot) || HoldsWaypoint(slot)) return false;
  waypoint.kind = WaypointKind::Plain;
  PutWaypoint(waypoint, slot);
  return true;
}

std::optional<int> AddWaypoint(const WaypointRecord& waypoint) {
  const Lock lock = LockGlobalData();
  for (int slot = 0; slot < kUserWaypointCount; ++slot) {
    if (!HoldsWaypoint(slot) && InsertWaypointAt(waypoint, slot)) return slot;
  }
  return std::nullopt;
}

bool DeleteWaypoint(int slot) {
  const Lock lock = LockGlobalData();
  if (!IsSlot(slot) || IsWaypointUsedByRoute(slot)) return false;
  FreeLongNameSlot(slot);
  std::erase(Store().sortedWaypointList, slot);
  if (const auto old = std::exchange(Store().slots[slot], std::nullopt)) UpdateWaypointIcon(slot, *old, false);
  return true;
}

void DeleteAllWaypoints() {
  const Lock lock = LockGlobalData();
  TellThatAllAreGone();
  for (int slot = 0; slot < kWaypointSlotCount; ++slot) DeleteWaypoint(slot);
}

WaypointName TrimWaypointName(std::string_view name) {
  name = name.substr(0, std::min(name.find('\0'), WaypointName::kCapacity));
  while (name.size() > 1 && name.ends_with(' ')) name.remove_suffix(1);
  return name;
}

std::optional<int> FindWaypointByName(std::string_view name) {
  const Lock lock = LockGlobalData();
  for (int slot = 0; slot < kWaypointSlotCount; ++slot) {
    if (HoldsWaypoint(slot) && NameAt(slot) == name) return slot;
  }
  return std::nullopt;
}

std::optional<int> FindWaypointByNamePrefix(std::string_view name, std::size_t length) {
  const WaypointName prefix = TrimWaypointName(name).View().substr(0, length);
  const auto prefixAt = [length](int slot) { return NameAt(slot).substr(0, length); };
  const Lock lock = LockGlobalData();
  const auto matches = std::ranges::equal_range(Store().sortedWaypointList, prefix.View(), {}, prefixAt);
  return matches.empty() ? std::nullopt : std::optional(matches.front());
}

std::vector<int> GetSortedWaypointList() {
  const Lock lock = LockGlobalData();
  return Store().sortedWaypointList;
}

int CountUserWaypoints() {
  const Lock lock = LockGlobalData();
  return static_cast<int>(Store().sortedWaypointList.size());
}

void SetWaypointUse(int slot, WaypointUse use, bool used) {
  if (!IsSlot(slot)) return;
  const Lock lock = LockGlobalData();
  WaypointUse& uses = Store().uses[slot];
  uses = used ? uses | use : uses & ~use;
}

WaypointUse GetWaypointUse(int slot) {
  const Lock lock = LockGlobalData();
  return IsSlot(slot) ? Store().uses[slot] : 0;
}

bool IsWaypointUsedByRoute(int slot) { return GetWaypointUse(slot) != 0; }

std::optional<WaypointLongName> GetWaypointLongName(int slot) {
  const Lock lock = LockGlobalData();
  const auto* entry = IsSlot(slot) ? FindLongName(slot) : nullptr;
  return entry ? std::optional(entry->text) : std::nullopt;
}

bool SetWaypointLongName(int slot, std::string_view name) {
  const Lock lock = LockGlobalData();
  if (!HoldsWaypoint(slot)) return false;
  auto* entry = FindLongName(slot);
  if (!entry) entry = FindLongName(kNoSlot, kLongNameCount);
  if (entry) *entry = {slot, TrimRight(name.substr(0, WaypointLongName::kCapacity))};
  return entry != nullptr;
}

void FreeLongNameSlot(int slot) {
  const Lock lock = LockGlobalData();
  if (auto* entry = FindLongName(slot)) *entry = {};
}

bool CheckWaypointTable(ByteSpan stored) {
  const bool whole = HasValidWordCheck(stored, kCheckOffset);
  ByteReader in(whole ? stored : ByteSpan(), ByteOrder::Little);
  const Lock lock = LockGlobalData();
  Store().uses.fill(0);
  Store().sortedWaypointList.clear();
  for (int slot = 0; slot < kWaypointSlotCount; ++slot) {
    Store().slots[slot] = ReadWaypoint(in);
    if (HoldsWaypoint(slot)) InsertIntoSortedList(slot);
  }
  if (!whole) TellThatAllAreGone();
  return whole;
}

bool CheckLongNameTable(ByteSpan stored) {
  const Lock lock = LockGlobalData();
  auto& entries = Store().longNameTable;
  ByteReader in(stored, ByteOrder::Little);
  for (auto& entry : entries) entry.slot = in.I16();
  for (auto& entry : entries) entry.text = TrimRight(in.Text(WaypointLongName::kCapacity));
  const auto isSound = [](const auto& entry) { return entry.slot == kNoSlot || HoldsWaypoint(entry.slot); };
  const bool whole = HasValidWordCheck(stored, kLongNamesCheckOffset) && std::ranges::all_of(entries, isSound);
  if (!whole) entries.fill({});
  return whole;
}

Bytes EncodeWaypointTable() {
  const Lock lock = LockGlobalData();
  Bytes stored;
  ByteWriter out(stored, ByteOrder::Little);
  for (const auto& slot : Store().slots) WriteWaypoint(out, slot);
  AppendWordCheck(stored, WaypointStore::kStoredSize);
  return stored;
}

Bytes EncodeLongNameTable() {
  const Lock lock = LockGlobalData();
  Bytes stored;
  ByteWriter out(stored, ByteOrder::Little);
  for (const auto& entry : Store().longNameTable) out.I16(static_cast<std::int16_t>(entry.slot));
  for (const auto& entry : Store().longNameTable) out.Text(entry.text, WaypointLongName::kCapacity, ' ');
  AppendWordCheck(stored, WaypointStore::kStoredLongNamesSize);
  return stored;
}

}  // namespace plotvista
