#include "tests/jobs/screens/job_app_fixture.h"

#include "base/code_page.h"
#include "receiver/solution/solution_intake.h"

namespace plotvista::test {

JobAppTest::JobAppTest() {
  WithStoredData([] {
    WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
    WriteSettings(setting::AreaUnit, 0);
    WriteSettings(setting::LogIntervalTime, 1);
    WriteSettings(setting::MapOrientation, MapOrientation::NorthUp);
    WriteSettings(setting::ZoomLevel, 3);
    StoreManualFix(MakeFix(At(0, 0)));
  });
  StartAtPage(PageId::Map);
}

void JobAppTest::WalkTo(double north, double east) {
  Screen().Advance(Milliseconds(1000));
  const FixRecord fix = MakeFix(At(north, east));
  SolutionIntake::Instance().Accept({.valid = true,
                                     .wn = fix.time.week,
                                     .tow = fix.time.seconds,
                                     .latitude = fix.position.latitude,
                                     .longitude = fix.position.longitude,
                                     .altitude = fix.height,
                                     .position = {fix.ecef.x, fix.ecef.y, fix.ecef.z},
                                     .pDop = fix.pdop,
                                     .numSvUsed = fix.satellitesUsed,
                                     .posRmsH = 1.25,
                                     .posRmsV = 40});
  Screen().Settle();
}

void JobAppTest::Menu(std::string_view line) {
  Screen().Press(Key::Menu);
  Screen().Choose(line);
}

void JobAppTest::Button(std::string_view text) {
  constexpr int kMostControls = 6;
  for (int i = 0; i < kMostControls && Screen().FocusedText() != text; ++i) Screen().Press(Key::Right);
  ASSERT_EQ(Screen().FocusedText(), text) << testing::PrintToString(Screen().Texts());
  Screen().Press(Key::Enter);
}

void JobAppTest::Option(std::string_view line) {
  Button(Windows1252ToUtf8(Text(TextId::Options)));
  Screen().Choose(line);
}

void JobAppTest::Row(std::string_view text) {
  for (int i = 0; i < 2 && Screen().ListRows().empty(); ++i) Screen().Press(Key::Right);
  Screen().Choose(text);
}

void JobAppTest::TypeAndEnter(std::string_view text) {
  Screen().Type(text);
  Screen().Press(Key::Enter);
}

void JobAppTest::FillIn(std::initializer_list<std::string_view> texts) {
  for (const std::string_view text : texts) {
    Screen().Press(Key::Enter);
    TypeAndEnter(text);
    Screen().Press(Key::Down);
  }
}

void JobAppTest::NewJob(std::string_view mode) {
  Menu("New Job");
  Screen().Press(Key::Enter);
  Screen().Choose("TUTORIAL.QPF");
  Screen().Choose(mode);
}

void JobAppTest::OpenJob() {
  Menu("Open Job");
  Screen().Choose("JOB1.QPJ");
}

}  // namespace plotvista::test
