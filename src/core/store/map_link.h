#pragma once

#include <cstdint>

#include "base/flags.h"
#include "base/singleton.h"
#include "core/store/waypoint_record.h"

namespace plotvista {

/// What the map has to draw again.
enum class MapChange : std::uint32_t { Content = 1 << 0, OverlayGeometry = 1 << 1 };

/// How the stores and navigation reach the map. While an object of a derived class lives, it is told of changes: on
/// any thread, and with the global data lock held.
class MapLink : public Singleton<MapLink> {
 public:
  virtual ~MapLink() = default;

  virtual void RequestMapRedraw(Flags<MapChange> changes) = 0;
  virtual void UpdateWaypointIcon(int slot, const WaypointRecord& waypoint, bool present) = 0;
  virtual void EraseCursorLine() = 0;
  /// Whether the user is moving about the map with the cursor. Asked on the main thread.
  virtual bool CursorViewActive() const = 0;
};

inline bool CursorViewActive() { return MapLink::Exists() && MapLink::Instance().CursorViewActive(); }

inline void NotifyMap(Flags<MapChange> changes) {
  if (MapLink::Exists()) MapLink::Instance().RequestMapRedraw(changes);
}

}  // namespace plotvista
