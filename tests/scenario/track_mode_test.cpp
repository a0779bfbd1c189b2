// Track-back and feature logging switch the track off for a while. Whatever ends them, the user's choice comes back,
// and the track has the places where it stopped and went on.

#include <algorithm>
#include <functional>

#include "core/geodesy/great_circle.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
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

}  // namespace
}  // namespace plotvista::test
