// One ordinary day with the receiver in the hand, in each of its modes: what the pages show and the files store, held
// against where the unit has really been.

#include <gmock/gmock.h>

#include <set>

#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "mapview/screens/elevation_profile_screen.h"
#include "mapview/view/map_view.h"
#include "tests/scenario/unit.h"
#include "tests/support/core/test_core.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tools/sky/town.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr double kWalking = 1.4;  // m/s
constexpr double kDriving = 14;

const sky::Horizon kTown(sky::PlaceAt(43.735, 7.42, 60));
constexpr sky::Enu kHome{0, 0, 0}, kGate{250, 0, 0}, kPeak{250, 150, 40}, kInn{250, 2650, 20};
constexpr sky::Enu kFieldCorners[] = {{310, 2650, 20}, {310, 2690, 20}, kInn};
constexpr double kWayToTheInn = 2900;

sky::Waypoint Stop(sky::Enu place, double pause = 0, double speed = 0) { return {kTown.Offset(place), pause, speed}; }

/// Over a hill on foot, by car under three bridges to an inn in the open, and after lunch round the field beside it.
sky::Station Rover() {
  sky::Station rover;
  rover.track = sky::WalkAlong({Stop(kHome, 60), Stop(kGate), Stop(kPeak, 60), Stop(kInn, 400, kDriving),
                                Stop(kFieldCorners[0], 20), Stop(kFieldCorners[1], 20), Stop(kFieldCorners[2])},
                               kWalking);
  rover = sky::CarriedThroughTown(std::move(rover), 10min);
  for (const auto& [from, length] : {std::pair{430s, 9s}, {460s, 2s}, {490s, 5s}}) {
    rover.faults.outages.push_back({.from = from, .until = from + length});
  }
  return rover;
}

class OrdinaryDay : public testing::TestWithParam<ReceiverMode>, protected Unit {
 protected:
  OrdinaryDay() {
    WithStoredData([] {
      WriteSettings(setting::ReceiverMode, GetParam());
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      WriteSettings(setting::SpeedUnit, SpeedUnit::KilometresPerHour);
      WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
      WriteSettings(setting::MapOrientation, MapOrientation::TrackUp);
      WriteSettings(setting::TrackMode, TrackMode::EveryTwentieth);
      WriteSettings(setting::GpsFixAlarmOn, false);
      WriteSettings(setting::ShowMapTips, false);
      WriteSettings(setting::SpeedPageFields[1], NavFieldKind::AverageSpeed);
      WriteSettings(setting::SpeedPageFields[2], NavFieldKind::MaxSpeed);
      WriteSettings(setting::SurveyKind, SurveyKind::Stakeout);
      WriteSettings(setting::TimeOnSite, 5);
      AddTestRoute(0, {Mark("HOME", kHome), Mark("GATE", kGate), Mark("PEAK", kPeak)});
      StartRouteNavigation(0);
      Mark("INN", kInn);
    });
    sky::Station base;
    base.track = sky::StandAt(kTown.Offset({400, 2300, 10}));
    base.seed = 2;
    PlugInReceiver(Rover(), base);
  }

  static int Mark(std::string_view name, sky::Enu place) {
    const sky::Geodetic at = sky::ToGeodetic(kTown.Offset(place));
    return AddTestWaypoint(name, {at.latitude, at.longitude});
  }

  /// Until the unit is within a metre of the place.
  void GoOnTo(sky::Enu place) {
    const auto isThere = [&] {
      const Ecef here = TruePosition(EpochTime());
      return Length(sky::Ecef{here.x, here.y, here.z} - kTown.Offset(place)) < 1;
    };
    ASSERT_TRUE(RunUntil(isThere, 10min)) << place.east << ' ' << place.north;
  }

  /// What the page shows under a caption.
  std::string Field(std::string_view caption) {
    const std::vector<std::string> texts = Screen().Texts();
    const auto found = std::ranges::find(texts, caption);
    return texts.end() - found > 1 ? found[1] : "nothing";
  }
  double Number(std::string_view caption) { return std::atof(Field(caption).c_str()); }

  /// Reads the same each second.
  template <typename Read>
  void ExpectSteady(std::chrono::seconds duration, Read read) {
    std::set<decltype(read())> seen;
    for (; duration > 0s; duration -= 1s) {
      RunFor(1s);
      seen.insert(read());
    }
    EXPECT_THAT(seen, testing::SizeIs(1));
  }

  void WalkAlongTheRoute() {
    GoOnTo({125, 0, 0});
    Screen().ExpectTexts({"To:GATE"});
    EXPECT_NEAR(Number("Heading"), 90, 10);
    GoOnTo({250, 75, 20});
    Screen().ExpectTexts({"To:PEAK"});
    EXPECT_NEAR(std::remainder(Number("Heading"), 360), 0, 10);
    GoOnTo(kPeak);
    RunFor(5s);
    ExpectSteady(45s, [this] { return Field("Heading"); });
  }

