#pragma once

#include <map>

#include "core/store/map_link.h"

namespace plotvista::test {

/// Stands in for the map while it lives, and notes what it is told.
struct RecordingMap : MapLink {
  void RequestMapRedraw(Flags<MapChange> more) override { changes.Set(more); }
  void UpdateWaypointIcon(int slot, const WaypointRecord&, bool present) override { icons[slot] = present; }
  void EraseCursorLine() override { cursorLineErased = true; }
  bool CursorViewActive() const override { return cursorView; }

  Flags<MapChange> changes;
  std::map<int, bool> icons;  ///< By slot: whether it is present
  bool cursorLineErased = false;
  bool cursorView = false;
};

}  // namespace plotvista::test
