#pragma once

#include <atomic>
#include <cstdint>

#include "base/flags.h"
#include "base/singleton.h"

namespace plotvista {

/// What the next drawing of the map is to do.
enum class MapRequest : std::uint32_t {
  OverlayPass = 1 << 0,      ///< Draw what lies on the map again, without waiting for the refresh.
  Content = 1 << 1,          ///< Draw the map itself again: a setting, the raster or the like has changed.
  OverlayGeometry = 1 << 2,  ///< Centre the map on the cursor or the unit.
};
using MapRequests = Flags<MapRequest>;

/// The requests that have not been served yet. Any thread may add; only the main thread serves.
class RedrawRequestWord : public Singleton<RedrawRequestWord> {
 public:
  void Add(MapRequests requests) { bits_ |= requests.ToBits(); }
  MapRequests Take() { return MapRequests::FromBits(bits_.exchange(0)); }
  MapRequests GetMapRedrawRequests() const { return MapRequests::FromBits(bits_); }

 private:
  std::atomic<std::uint32_t> bits_ = 0;
};

/// From any thread. Without a map it does nothing.
inline void RequestMapRedraw(MapRequests requests) {
  if (RedrawRequestWord::Exists()) RedrawRequestWord::Instance().Add(requests);
}

}  // namespace plotvista
