// Which pages there are, and in which units they show their values.

#include "core/alarms/alarm_distances.h"
#include "core/store/map_link.h"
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

/// The alarm distances are round numbers of the unit, and the map's contours are labelled in it.
void ApplyDistanceUnit() {
  const auto distances = AlarmDistanceTable(ReadSettings(setting::DistanceUnit));
  for (const auto& [preset, metres] : {std::pair{setting::ArrivalPreset, setting::ArrivalDistance},
                                       {setting::CrossTrackPreset, setting::CrossTrackLimit}}) {
    if (const int choice = ReadSettings(preset); choice != 0) WriteSettings(metres, distances[choice].metres);
  }
  NotifyMap(MapChange::Content);
}

void ApplyUnitSet(int index) {
  WriteSettings(setting::DistanceUnit, kUnitSets[index].distance);
  WriteSettings(setting::SpeedUnit, kUnitSets[index].speed);
  WriteSettings(setting::AltitudeUnit, kUnitSets[index].altitude);
  WriteSettings(setting::AreaUnit, kUnitSets[index].area);
  ApplyDistanceUnit();
}

}  // namespace

void OpenUnitsSetup() {
  FormScreen& form = OpenForm(TextId::NavUnits);
  Options sets;
  for (const UnitSet& set : kUnitSets) sets.emplace_back(set.name, sets.size());
  form.AddChoice<int>(TextId::Units, {PresentUnitSet, ApplyUnitSet}, sets);
  form.AddSeparator();
  form.AddChoice(
      TextId::Distance, Bind(setting::DistanceUnit, ApplyDistanceUnit),
      InOrder({TextId::NautMilesYd, TextId::MilesFt, TextId::KilometersMeters, TextId::MilesYd, TextId::MilesSrvFt}));
  form.AddChoice(TextId::Speed, Bind(setting::SpeedUnit), InOrder({TextId::Knots, TextId::Mph, TextId::Kph}));
  form.AddChoice(TextId::Elevation, Bind(setting::AltitudeUnit),
                 InOrder({TextId::Meters, TextId::Feet, TextId::SrvFeet}));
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
