#pragma once

#include <gmock/gmock.h>

#include <optional>

#include "base/angles.h"
#include "core/navigate/navigation.h"
#include "navscreens/pages/register_pages.h"
#include "platform/time/gps_time_base.h"
#include "receiver/positioning.h"
#include "tests/support/receiver/link_spies.h"
#include "tests/support/shell/test_shell.h"

namespace plotvista::test {

/// The pages in metric units and true north, at 12:00 UTC on 26 December 2026, without a fix.
class NavigationPages : public testing::Test, public TestShell {
 protected:
  static constexpr WeekTime kNoon{2450, 6 * kSecondsPerDay + 12 * 3600 + 18};

  NavigationPages() {
    RegisterNavigationPages(shell);
    SetGpsTimeBase(kNoon);
    WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
    WriteSettings(setting::SpeedUnit, SpeedUnit::KilometresPerHour);
    WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
    WriteSettings(setting::NorthReference, NorthReference::True);
    WriteSettings(setting::ShowMapTips, false);
  }

  void Open(PageId page) {
    WriteSettings(setting::CurrentPage, page);
    screen.Do([] {
      TheDesktop().DestroyWindows();
      OpenStartPage();
    });
  }

  void Move(LatLon position, double courseDegrees, float metresPerSecond = 10) {
    DeliverFix(position, metresPerSecond, static_cast<float>(ToRadians(courseDegrees)));
  }

  /// From `home`, where the unit then stands.
  void GoTo(LatLon target) {
    DeliverFix(home);
    ASSERT_TRUE(GoToWaypoint(AddTestWaypoint("HARBOUR", target)));
  }

  /// The box around the pixels of that colour within `area`; empty when there are none.
  Rect Extent(Colour colour, Rect area) {
    screen.Settle();
    const Surface& picture = screen.Picture();
    Rect extent;
    for (int y = area.top; y <= area.bottom; ++y) {
      for (int x = area.left; x <= area.right; ++x) {
        if (picture.At({x, y}) == colour) extent = extent.Union({x, y, x, y});
      }
    }
    return extent;
  }

  /// Expects that the pixels of that colour near `centre` are centred on it.
  void ExpectMark(Colour colour, Point centre, int reach = 8, int tolerance = 2) {
    const Rect extent = Extent(colour, Rect::At(centre, 1, 1).Inset(-reach).Intersection(kScreenRect));
    ASSERT_FALSE(extent.Empty()) << "nothing near " << centre.x << ", " << centre.y;
    EXPECT_NEAR(extent.Centre().x, centre.x, tolerance);
    EXPECT_NEAR(extent.Centre().y, centre.y, tolerance);
  }

  /// Twelve GPS satellites, of which every fourth has no ephemeris and the last is not heard, and two of SBAS.
  static void FillSky() {
    ReceiverStatusRecord& status = ReceiverStatus::Instance().record;
    for (int i = 0; i < 12; ++i) {
      const int prn = 2 * i + 3;
      status.gps.push_back({prn, 20 + 29 * i, 12 + i * 31 % 70});
      if (i < 11) status.channels[i] = {ChannelState::Used, prn, 47 - i * 7 % 30};
      SnvMessage ephemeris;
      ephemeris.prnIndex = static_cast<std::uint8_t>(prn - 1);
      ephemeris.week = kNoon.week;
      ephemeris.timeOfWeek = ephemeris.toe = static_cast<int>(kNoon.seconds);
      if (i % 4 != 3) StoreEphemeris(ephemeris);
    }
    for (const int i : {0, 1}) {
      status.sbas.push_back({36 + 13 * i, 150 + 50 * i, 38});
      status.channels[12 + i] = {ChannelState::Tracking, 36 + 13 * i, 40};
    }
  }

  const LatLon home = Degrees(43.735, 7.42);
  HostSpy host;
  Positioning positioning{{.host = host}};  ///< never started
  TestScreen screen{Time()};
};

}  // namespace plotvista::test
