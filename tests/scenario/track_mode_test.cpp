// Track-back and feature logging switch the track off for a while. Whatever ends them, the user's choice comes back,
// and the track has the places where it stopped and went on.

#include <algorithm>
#include <functional>

#include "base/text.h"
#include "core/geodesy/great_circle.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "mapview/view/map_view.h"
#include "tests/scenario/fed_unit.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

class TrackModeTest : public testing::Test, protected FedUnit {
 protected:
  void Begin(TrackMode mode) {
    WithStoredData([mode] {
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      WriteSettings(setting::TrackMode, mode);
      WriteSettings(setting::TrackModeSaved, mode);
      WriteSettings(setting::GpsFixAlarmOn, false);
    });
    StartAtPage();
    Walk();
  }

  void Walk() {
    for (int step = 0; step < 4; ++step) StandAt({At(north_ += 40, east_), 60});
  }

  /// Nobody looks at the screen meanwhile.
  void StandFor(std::chrono::seconds time) {
    for (; time > 0s; time -= 10s) {
      Advance(10s);
      SolutionIntake::Instance().Accept(MakeSolution({At(north_, east_), 60}));
    }
  }

  LatLon WalkEast() {
    for (int step = 0; step < 20; ++step) StandAt({At(north_, east_ += 10), 60});
    return At(north_, east_);
  }

  static bool TrackPasses(LatLon place) {
    return std::ranges::any_of(GetTrackPoints(), [place](const TrackPoint& point) {
      return ComputeDistanceFast(point.Position(), place) < 30;
    });
  }

  int PointsOnAWalk() {
    const int before = GetTrackExtent().count;
    Walk();
    return GetTrackExtent().count - before;
  }

  void StartTrackBack() {
    OpenFromMenu("Routes");
    OpenFromMenu("Activate Backtrk");
    Screen().Press({Key::Enter, Key::Escape});
    ASSERT_TRUE(GetTargetWaypoint());
  }

  void LogALight() {
    NewJob("Real-time");
    Choose({"Str Light"});
    Walk();
    PressDone();
    Screen().Press(Key::NextPage);
    EXPECT_EQ(PointsOnAWalk(), 0) << "the features of an open job are the record of the walk";
  }

  void ExpectATrackNowAndAfterAStart() {
    EXPECT_FALSE(GetTargetWaypoint());
    EXPECT_EQ(PointsOnAWalk(), 4);
    StartAtPage();
    EXPECT_EQ(PointsOnAWalk(), 4);
  }

  double north_ = 0;
  double east_ = 0;
};

TEST_F(TrackModeTest, OutlivesAKillDuringAJob) {
  Begin(TrackMode::EveryHundredth);
  LogALight();
  Screen().Press({Key::Mark, Key::Enter});
  Kill();
  StartAtPage();
  ExpectATrackNowAndAfterAStart();
}

TEST_F(TrackModeTest, OutlivesATrackBackThatEndsWithinAJob) {
  Begin(TrackMode::EveryHundredth);
  StartTrackBack();
  LogALight();
  OpenFromMenu("Routes");
  OpenFromMenu("Deactivate");
  Screen().Press(Key::Escape);
  OpenFromMenu("Close Job");
  ExpectATrackNowAndAfterAStart();
}

TEST_F(TrackModeTest, ChosenDuringAJobOutlivesIt) {
  Begin(TrackMode::Off);
  LogALight();
  Change({"Map Setup", "Track Mode", "0.01 KM"});
  OpenFromMenu("Close Job");
  ExpectATrackNowAndAfterAStart();
}

TEST_F(TrackModeTest, ReturnsWhenTheTrackBeingFollowedIsCleared) {
  Begin(TrackMode::EveryHundredth);
  StartTrackBack();
  OpenFromMenu("Setup");
  Choose({"Clear Memory", "Track history"});
  AnswerYes();
  while (Screen().Front<FormScreen>()) Screen().Press(Key::Escape);
  ExpectATrackNowAndAfterAStart();
}

TEST_F(TrackModeTest, AnAutomaticTrackKeepsWhereAPauseBeganAndEnded) {
  const struct {
    const char* name;
    std::function<void()> begin, end;
  } pauses[] = {
      {"switched off",
       [this] {
         Change({"Map Setup", "Track Mode", "Off"});
       },
       [this] {
         Change({"Map Setup", "Track Mode", "Auto"});
       }},
      {"a job", [this] { LogALight(); }, [this] { OpenFromMenu("Close Job"); }},
      {"no positions", [this] { Screen().Advance(30s); }, [this] { north_ += 400; }},
  };
  Begin(TrackMode::AutoCoarse);
  for (const auto& pause : pauses) {
    SCOPED_TRACE(pause.name);
    const LatLon began = WalkEast();
    pause.begin();
    if (ReadSettings(setting::TrackMode) == TrackMode::Off) {
      EXPECT_TRUE(TrackPasses(began)) << "at once";
      for (int walk = 0; walk < 4; ++walk) Walk();
    }
    pause.end();
    const LatLon ended = At(north_, east_);
    WalkEast();
    EXPECT_TRUE(TrackPasses(began));
    EXPECT_TRUE(TrackPasses(ended));
  }
}

TEST_F(TrackModeTest, TheWayBeyondALongStopIsOnTheMapAsBeyondAShortOne) {
  const std::pair<const char*, std::function<void()>> stops[] = {
      {"short", [] {}}, {"nine hours", [this] { StandFor(9h); }}, {"a night", [this] {
                                                                     Exit();
                                                                     Advance(12h);
                                                                     StartAtPage();
                                                                     StandAt({At(north_, east_), 60});
                                                                   }}};
  Begin(TrackMode::AutoCoarse);
  for (const TrackMode mode : {TrackMode::AutoCoarse, TrackMode::AutoFine, TrackMode::EveryHundredth}) {
    std::vector<Colour> expected;
    for (const auto& [name, stop] : stops) {
      SCOPED_TRACE(Format("%s, mode %d", name, static_cast<int>(mode)));
      Exit();
      WithStoredData([] {
        ClearTrackLog();
        WriteSettings(setting::ZoomLevel, 5);
      });
      north_ = east_ = 0;
      Begin(mode);
      stop();
      Walk();
      WalkEast();
      StartAtPage(PageId::Map);
      StandAt({At(north_, east_), 60});
      Screen().ExpectTidy(Format("track-%d-%.4s", static_cast<int>(mode), name));
      const auto picture = Screen().Picture().Pixels();
      if (expected.empty()) expected.assign(picture.begin(), picture.end());
      EXPECT_TRUE(std::ranges::equal(picture, expected));
    }
  }
}

TEST_F(TrackModeTest, NoWayLeadsToWhereTheUnitWasCarriedWhileItWasOff) {
  for (const TrackMode mode : {TrackMode::AutoCoarse, TrackMode::EveryUnit}) {
    Exit();
    Begin(mode);
    Exit();
    Advance(12h);
    WithStoredData([] { WriteSettings(setting::ZoomLevel, 5); });
    StartAtPage(PageId::Map);
    StandAt({At(north_ += 300, east_), 60});
    WalkEast();
    Screen().ExpectTidy(Format("track-carried-%d", static_cast<int>(mode)));
    const int between = TheMapView().Viewport().ToScreen(At(north_ - 150, east_))->y;
    for (int x = 0; x < kScreenRect.Width(); ++x) EXPECT_EQ(Screen().Picture().At({x, between}), colour::White);
  }
}

}  // namespace
}  // namespace plotvista::test
