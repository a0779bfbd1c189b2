#pragma once

#include <atomic>
#include <cstdint>

#include "base/flags.h"
#include "base/singleton.h"

namespace plotvista {

/// What the next redraw step of the map is to do.
enum class MapRequest : std::uint32_t {
  OverlayPass = 0x10,  ///< The map image is good: draw what lies on it.
  ZoomIn = 0x20,
  ZoomOut = 0x40,
  BackToPosition = 0x80,  ///< Leave the cursor view.
  FullRedraw = 0x100,     ///< Give up the running step and start again.
  DataFieldsHidden = 0x200,
  DataFieldsShown = 0x400,
  Content = 0x800,  ///< Rebuild the map image at the present view.
  KeepCursorInfo = 0x1000,
  OverlayGeometry = 0x2000,  ///< Check that the active view still lies in the map window.
  SwitchView = 0x8000,
  Recentring = 0x10000,  ///< The map takes no keys meanwhile.
  Recentre = 0x20000,
};
using MapRequests = Flags<MapRequest>;

/// The requests that the redraw step has not served yet. Any thread may add and clear; only the main thread serves.
class RedrawRequestWord : public Singleton<RedrawRequestWord> {
 public:
  /// A request for an overlay pass or a full redraw also drops all that is pending, except `BackToPosition`,
  /// `FullRedraw`, `Recentring` and `Recentre`. That is how the step ticks off what it has served.
  void Request(MapRequests requests);
  /// Drops nothing, whatever the requests.
  void Add(MapRequests requests) { bits_ |= requests.ToBits(); }
  void Replace(MapRequests requests) { bits_ = requests.ToBits(); }
  /// Gives what was pending before, so that a request can be taken without losing one that arrives meanwhile.
  MapRequests Clear(MapRequests requests) { return MapRequests::FromBits(bits_.fetch_and(~requests.ToBits())); }
  MapRequests Pending() const { return MapRequests::FromBits(bits_); }

 private:
  std::atomic<std::uint32_t> bits_ = 0;
};

// Without a map there is no word either: these then do nothing, and nothing is pending.

void RequestMapRedraw(MapRequests requests);
void ClearMapRedrawBits(MapRequests requests);
MapRequests GetMapRedrawRequests();
inline bool FullRedrawRequested() { return GetMapRedrawRequests().Has(MapRequest::FullRedraw); }

}  // namespace plotvista
