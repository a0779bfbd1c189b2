#pragma once

#include <array>
#include <cstddef>
#include <limits>
#include <string>
#include <type_traits>

#include "base/flags.h"
#include "core/store/setting_values.h"

namespace plotvista {

/// Where a value of type `T` lies in the settings block. Numbers are little-endian, signed unless one byte wide; a
/// text holds at most `width` - 1 characters. A stored whole number outside `first` to `last` reads as the factory
/// value, so what is read can index a table.
template <typename T>
struct Setting {
  std::size_t offset = 0;
  std::size_t width = 0;
  int first = std::numeric_limits<int>::min();
  int last = std::numeric_limits<int>::max();

  constexpr bool Accepts(int number) const { return number >= first && number <= last; }
  constexpr bool Accepts(T choice) const requires std::is_enum_v<T> { return Accepts(static_cast<int>(choice)); }
};

/// The fields of the settings block. Offsets and widths are the format of MEMORY.DAT; the bytes between them are
/// carried along.
namespace setting {

template <typename Enum>
constexpr Setting<Enum> Choice(std::size_t offset, std::size_t width, Enum last, Enum first = Enum{}) {
  return {offset, width, static_cast<int>(first), static_cast<int>(last)};
}

template <std::size_t Count>
constexpr std::array<Setting<NavFieldKind>, Count> PageFields(std::size_t offset) {
  std::array<Setting<NavFieldKind>, Count> fields;
  for (std::size_t i = 0; i < Count; ++i) fields[i] = Choice(offset + 4 * i, 4, NavFieldKind::Stopwatch);
  return fields;
}

// Start-up and user interface

inline constexpr Setting<int> Contrast{0x002, 2};
inline constexpr auto BeeperMode = Choice(0x054, 4, BeeperMode::KeysAndAlarms);
/// These three outlive a reset of the settings. The first two say that a position was typed in, and that the program
/// has run.
inline constexpr Setting<bool> PositionInitFlag{0x05C, 1};
inline constexpr Setting<bool> StartedFlag{0x05D, 1};
inline constexpr Setting<bool> ResetKeptFlag{0x05E, 1};
/// A column of the message table, or 9 for the custom strings.
inline constexpr Setting<int> Language{0x3F8, 4, 0, 9};
inline constexpr Setting<bool> LanguageChosen{0x3FC, 1};
inline constexpr auto StartKind = Choice(0x408, 4, StartKind::SkipSplash);
inline constexpr auto DataVolume = Choice(0x4C0, 4, DataVolume::Card);

// Navigation pages

inline constexpr Setting<Flags<PageBit>> PageMask{0x004, 2};
inline constexpr auto CurrentPage = Choice(0x008, 4, PageId::Speed);
/// The range of the road page: 0.25, 0.5, 1, 2 or 4 large units.
inline constexpr Setting<int> RoadPageOption{0x0A4, 4, 0, 4};
inline constexpr Setting<bool> SbasSatellitesFlag{0x10D, 1};
inline constexpr Setting<bool> ShowMapTips{0x3EC, 1};
inline constexpr auto PositionPageFields = PageFields<2>(0x368);
inline constexpr auto MapPageFields = PageFields<2>(0x370);
inline constexpr auto CompassPageFields = PageFields<4>(0x378);
inline constexpr auto LargeDataPageFields = PageFields<4>(0x388);
inline constexpr auto RoadPageFields = PageFields<4>(0x398);
inline constexpr auto DataPageFields = PageFields<6>(0x3A8);
inline constexpr auto SpeedPageFields = PageFields<4>(0x3C0);

// Coordinates. A precision counts from the finest, 0.

inline constexpr auto PrimaryCoordFormat = Choice(0x014, 4, CoordinateFormat::Usng);
inline constexpr auto SecondaryCoordFormat = Choice(0x018, 4, CoordinateFormat::Usng);
inline constexpr auto PrimaryLatLonStyle = Choice(0x01C, 4, LatLonFormat::DegMinSec5);
inline constexpr auto SecondaryLatLonStyle = Choice(0x020, 4, LatLonFormat::DegMinSec5);
inline constexpr Setting<int> PrimaryDatum{0x044, 2, 0, 75};
inline constexpr Setting<int> SecondaryDatum{0x046, 2, 0, 75};
inline constexpr Setting<int> PrimaryMgrsLettering{0x02C, 4, 0, 2};
inline constexpr Setting<int> PrimaryMgrsPrecision{0x030, 4, 0, 4};
inline constexpr Setting<int> SecondaryMgrsLettering{0x034, 4, 0, 2};
inline constexpr Setting<int> SecondaryMgrsPrecision{0x038, 4, 0, 4};
inline constexpr Setting<int> PrimaryOsgbPrecision{0x0C4, 4, 0, 2};
inline constexpr Setting<int> SecondaryOsgbPrecision{0x0C8, 4, 0, 2};
inline constexpr Setting<int> PrimaryIrishPrecision{0x0CC, 4, 0, 2};
inline constexpr Setting<int> SecondaryIrishPrecision{0x0D0, 4, 0, 2};
inline constexpr Setting<int> PrimarySwissPrecision{0x0D4, 4, 0, 2};
inline constexpr Setting<int> SecondarySwissPrecision{0x0D8, 4, 0, 2};
inline constexpr Setting<int> PrimaryFrenchZone{0x0DC, 4, 0, 3};
inline constexpr Setting<int> PrimaryFrenchPrecision{0x0E0, 4, 0, 2};
inline constexpr Setting<int> SecondaryFrenchZone{0x0E4, 4, 0, 3};
inline constexpr Setting<int> SecondaryFrenchPrecision{0x0E8, 4, 0, 2};
inline constexpr Setting<int> PrimaryGermanZone{0x0EC, 4, 0, 4};
inline constexpr Setting<int> PrimaryGermanPrecision{0x0F0, 4, 0, 2};
inline constexpr Setting<int> SecondaryGermanZone{0x0F4, 4, 0, 4};
inline constexpr Setting<int> SecondaryGermanPrecision{0x0F8, 4, 0, 2};
inline constexpr Setting<int> PrimaryFinnishPrecision{0x0FC, 4, 0, 2};
inline constexpr Setting<int> SecondaryFinnishPrecision{0x100, 4, 0, 2};
inline constexpr Setting<int> PrimarySwedishPrecision{0x104, 4, 0, 2};
inline constexpr Setting<int> SecondarySwedishPrecision{0x108, 4, 0, 2};
inline constexpr auto UtmHemisphere = Choice(0x0C0, 4, Hemisphere::South);
inline constexpr auto ElevationMode = Choice(0x060, 4, ElevationMode::TwoD);

// Units and time

inline constexpr auto AngleUnit = Choice(0x03C, 4, AngleUnit::Mils);
inline constexpr auto NorthReference = Choice(0x040, 4, NorthReference::Magnetic);
inline constexpr auto DistanceUnit = Choice(0x068, 4, DistanceUnit::MilesSurveyFeet);
inline constexpr auto SpeedUnit = Choice(0x06C, 4, SpeedUnit::MilesPerHourUnlabelled);
inline constexpr auto AltitudeUnit = Choice(0x070, 4, AltitudeUnit::SurveyFeet);
inline constexpr Setting<int> AreaUnit{0x4DC, 4, 0, 8};
inline constexpr auto TimeFormat = Choice(0x048, 4, TimeFormat::Utc);
/// Local time minus UTC, seconds.
inline constexpr Setting<int> LocalUtcOffset{0x04C, 4, -86400, 86400};

// Fixes, track and navigation

/// Seconds between the fixes kept as recent fixes.
inline constexpr Setting<int> FixHistoryInterval{0x064, 4};
inline constexpr auto TrackBackDirection = Choice(0x0B0, 1, TrackBackDirection::FromNewest);
inline constexpr Setting<int> TrackBackPoint{0x0B2, 2};
/// The user's choice while track-back or feature logging has changed `TrackMode`.
inline constexpr auto TrackModeSaved = Choice(0x0B4, 4, TrackMode::EveryTwoUnits);
inline constexpr auto TrackMode = Choice(0x0B8, 4, TrackMode::EveryTwoUnits);
inline constexpr auto NavigationMode = Choice(0x138, 4, NavigationMode::None);
/// -1 for none.
inline constexpr Setting<int> ActiveRoute{0x13C, 2, -1, 19};

// Alarms. Distances are metres; a preset is a position in the list of alarm distances, 0 for off.

inline constexpr Setting<bool> GpsFixAlarmOn{0x110, 1};
inline constexpr Setting<float> ArrivalDistance{0x114, 4};
inline constexpr Setting<float> CrossTrackLimit{0x124, 4};
/// 0 for off.
inline constexpr Setting<float> PdopLimit{0x128, 4};
inline constexpr Setting<int> ArrivalPreset{0x130, 4, 0, 6};
inline constexpr Setting<int> CrossTrackPreset{0x134, 4, 0, 6};

// Serial ports

inline constexpr auto LinkProtocol = Choice(0x080, 4, LinkProtocol::Nmea);
/// 1200, 4800, 9600, 19200, 57600 or 115200 baud.
inline constexpr Setting<int> LinkBaudCode{0x088, 1, 0, 5};
/// Until then the code is the factory's, which no port has ever used.
inline constexpr Setting<bool> LinkBaudChosen{0x08A, 1};
inline constexpr Setting<bool> NmeaOutputOn{0x08C, 1};
inline constexpr Setting<std::string> NmeaPortName{0x090, 8};
inline constexpr Setting<int> NmeaPortBaud{0x098, 4};
inline constexpr Setting<int> NmeaPortParity{0x09C, 1};
inline constexpr Setting<int> NmeaPortStopBits{0x09D, 1};
inline constexpr Setting<int> NmeaPortDataBits{0x09E, 1};

// Map. A volume is a number of the file layer.

inline constexpr auto MapPrimaryUsage = Choice(0x010, 4, MapUsage::Marine);
inline constexpr auto MapOrientation = Choice(0x144, 4, MapOrientation::NorthUp);
inline constexpr Setting<int> MapDetail{0x148, 4, 0, 4};
inline constexpr Setting<bool> ShowWaypoints{0x14D, 1};
inline constexpr Setting<bool> ShowTrackLines{0x154, 4};
/// Degrees by which the heading must change before the map turns.
inline constexpr Setting<int> MapRotationThreshold{0x158, 2};
inline constexpr Setting<int> ZoomLevel{0x15A, 2};
inline constexpr Setting<bool> ShowTopoLines{0x15C, 4};
inline constexpr Setting<bool> ShowDepartDestLine{0x4BC, 1};
inline constexpr Setting<bool> ShowPosDestLine{0x4BD, 1};
inline constexpr Setting<bool> MapDataFieldsShown{0x3E8, 4};
inline constexpr auto MapPaneMode = Choice(0x3F4, 4, MapPaneMode::TerrainProjection);
inline constexpr Setting<int> DetailMapVolume{0x404, 4};
inline constexpr Setting<std::string> DetailMapName{0x40C, 14};
inline constexpr Setting<int> BaseMapVolume{0x424, 4};
inline constexpr Setting<std::string> BaseMapName{0x428, 14};
inline constexpr Setting<std::string> WaypointIconSet{0x436, 14};
inline constexpr Setting<std::string> RasterMapName{0x4E0, 14};
inline constexpr Setting<int> RasterMapVolume{0x4F0, 4};
inline constexpr Setting<int> FindByChoice{0x140, 4};

inline constexpr std::size_t kPoiCategoryCount = 512;

/// Whether points of interest of a category are shown. A category beyond the table reads as hidden.
constexpr Setting<bool> PoiVisibility(std::size_t category) {
  return category < kPoiCategoryCount ? Setting<bool>{0x160 + category, 1} : Setting<bool>{};
}

// Survey and raw-data recording. Lengths are metres, times seconds.

inline constexpr auto ReceiverMode = Choice(0x4A2, 2, ReceiverMode::PostProcessing);
inline constexpr Setting<bool> RealTimeFastMode{0x4A0, 2};
inline constexpr Setting<int> RawDataInterval{0x44C, 1};
inline constexpr Setting<std::string> ReceiverId{0x458, 6};
inline constexpr Setting<std::string> PointName{0x460, 6};
inline constexpr Setting<std::string> SiteDescription{0x466, 22};
inline constexpr auto AntennaHeightType = Choice(0x47C, 2, AntennaHeightType::Vertical, AntennaHeightType::Slant);
inline constexpr Setting<double> AntennaHeight{0x480, 8};
inline constexpr Setting<double> AntennaRadius{0x488, 8};
inline constexpr Setting<double> AntennaPhaseCenterOffset{0x490, 8};
/// Of the point to which a slant height is measured.
inline constexpr Setting<double> AntennaShmpOffset{0x498, 8};
inline constexpr Setting<int> BaseStationId{0x4A4, 2, 0, 4095};
inline constexpr auto SiteUser = Choice(0x4A6, 2, SiteUser::StaticSurvey);
/// The two-digit year, the day of the year and the one or two session letters of the last raw-data file.
inline constexpr Setting<int> RawFileYear{0x4A8, 2};
inline constexpr Setting<int> RawFileDay{0x4AA, 2};
inline constexpr Setting<std::string> RecordingSessionLetters{0x4AC, 6};
inline constexpr auto SurveyKind = Choice(0x4B2, 2, SurveyKind::Stakeout, SurveyKind::Static);
/// How a post-processed rover gets its first ambiguities.
inline constexpr Setting<int> SurveyOption{0x4B4, 2};
inline constexpr Setting<int> TimeOnSite{0x4B6, 2};

// Feature logging

inline constexpr Setting<std::string> JobToReopen{0x4C8, 14};
inline constexpr auto LogIntervalKind = Choice(0x4D6, 1, LogIntervalKind::Distance);
inline constexpr Setting<int> LogIntervalTime{0x4D8, 2};
/// In the small distance unit.
inline constexpr Setting<int> LogIntervalDistance{0x4DA, 2};

}  // namespace setting
}  // namespace plotvista
