#include "navscreens/pages/shown_satellites.h"

#include <algorithm>
#include <ranges>

#include "base/text.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/values/signal_level.h"
#include "navscreens/pages/sbas_freshness.h"
#include "platform/time/gps_time_base.h"
#include "receiver/stores/ephemeris_store.h"
#include "receiver/stores/satellite_health.h"
#include "wire/text_messages.h"

namespace plotvista {
namespace {

constexpr int kMostGpsShown = 12;

int LevelOf(const ChannelRecord& channel) { return std::min(SignalLevelIndex(channel.signalToNoise), kTopSignalLevel); }

ShownSatellite ShowGps(const SatelliteInView& view, const ChannelRecord* channel) {
  const int level = channel ? LevelOf(*channel) : 0;
  const bool skyKnown = GpsTimeBase::Instance().IsSet() && HasStatus(Status::FixStored);
  return {.view = view,
          .label = Format("%02d", view.number),
          .level = level,
          .plotted = skyKnown && view.azimuth != 0 && view.elevation != 0,  // The receiver sends 0 for "unknown".
          .usable = level > 0 && IsSatelliteHealthy(view.number),
          .hasOrbit = GetEphemerisState(view.number) != EphemerisState::None};
}

ShownSatellite ShowSbas(const SatelliteInView& view, const ChannelRecord& channel) {
  return {.view = view,
          .sbas = true,
          .label = std::to_string(view.number + kSbasPrnOffset),
          .level = LevelOf(channel),
          .plotted = true,
          .usable = channel.state == ChannelState::Tracking,
          .hasOrbit = IsSbasNavigationFresh(view.number)};
}

}  // namespace

std::vector<ShownSatellite> ListShownSatellites() {
  const ReceiverStatusRecord status = GetReceiverStatusRecord();
  std::vector<ShownSatellite> shown;
  for (const SatelliteInView& view : status.gps | std::views::take(kMostGpsShown)) {
    shown.push_back(ShowGps(view, status.FindChannelByPrn(view.number)));
  }
  if (!ReadSettings(setting::SbasSatellitesFlag) || !HasStatus(Status::FixStored)) return shown;
  for (const SatelliteInView& view : status.sbas) {
    if (const ChannelRecord* channel = status.FindChannelByPrn(view.number)) shown.push_back(ShowSbas(view, *channel));
  }
  return shown;
}

}  // namespace plotvista