  void DriveToTheInnAndHaveLunch() {
    GoOnTo(kInn);
    RunFor(15s);
    EXPECT_NEAR(Number("Trip Odometer"), kWayToTheInn / 1000, 0.02);
    EXPECT_NEAR(Number("Max Speed"), 3.6 * kDriving, 1);
    Screen().Press(Key::NextPage, 2);
    ExpectSteady(300s, [] {
      const PositionView& unit = TheMapView().Unit();
      return std::tuple(unit.Rotation(), unit.MarkerSymbol(), unit.PointOfAttention() == unit.Position().latLon,
                        GetTripStatistics().odometer);
    });
    Screen().Press(Key::Escape, 2);
    EXPECT_NEAR(Number("Trip Odometer"), kWayToTheInn / 1000, 0.02);
    EXPECT_NEAR(Number("Avg. Speed"), 3.6 * kWayToTheInn / (400 / kWalking + 2500 / kDriving), 1);
  }

  void LookAtTheProfileOfTheTrack() {
    OpenFromMenu("Vert. Profile");
    Choose({"Track History"});
    Screen().ExpectTidy("ordinary-day-profile");
    const ElevationProfile& profile = Screen().Front<ElevationProfileScreen>()->Profile();
    EXPECT_NEAR(profile.Length(), kWayToTheInn, 30);
    EXPECT_NEAR(profile.Minimum(), 60, 10);
    EXPECT_NEAR(profile.Maximum(), 100, 10);
    Screen().Press(Key::Escape);
  }

  void LogALightAndTheField() {
    NewJob(GetParam() == ReceiverMode::PostProcessing ? "Post-processing" : "Real-time");
    Choose({"Str Light"});
    RunFor(10s);
    PressDone();
    Choose({"Park"});
    for (const sky::Enu corner : kFieldCorners) GoOnTo(corner);
    PressDone();
    Screen().Press(Key::NextPage);
    OpenFromMenu("Close Job");

    const std::vector<OfficeFeature> features = ReadJobInTheOffice(PathOf("JOB1.QPJ"));
    ASSERT_THAT(features, testing::SizeIs(2));
    for (const OfficeFeature& feature : features) {
      EXPECT_THAT(feature.fixes, testing::Not(testing::IsEmpty()));
      for (const OfficeFeature::Fix& fix : feature.fixes) {
        const Ecef truth = TruePosition({kStartTime.week, fix.seconds});
        EXPECT_LT(std::hypot(fix.x - truth.x, fix.y - truth.y, fix.z - truth.z), 6) << feature.type;
      }
    }
    EXPECT_NEAR(std::abs(features[1].area), 60 * 40 / 2, 120);
  }

  void StakeOutTheInn() {
    Screen().Press(Key::Survey);
    Choose({"Start", "Stakeout to", "INN"});
    RunFor(5s);
    ASSERT_TRUE(WaitForText("Fixed", 10min));
    EXPECT_LT(Number("Distance"), 0.15) << "the hand sways";
    Choose({"Store"});
    ASSERT_TRUE(WaitForText("Log (1)", 10s));
    const std::string file = TheVectorFile().FileName().value();
    Screen().Press(Key::Escape);
    AnswerYes();
    const OfficeVector point = ReadVectorFileInTheOffice(PathOf(file)).points.at(0);
    const sky::Enu offset = kTown.ToLocal(sky::Ecef{point.mark[0], point.mark[1], point.mark[2]} - kTown.Offset(kInn));
    EXPECT_EQ(point.pointName, "INN");
    EXPECT_LT(std::hypot(offset.east, offset.north), 0.15);
  }
};

TEST_P(OrdinaryDay, ShowsAndStoresWhereTheUnitHasBeen) {
  StartAtPage(PageId::Speed);
  ASSERT_TRUE(WaitForPosition());
  WalkAlongTheRoute();
  DriveToTheInnAndHaveLunch();
  LookAtTheProfileOfTheTrack();
  LogALightAndTheField();
  if (GetParam() == ReceiverMode::RealTime) StakeOutTheInn();
}

constexpr const char* kModeNames[] = {"Navigation", "RealTime", "PostProcessing"};
INSTANTIATE_TEST_SUITE_P(, OrdinaryDay,
                         testing::Values(ReceiverMode::Navigation, ReceiverMode::RealTime,
                                         ReceiverMode::PostProcessing),
                         [](const auto& test) { return kModeNames[static_cast<int>(test.param)]; });

}  // namespace
}  // namespace plotvista::test
