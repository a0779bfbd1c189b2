// Which pages there are, and in which units they show their values.

#include <algorithm>
#include <cmath>

#include "core/alarms/alarm_distances.h"
#include "core/store/map_link.h"
#include "core/values/units.h"
#include "setup/setup_pages.h"

namespace plotvista {
namespace {

/// The numbers are those of the area unit setting.
enum AreaUnitNumber {
  kSquareMetres,
  kHectares,
  kSquareKilometres,
  kSquareFeet,
  kSquareSurveyFeet,
  kAcres,
  kSurveyAcres,
  kSquareMiles,
  kSquareNauticalMiles
};

struct UnitSet {
  TextId name;
  DistanceUnit distance;
  SpeedUnit speed;
  AltitudeUnit altitude;
  int area;
};

constexpr UnitSet kUnitSets[] = {
    {TextId::UnitsMetric, DistanceUnit::KilometresMetres, SpeedUnit::KilometresPerHour, AltitudeUnit::Metres,
     kHectares},
    {TextId::UnitsFeet, DistanceUnit::MilesFeet, SpeedUnit::MilesPerHour, AltitudeUnit::Feet, kAcres},
    {TextId::UnitsYards, DistanceUnit::MilesYards, SpeedUnit::MilesPerHour, AltitudeUnit::Feet, kAcres},
    {TextId::UnitsSurveyFeet, DistanceUnit::MilesSurveyFeet, SpeedUnit::MilesPerHour, AltitudeUnit::SurveyFeet,
     kSurveyAcres},
    {TextId::UnitsNautical, DistanceUnit::NauticalMilesYards, SpeedUnit::Knots, AltitudeUnit::Feet,
     kSquareNauticalMiles},
};

/// -1 for a mixture of the user's own.
int PresentUnitSet() {
  for (const UnitSet& set : kUnitSets) {
    if (set.distance == ReadSettings(setting::DistanceUnit) && set.speed == ReadSettings(setting::SpeedUnit) &&
        set.altitude == ReadSettings(setting::AltitudeUnit) && set.area == ReadSettings(setting::AreaUnit)) {
      return static_cast<int>(&set - kUnitSets);
    }
  }
  return -1;
}

/// The alarm distances are round numbers of the unit, and the map's contours are labelled in it. The distance between
/// logged positions is a whole number of it, and stays what it is on the ground.
void ChangeDistanceUnit(DistanceUnit unit) {
  const float ratio = UnitsOf(unit).small.perMetre / UnitsOf(ReadSettings(setting::DistanceUnit)).small.perMetre;
  const auto interval = static_cast<int>(std::lround(ReadSettings(setting::LogIntervalDistance) * ratio));
  WriteSettings(setting::LogIntervalDistance, std::max(interval, 1));
  WriteSettings(setting::DistanceUnit, unit);
  const auto distances = AlarmDistanceTable(unit);
  for (const auto& [preset, metres] : {std::pair{setting::ArrivalPreset, setting::ArrivalDistance},
                                       {setting::CrossTrackPreset, setting::CrossTrackLimit}}) {
    if (const int choice = ReadSettings(preset); choice != 0) WriteSettings(metres, distances[choice].metres);
  }
  NotifyMap(MapChange::Content);
}

void ApplyUnitSet(int index) {
  WriteSettings(setting::SpeedUnit, kUnitSets[index].speed);
  WriteSettings(setting::AltitudeUnit, kUnitSets[index].altitude);
  WriteSettings(setting::AreaUnit, kUnitSets[index].area);
  ChangeDistanceUnit(kUnitSets[index].distance);
}

}  // namespace

void OpenUnitsSetup() {
  FormScreen& form = OpenForm(TextId::NavUnits);
  Options sets;
  for (const UnitSet& set : kUnitSets) sets.emplace_back(set.name, sets.size());
  form.AddChoice<int>(TextId::Units, {PresentUnitSet, ApplyUnitSet}, sets);
  form.AddSeparator();
  form.AddChoice<DistanceUnit>(TextId::Distance, {Bind(setting::DistanceUnit).get, ChangeDistanceUnit},
                               {{TextId::NautMilesYd, DistanceUnit::NauticalMilesYards},
                                {TextId::MilesFt, DistanceUnit::MilesFeet},
                                {TextId::KilometersMeters, DistanceUnit::KilometresMetres},
                                {TextId::MilesYd, DistanceUnit::MilesYards},
                                {TextId::MilesSrvFt, DistanceUnit::MilesSurveyFeet}});
  form.AddChoice(TextId::Speed, Bind(setting::SpeedUnit),
                 {{TextId::Knots, SpeedUnit::Knots},
                  {TextId::Mph, SpeedUnit::MilesPerHour},
                  {TextId::Kph, SpeedUnit::KilometresPerHour}});
  form.AddChoice(TextId::Elevation, Bind(setting::AltitudeUnit),
                 {{TextId::Meters, AltitudeUnit::Metres},
                  {TextId::Feet, AltitudeUnit::Feet},
                  {TextId::SrvFeet, AltitudeUnit::SurveyFeet}});
  form.AddChoice(
      TextId::FeatureArea, Bind(setting::AreaUnit),
      InOrder({TextId::SqMeters, TextId::Hectares, TextId::SqKilometers, TextId::SqFeet, TextId::SqSurveyFeet,
               TextId::Acres, TextId::SurveyAcres, TextId::SqMiles, TextId::SqNautMiles}));
  form.AddChoice(TextId::Bearing, Bind(setting::AngleUnit), InOrder({TextId::Degrees, TextId::Mils}));
}

void OpenNavScreensSetup() {
  // The map is not among them, so that there always is a page.
  constexpr std::pair<TextId, PageBit> kOptionalPages[] = {
      {TextId::SatStatus, PageBit::SatelliteStatus},
      {TextId::Compass, PageBit::Compass},
      {TextId::LargeData, PageBit::LargeData},
      {TextId::Position1, PageBit::Position},
      {TextId::Position2, PageBit::SecondaryPosition},
      {TextId::Road, PageBit::Road},
      {TextId::Data, PageBit::Data},
      {TextId::Speed, PageBit::Speed},
  };
  FormScreen& form = OpenForm(TextId::NavScreens);
  for (const auto& [name, bit] : kOptionalPages) {
    form.AddSwitch(name, {[page = bit] { return ReadSettings(setting::PageMask).Has(page); },
                          [page = bit](bool shown) {
                            Flags<PageBit> pages = ReadSettings(setting::PageMask);
                            pages.Set(page, shown);
                            WriteSettings(setting::PageMask, pages);
                          }});
  }
}

}  // namespace plotvista
