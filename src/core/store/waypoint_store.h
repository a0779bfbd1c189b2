#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "base/singleton.h"
#include "core/store/waypoint_record.h"

// The waypoints, by slot. Each function takes the global data lock and refuses a slot outside the table. The store
// itself keeps the list of names in order and tells the map of every change.

namespace plotvista {

std::optional<WaypointRecord> GetWaypoint(int slot);
std::optional<WaypointName> GetWaypointName(int slot);
std::optional<int> GetWaypointSymbol(int slot);

/// Stores at a slot whether or not it is free. The name is trimmed, and a symbol out of range becomes 0.
void PutWaypoint(WaypointRecord waypoint, int slot);
/// Stores a plain waypoint, only into a free slot.
bool InsertWaypointAt(WaypointRecord waypoint, int slot);
/// Into the first free slot of the user's; nothing when there is none.
std::optional<int> AddWaypoint(const WaypointRecord& waypoint);
/// Frees the slot and its long name, unless the waypoint is in use.
bool DeleteWaypoint(int slot);
/// But for those in use.
void DeleteAllWaypoints();

/// Drops trailing blanks, but never the first character.
WaypointName TrimWaypointName(std::string_view name);
/// The lowest slot with exactly this name. Stored names are trimmed; `name` is taken as it is.
std::optional<int> FindWaypointByName(std::string_view name);
/// A user waypoint whose name agrees with the trimmed `name` in the first `length` places. Case counts.
std::optional<int> FindWaypointByNamePrefix(std::string_view name, std::size_t length = WaypointName::kCapacity);

/// The slots of the user's waypoints, in byte order of their names.
std::vector<int> GetSortedWaypointList();
int CountUserWaypoints();

/// What holds on to a waypoint: one bit for each route, and these two.
using WaypointUse = std::uint32_t;
inline constexpr WaypointUse kUsedByGoTo = 0x100000;
inline constexpr WaypointUse kUsedByTrackBack = 0x200000;
constexpr WaypointUse UsedByRoute(int route) { return WaypointUse{1} << route; }

void SetWaypointUse(int slot, WaypointUse use, bool used);
WaypointUse GetWaypointUse(int slot);
/// By a route, the go-to or track-back.
bool IsWaypointUsedByRoute(int slot);

/// Without trailing blanks.
std::optional<WaypointLongName> GetWaypointLongName(int slot);
/// False for a free slot, and when all long names are taken.
bool SetWaypointLongName(int slot, std::string_view name);
void FreeLongNameSlot(int slot);

/// Take over a stored table, or start an empty one and return false when that is missing or damaged. The long names
/// are checked against the waypoints, so they come second.
bool CheckWaypointTable(ByteSpan stored);
bool CheckLongNameTable(ByteSpan stored);
Bytes EncodeWaypointTable();
Bytes EncodeLongNameTable();

/// The state behind the functions above.
struct WaypointStore : Singleton<WaypointStore> {
  static constexpr std::size_t kStoredSize = 48392;
  static constexpr std::size_t kStoredLongNamesSize = 6434;

  struct LongName {
    int slot = -1;  ///< -1 while the entry is free
    WaypointLongName text;
  };

  std::array<std::optional<WaypointRecord>, kWaypointSlotCount> slots;
  std::array<WaypointUse, kWaypointSlotCount> uses{};
  std::vector<int> sortedWaypointList;
  /// The file has room for one more than is ever filled.
  std::array<LongName, kLongNameCount + 1> longNameTable;
  /// Called when all waypoints go at once: deleted by the user or a host, or missing at the start.
  std::function<void()> onAllGone;
};

}  // namespace plotvista
