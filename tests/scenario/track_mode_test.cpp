// Track-back and feature logging switch the track off for a while. Whatever ends them, the user's choice comes back.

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
    for (int step = 0; step < 4; ++step) StandAt({At(north_ += 40, 0), 60});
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

 private:
  double north_ = 0;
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

}  // namespace
}  // namespace plotvista::test
