#include "core/store/settings_block.h"

#include <algorithm>

namespace plotvista {
namespace {

/// Bytes that the program neither reads nor writes, but that are not zero in a fresh block.
void SetReservedBytes(SettingsBlock& block) {
  const std::pair<std::size_t, Bytes> spans[] = {
      {0x000, {0x02}},
      {0x050, {0x03}},
      {0x089, {0x01}},
      {0x0A0, {0xB6, 0x7E, 0xB2, 0x3D}},
      {0x0A8, {0x02, 0x00, 0x00, 0x00, 0x01}},
      {0x0BC, {0x00, 0x00, 0x16, 0x44}},
      {0x10C, {0x01}},
      {0x10E, {0x01}},
      {0x118, {0x00, 0x00, 0xFA, 0x43}},
      {0x360, {0x00, 0x00, 0xC0, 0x41}},
      {0x3D0, {0x40, 0x06}},
      {0x3D8, {0x0A, 0xD7, 0x23, 0x3D, 0x0A, 0xD7, 0x23, 0x3D, 0x64, 0x00, 0x64, 0x00, 0x00, 0x00, 0x01}},
      {0x3ED, {0x01}},
      {0x3FD, {0x01}},
      {0x41C, {0x01, 0x00, 0x00, 0x00, 0x01}},
      {0x444, {0x01, 0x00, 0x00, 0x00, 0x01}},
      {0x44D, {0x1E, 0xFF, 0x00, 0x00, 0x00, 0x00, 0x00, 0x33, 0xC4, 0x31, 0x3E}},
      {0x4B8, {0x2C, 0x01, 0x5A}},
      {0x4C4, {0x01}},
  };
  for (const auto& [offset, bytes] : spans) std::ranges::copy(bytes, block.Field(offset, bytes.size()).begin());
}

template <std::size_t Count>
void SetFields(SettingsBlock& block, const std::array<Setting<NavFieldKind>, Count>& fields,
               const std::array<NavFieldKind, Count>& kinds) {
  for (std::size_t i = 0; i < Count; ++i) block.Set(fields[i], kinds[i]);
}

void SetPageDefaults(SettingsBlock& block) {
  block.Set(setting::Contrast, 5);
  block.Set(setting::BeeperMode, BeeperMode::KeysAndAlarms);
  block.Set(setting::PageMask, {PageBit::SatelliteStatus, PageBit::Map, PageBit::Compass, PageBit::LargeData,
                                PageBit::Position, PageBit::Road, PageBit::Data, PageBit::Speed});
  block.Set(setting::RoadPageOption, 2);
  block.Set(setting::SbasSatellitesFlag, true);
  block.Set(setting::ShowMapTips, true);

  using enum NavFieldKind;
  SetFields(block, setting::PositionPageFields, {Heading, Speed});
  SetFields(block, setting::MapPageFields, {Bearing, Distance});
  SetFields(block, setting::CompassPageFields, {Bearing, Heading, Distance, Speed});
  SetFields(block, setting::LargeDataPageFields, {Bearing, Heading, Speed, Distance});
  SetFields(block, setting::RoadPageFields, {Bearing, Heading, Distance, Speed});
  SetFields(block, setting::DataPageFields, {Speed, Vmg, Heading, Distance, Xte, Bearing});
  SetFields(block, setting::SpeedPageFields, {Heading, Ete, Distance, Eta});
}

void SetFormatDefaults(SettingsBlock& block) {
  constexpr int kNad27 = 1;
  block.Set(setting::SecondaryCoordFormat, CoordinateFormat::Utm);
  block.Set(setting::SecondaryDatum, kNad27);
  block.Set(setting::PrimaryLatLonStyle, LatLonFormat::DegMinSec5);
  block.Set(setting::SecondaryLatLonStyle, LatLonFormat::DegMinSec5);
  block.Set(setting::PrimaryMgrsLettering, 1);
  block.Set(setting::SecondaryMgrsLettering, 1);
  block.Set(setting::TimeFormat, TimeFormat::LocalAmPm);
  block.Set(setting::DistanceUnit, DistanceUnit::MilesFeet);
  block.Set(setting::SpeedUnit, SpeedUnit::MilesPerHour);
  block.Set(setting::AltitudeUnit, AltitudeUnit::Feet);
  block.Set(setting::AreaUnit, 1);
}

void SetNavigationDefaults(SettingsBlock& block) {
  block.Set(setting::FixHistoryInterval, 600);
  block.Set(setting::TrackModeSaved, TrackMode::AutoCoarse);
  block.Set(setting::TrackMode, TrackMode::AutoCoarse);
  block.Set(setting::NavigationMode, NavigationMode::None);
  block.Set(setting::ActiveRoute, -1);
  block.Set(setting::CrossTrackLimit, 500);
}

void SetPortDefaults(SettingsBlock& block) {
  block.Set(setting::LinkBaudCode, 1);
  block.Set(setting::NmeaPortName, "COM1:");
  block.Set(setting::NmeaPortBaud, 9600);
  block.Set(setting::NmeaPortDataBits, 8);
}

void SetMapDefaults(SettingsBlock& block) {
  constexpr int kFirstPresentVolume = 5;
  block.Set(setting::MapOrientation, MapOrientation::NorthUp);
  block.Set(setting::MapDetail, 2);
  block.Set(setting::MapRotationThreshold, 5);
  block.Set(setting::ZoomLevel, 13);
  for (const Setting<bool>& shown : {setting::ShowWaypoints, setting::ShowTrackLines, setting::ShowTopoLines,
                                     setting::ShowDepartDestLine, setting::MapDataFieldsShown}) {
    block.Set(shown, true);
  }
  std::ranges::fill(block.Field(setting::PoiVisibility(0).offset, setting::kPoiCategoryCount), 0xFF);
  block.Set(setting::DetailMapName, "detail00.imi");
  block.Set(setting::BaseMapVolume, kFirstPresentVolume);
  block.Set(setting::BaseMapName, "basemap.vxb");
  block.Set(setting::WaypointIconSet, "waypoint.ics");
}

void SetSurveyDefaults(SettingsBlock& block) {
  block.Set(setting::RealTimeFastMode, true);
  block.Set(setting::RawDataInterval, 10);
  block.Set(setting::ReceiverId, "1234");
  block.Set(setting::PointName, "0001");
  block.Set(setting::AntennaHeightType, AntennaHeightType::Slant);
  block.Set(setting::AntennaRadius, 0.092);
  block.Set(setting::AntennaPhaseCenterOffset, 0.069);
  block.Set(setting::AntennaShmpOffset, 0.052);
  block.Set(setting::BaseStationId, 4095);
  block.Set(setting::SiteUser, SiteUser::Survey);
  block.Set(setting::SurveyKind, SurveyKind::Static);
  block.Set(setting::TimeOnSite, 15);
  block.Set(setting::LogIntervalTime, 5);
  block.Set(setting::LogIntervalDistance, 10);
}

}  // namespace

const SettingsBlock& SettingsBlock::Factory() {
  static const SettingsBlock factory = [] {
    SettingsBlock block;
    SetReservedBytes(block);
    SetPageDefaults(block);
    SetFormatDefaults(block);
    SetNavigationDefaults(block);
    SetPortDefaults(block);
    SetMapDefaults(block);
    SetSurveyDefaults(block);
    return block;
  }();
  return factory;
}

}  // namespace plotvista
