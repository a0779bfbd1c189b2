#pragma once

#include <cstdint>

// What the settings can hold. The numbers are stored in MEMORY.DAT and must not change.

namespace plotvista {

/// A position can be shown in two ways at once; each has its own format, datum, user datum and user grid.
enum class PositionDisplay { Primary, Secondary };

enum class PageId { SatelliteStatus, Map, Compass, LargeData, Position, SecondaryPosition, Road, Data, Speed };

/// The pages that take part in page cycling.
enum class PageBit : std::uint16_t {
  Compass = 0x001,
  Map = 0x002,
  LargeData = 0x004,
  Position = 0x008,
  SecondaryPosition = 0x010,
  SatelliteStatus = 0x020,
  Road = 0x040,
  Data = 0x080,
  Speed = 0x100,
};

enum class CoordinateFormat {
  LatLon = 0,
  Utm = 1,
  French = 2,
  Osgb = 5,
  Irish = 6,
  Swiss = 8,
  UserGrid = 10,
  Swedish = 12,
  Finnish = 13,
  German = 14,
  Mgrs = 15,
  Usng = 16,
};

enum class LatLonFormat {
  DegMin3 = 0,     ///< 99°99.999N
  DegMinSec = 2,   ///< 99°99'99N
  DegMin2 = 4,     ///< 99°99.99N
  Deg5 = 5,        ///< 99.99999°N
  DegMinSec5 = 6,  ///< 99°99'99.99999N
};

enum class Hemisphere { North, South };
enum class AngleUnit { Degrees, Mils };
enum class NorthReference { True, Magnetic };
enum class TimeFormat { Local24Hours, LocalAmPm, Utc };

/// The large unit and the small one.
enum class DistanceUnit { NauticalMilesYards, MilesFeet, KilometresMetres, MilesYards, MilesSurveyFeet };
enum class SpeedUnit { Knots, MilesPerHour, KilometresPerHour, MilesPerHourUnlabelled };
enum class AltitudeUnit { Metres, Feet, SurveyFeet };

enum class BeeperMode { Off, Keys, Alarms, KeysAndAlarms };

/// Such a mode also beeps for each fix that a feature takes and each survey point that is done.
constexpr bool BeepsForAlarms(BeeperMode mode) {
  return mode == BeeperMode::Alarms || mode == BeeperMode::KeysAndAlarms;
}

enum class SimulatorMode { Off, Automatic, User };
enum class ElevationMode { ThreeD, TwoD };

/// The automatic modes record the bends of the path; the others a point at every so many large distance units.
enum class TrackMode {
  Off,
  AutoCoarse,
  AutoFine,
  EveryHundredth,
  EveryTwentieth,
  EveryTenth,
  EveryFifth,
  EveryHalf,
  EveryUnit,
  EveryTwoUnits,
};

enum class TrackBackDirection { FromOldest, FromNewest };
enum class NavigationMode { Route, GoTo, None };

/// The second usage selects the alternate colours and classes of the map's layers.
enum class MapUsage { Land, Marine };
enum class MapOrientation { TrackUp, CourseUp, NorthUp };
enum class MapPaneMode { DataFields, StreetInfo, HorizontalProfile, TerrainProjection };

/// What a data field of a navigation page shows.
enum class NavFieldKind {
  Bearing,
  Distance,
  Speed,
  Heading,
  Course,
  Vmg,
  Cts,
  Eta,
  Ete,
  Xte,
  Turn,
  Elevation,
  Time,
  Date,
  Epe,
  AverageSpeed,
  MaxSpeed,
  None,
  Blank,
  TripOdometer,
  Odometer,
  TripDistance,
  MovingTime,
  Timer,
  Stopwatch,
};

enum class StartKind { Normal = 0, SkipSplash = 2 };
enum class LinkProtocol { Off = 0, Nmea = 3 };
enum class DataVolume { Internal, Card };

/// Both survey modes enable the survey menu; post-processing also records raw data.
enum class ReceiverMode { Navigation, RealTime, PostProcessing };
enum class AntennaHeightType { Slant = 1, Vertical = 2 };
/// The first three are for post-processing; a real-time survey is kinematic or one of the last two.
enum class SurveyKind { Static = 20, Kinematic = 21, StopAndGo = 22, LoggingPoint = 23, Stakeout = 24 };
/// Who used the point name last. A survey goes on to the next, while a base station stays on its own. A static survey
/// has it until the site is done.
enum class SiteUser { BaseStation, Survey, StaticSurvey };
enum class LogIntervalKind { Time, Distance };

}  // namespace plotvista
