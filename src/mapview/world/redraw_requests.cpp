#include "mapview/world/redraw_requests.h"

namespace plotvista {

void RedrawRequestWord::Request(MapRequests requests) {
  using enum MapRequest;
  if (!requests.HasAny({OverlayPass, FullRedraw})) return Add(requests);
  constexpr MapRequests kKept = {BackToPosition, FullRedraw, Recentring, Recentre};
  std::uint32_t pending = bits_;
  while (!bits_.compare_exchange_weak(pending, (pending & kKept.ToBits()) | requests.ToBits())) {
  }
}

void RequestMapRedraw(MapRequests requests) {
  if (RedrawRequestWord::Exists()) RedrawRequestWord::Instance().Request(requests);
}

void ClearMapRedrawBits(MapRequests requests) {
  if (RedrawRequestWord::Exists()) RedrawRequestWord::Instance().Clear(requests);
}

MapRequests GetMapRedrawRequests() {
  return RedrawRequestWord::Exists() ? RedrawRequestWord::Instance().Pending() : MapRequests();
}

}  // namespace plotvista
