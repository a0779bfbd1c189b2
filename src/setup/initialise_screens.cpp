#include "setup/initialise_screens.h"

#include <cmath>

#include "base/angles.h"
#include "base/measures.h"
#include "core/geodesy/ellipsoid.h"
#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "core/values/date_time.h"
#include "forms/position_rows.h"
#include "platform/time/device_clock.h"
#include "setup/setup_pages.h"
#include "shell/save_stores.h"
#include "surveydata/antenna.h"

namespace plotvista {
namespace {

struct Region {
  std::string_view city;
  double latitude;  ///< Degrees.
  double longitude;
};

constexpr Region kRegions[] = {
    {"Amsterdam", 52.37, 4.90},
    {"Beijing", 39.91, 116.40},
    {"Berlin", 52.52, 13.40},
    {"Buenos Aires", -34.60, -58.38},
    {"Cairo", 30.04, 31.24},
    {"Chicago", 41.88, -87.63},
    {"Delhi", 28.61, 77.21},
    {"Helsinki", 60.17, 24.94},
    {"Johannesburg", -26.20, 28.05},
    {"Lagos", 6.45, 3.39},
    {"Lisboa", 38.72, -9.14},
    {"London", 51.51, -0.13},
    {"Los Angeles", 34.05, -118.24},
    {"Madrid", 40.42, -3.70},
    {"New York", 40.71, -74.01},
    {"Paris", 48.86, 2.35},
    {"Rio de Janeiro", -22.91, -43.17},
    {"Roma", 41.90, 12.50},
    {"Singapore", 1.29, 103.85},
    {"Stockholm", 59.33, 18.07},
    {"Sydney", -33.87, 151.21},
    {"Tokyo", 35.68, 139.69},
};

WeekTime StartOfDay(WeekTime time) { return time - std::fmod(time.seconds, kSecondsPerDay); }

}  // namespace

RegionScreen::RegionScreen() : FormScreen(TextId::SelectRegion) {
  const auto addStart = [this](KitText name, GeodeticPosition start) {
    AddAction(std::move(name), [this, start] {
      Destroy();
      TheDesktop().Add<PositionInitScreen>(start);
    });
  };
  const std::optional<FixRecord> fix = GetCurrentFix();
  addStart(TextId::EnterCoordinates, fix ? GroundBelow(*fix) : GeodeticPosition());
  AddSeparator();
  for (const Region& region : kRegions)
    addStart(region.city, {{ToRadians(region.latitude), ToRadians(region.longitude)}});
}

PositionInitScreen::PositionInitScreen(GeodeticPosition start) : FormScreen(TextId::Initialize), position_(start) {
  const auto shownTime = [this] { return ShownTime(); };
  AddPositionRows(*this, Bind(position_));
  AddEntry<WeekTime>(TextId::Date,
                     {shownTime, [this](WeekTime day) { clockChange_ += StartOfDay(day) - StartOfDay(ShownTime()); }},
                     {BuildDateEntry, ParseDateEntry, TextId::InvalidDate});
  const auto takeTime = [this](WeekTime time) {
    // The clock may be right to the second when it shows the minute that was typed.
    const double change = time - ShownTime();
    if (change > 0 || change <= -kSecondsPerMinute) clockChange_ += change;
  };
  AddEntry<WeekTime>(TextId::Time, {shownTime, takeTime},
                     {BuildTimeEntry,
                      [this](std::string_view text) {
                        const std::optional<int> seconds = ParseTimeEntry(text);
                        return seconds ? std::optional(StartOfDay(ShownTime()) + *seconds) : std::nullopt;
                      },
                      TextId::InvalidTime});
  AddSeparator();
  AddAction(TextId::Ok, [this] { Accept(); });
}

WeekTime PositionInitScreen::ShownTime() const { return GpsToDisplayTime(GetGpsTime()) + clockChange_; }

void PositionInitScreen::Accept() {
  if (clockChange_ != 0) {
    const bool typedInUtc = ReadSettings(setting::TimeFormat) == TimeFormat::Utc;
    typedInUtc ? SetSystemClockFromGps(ShownTime()) : SetLocalClockFromGps(ShownTime());
    ClearStatus(Status::SystemClockSet);  // The receiver's next time is better.
    SetGpsTimeBase(UtcToGps(GetSystemTimeAsGps()));
  }
  const GeodeticPosition antenna{position_.latLon,
                                 static_cast<float>(position_.height + ComputeAntennaVerticalHeight())};
  StoreManualFix(
      {.position = antenna.latLon, .height = antenna.height, .ecef = GeodeticToEcef(antenna), .time = GetGpsTime()});
  WriteSettings(setting::PositionInitFlag, true);
  Destroy();
  SaveStoresOrWarn();
}

}  // namespace plotvista
