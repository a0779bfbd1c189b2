#include "base/code_page.h"
#include "base/text.h"
#include "jobs/format/built_in_libraries.h"
#include "jobs/screens/attribute_screens.h"
#include "jobs/screens/feature_logging_screen.h"
#include "jobs/screens/please_wait.h"
#include "setup/language_screen.h"
#include "tests/jobs/screens/job_app_fixture.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;

using JobScreensTest = JobAppTest;

TEST_F(JobScreensTest, IntervalsAndThePdopLimitStayInTheirRanges) {
  NewJob();
  Menu("Logging Interval");
  Screen().Choose("By Distance");
  Screen().Choose("20 Meters");
  EXPECT_EQ(ReadSettings(setting::LogIntervalKind), LogIntervalKind::Distance);
  EXPECT_EQ(ReadSettings(setting::LogIntervalDistance), 20);

  Screen().Choose("By Time");
  Screen().Choose("Other");
  for (const char* refused : {"00", "21"}) {
    TypeAndEnter(refused);
    Screen().ExpectTexts({"Range error", "(1 - 20)"});
    Screen().Press(Key::Enter);
  }
  TypeAndEnter("07");
  EXPECT_EQ(ReadSettings(setting::LogIntervalTime), 7);
  WriteSettings(setting::LogIntervalTime, 500);  // By the settings of a survey
  Screen().Choose("By Time");
  EXPECT_EQ(Screen().FocusedText(), "Other");
  Screen().Press(Key::Enter, 2);
  EXPECT_EQ(ReadSettings(setting::LogIntervalTime), 500);

  Screen().Do([] { TheShell().Run(CommandId::Alarms); });
  Screen().Choose("PDOP");
  TypeAndEnter("06");
  EXPECT_EQ(ReadSettings(setting::PdopLimit), 6);
}

TEST_F(JobScreensTest, OffsetsAreEnteredInTheSmallUnit) {
  WriteSettings(setting::DistanceUnit, DistanceUnit::MilesFeet);
  WalkTo(0, 0);
  NewJob();
  Row("Str Light");
  Menu("Offset");
  FillIn({"0900", "032808", "+000000"});
  Button("OK");
  EXPECT_NEAR(Job().logger.GetCurrentOffsetRecord().point.horizontal, 10, 1e-3);
  Menu("Offset");
  Screen().ExpectTexts({"032.808"});
  FillIn({"360.5"});
  Button("OK");
  Screen().ExpectTexts({"0 and 360 deg"});
  Screen().Press({Key::Enter, Key::Escape});
  EXPECT_EQ(Job().logger.GetCurrentOffsetRecord().point.bearing, 90);
}

TEST_F(JobScreensTest, WhatIsOnlyConfirmedKeepsItsValue) {
  WriteSettings(setting::DistanceUnit, DistanceUnit::MilesFeet);
  WalkTo(0, 0);
  NewJob();
  Row("Soil dpth");
  FillIn({"", "3", "2", "90"});
  Button("OK");
  EXPECT_EQ(Job().container.types[3].grid.spacing, 20) << "shown as 66 feet";

  Menu("Offset");
  FillIn({"90", "32.808"});
  Button("OK");
  const double horizontal = Job().logger.GetCurrentOffsetRecord().point.horizontal;
  WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
  Menu("Offset");
  FillIn({"", "", "-1.5"});
  Button("OK");
  const PointOffsetRecord offset = Job().logger.GetCurrentOffsetRecord().point;
  EXPECT_EQ(offset.horizontal, horizontal) << "shown as 10 metres";
  EXPECT_EQ(offset.vertical, -1.5);

  Menu("Offset");
  FillIn({"", "400"});
  Button("OK");
  WriteSettings(setting::DistanceUnit, DistanceUnit::MilesFeet);
  Menu("Offset");
  Screen().ExpectTexts({"1312.336"});
  Screen().ExpectTidy("jobs-long-offset");
  Button("OK");
  EXPECT_EQ(Job().logger.GetCurrentOffsetRecord().point.horizontal, 400);
}

TEST_F(JobScreensTest, AGridHasTheTypedSpacingAlsoWhenTheFormShowsTheSame) {
  WriteSettings(setting::DistanceUnit, DistanceUnit::MilesFeet);
  WalkTo(0, 0);
  NewJob();
  Row("Soil dpth");
  Screen().ExpectTexts({"0066"});  // 20 m are 65.6 ft.
  FillIn({"66", "3", "2", "90"});
  Button("OK");
  EXPECT_NEAR(Job().container.types[3].grid.spacing, 66 * 0.3048, 1e-6);
}

TEST_F(JobScreensTest, OddDefinitionsOfALibraryCanStillBeEdited) {
  const auto number = [](int decimals, double minimum, double maximum) {
    return NumericAttributeDef{{"N"}, static_cast<std::int16_t>(decimals), minimum, maximum};
  };
  const struct {
    AttributeDef definition;
    AttributeValue before;
    const char* typed;
    AttributeValue after;
  } cases[] = {
      {number(2, -100, 50), NumericValue{0}, "-01225", NumericValue{-12.25}},
      {number(3, 0, 0.05), NumericValue{0}, "0025", NumericValue{0.025}},
      {number(-4, 9, 0), NumericValue{NAN}, "5", NumericValue{5}},
      {number(1, 0, 9), NumericValue{2.26}, "", NumericValue{2.26}},
      {number(1, 0, 9), NumericValue{2.26}, "2.3", NumericValue{2.3}},
      {number(1, 3, 9), NumericValue{2.26}, "", NumericValue{3}},
      {number(900, -1e300, NAN), NumericValue{2}, "", NumericValue{2}},
      {MenuAttributeDef{{"M"}, {"a", "b"}}, MenuValue{7}, "", MenuValue{0}},
      {MenuAttributeDef{{"M"}}, MenuValue{0}, "", MenuValue{-1}},
  };
  for (const auto& entry : cases) {
    std::optional<AttributeValue> stored;
    Screen().Do([&] { EditAttributeValue(entry.definition, entry.before, [&](AttributeValue v) { stored = v; }); });
    TypeAndEnter(entry.typed);
    EXPECT_EQ(stored, entry.after) << &entry - cases;
  }
}

TEST_F(JobScreensTest, TheFileManagerCopiesAndDeletes) {
  Exit();
  WriteText(PathOf("NEW.QPJ"), "new");
  WriteText(PathOf("old.tif"), std::string(2560, 'x'));
  last_write_time(PathOf("old.tif"), last_write_time(PathOf("NEW.QPJ")) - std::chrono::hours(48));
  StartAtPage(PageId::Map);
  Menu("File Manager");
  EXPECT_THAT(Screen().ListRows(), ElementsAre("+old.tif", "+NEW.QPJ"));
  Screen().ExpectTexts({"Size: 2.50 KB"});

  Screen().Press({Key::Left, Key::Down, Key::Enter});
  Screen().ExpectTexts({"No SD card."});
  InsertCard();
  FillVolume(Volume::Card, 2000);
  Screen().Press(Key::Enter, 2);
  Screen().Choose("Selected File");
  Screen().ExpectTexts({"Cannot copy", "Not enough space"});
  FillVolume(Volume::Card, 1 << 20);
  Screen().Press({Key::Enter, Key::Left, Key::Down, Key::Enter});
  Screen().Choose("Selected File");
  EXPECT_THAT(Screen().ListRows(), ElementsAre("-old.tif", "+NEW.QPJ"));
  EXPECT_EQ(file_size(PathOf("old.tif", Volume::Card)), 2560u);

  for (int file = 0; file < 2; ++file) {
    Screen().Press({Key::Left, Key::Enter});
    Button("Yes");
  }
  EXPECT_THAT(Screen().ListRows(), ElementsAre("No Files"));
  Screen().Press(Key::Left);
  EXPECT_EQ(Screen().FocusedText(), "Done");

  Screen().Press(Key::Enter);
  WriteSettings(setting::DataVolume, DataVolume::Card);
  Menu("File Manager");
  Screen().Press({Key::Left, Key::Enter});
  RemoveCard();
  Button("Yes");
  Screen().ExpectTexts({"Can not", "No SD card."});
}

TEST_F(JobScreensTest, OfVeryManyFilesTheNewestAreListedAndTheOthersStay) {
  Exit();
  const auto now = std::filesystem::file_time_type::clock::now();
  for (int age = 0; age < 1002; ++age) {
    const std::filesystem::path path = PathOf(Format("J%04d.QPJ", age));
    WriteText(path, "job");
    last_write_time(path, now - std::chrono::minutes(age));
  }
  for (const char* companion : {"J0999.R00", "j1000.r00"}) WriteText(PathOf(companion), "raw data");
  StartAtPage(PageId::Map);
  Menu("Open Job");
  EXPECT_THAT(Screen().ListRows(), testing::SizeIs(256));
  EXPECT_EQ(Screen().ListRows().front(), "J0000.QPJ");
  EXPECT_EQ(Screen().ListRows().back(), "...");
  Screen().Press(Key::Escape);

  Menu("File Manager");
  EXPECT_THAT(Screen().ListRows(), testing::SizeIs(1001));
  EXPECT_EQ(Screen().ListRows().front(), "...");
  EXPECT_EQ(Screen().FocusedText(), "+J0999.QPJ");
  Screen().ExpectTidy("job-very-many-files");
  Screen().Press({Key::Left, Key::Enter});
  Screen().ExpectTexts({"J0999.QPJ"});
  Screen().Press({Key::Escape, Key::Right, Key::Enter});
  Button("Yes");
  EXPECT_THAT(Screen().ListRows(), ElementsAre("+J1001.QPJ", "+J1000.QPJ"));
  EXPECT_TRUE(exists(PathOf("j1000.r00")));
  EXPECT_FALSE(exists(PathOf("J0999.R00")));
}

TEST_F(JobScreensTest, TipsLeafRoundAndAboutCountsWhatIsFree) {
  Menu("Tips on...");
  Screen().Choose("Nav Screen");
  Button("Previous");
  Screen().ExpectTexts({"Misc Tips", "When the sun or moon"});
  Button("Next");
  Screen().ExpectTexts({"Nav Screen Tips"});
  Screen().Press(Key::Enter, 21);
  Screen().ExpectTexts({"Route Tips", "To create a route"});
  Screen().Press(Key::Escape, 2);

  const std::vector<int> ends{AddTestWaypoint("A", At(0, 0)), AddTestWaypoint("B", At(900, 0))};
  for (int route = 0; route < 10; ++route) AddTestRoute(route, ends);
  Menu("About...");
  Screen().ExpectTexts({"Rev. 2.14", "No Detail Maps", "50%", std::to_string(file_size(PathOf("basemap.vxb")))});
}

/// Visits every screen of the job store, in each language.
class JobLayoutTest : public JobAppTest, public testing::WithParamInterface<int> {
 protected:
  JobLayoutTest() {
    WriteSettings(setting::Language, GetParam());
    Screen().Do(ApplyLanguageSetting);
  }

  static std::string Word(TextId id) { return Windows1252ToUtf8(Trim(Text(id))); }
  /// The last line of the question.
  static std::string AskToDelete(std::string_view name) {
    const std::string question = FormatText(TextId::AskDelete, name);
    return Windows1252ToUtf8(question.substr(question.rfind('$') + 1));
  }
  void Look(std::string_view name) { Screen().ExpectTidy(FormatPattern("job-%d-%s", {GetParam(), name})); }
  void Look(std::string_view name, Key leave) {
    Look(name);
    Screen().Press(leave);
  }
};

TEST_P(JobLayoutTest, LoggingScreensAreTidy) {
  WriteSettings(setting::AreaUnit, 4);
  WalkTo(0, 0);
  Menu(Word(TextId::NewJob));
  Look("name", Key::Enter);
  Look("library");
  Screen().Choose("TUTORIAL.QPF");
  Look("mode", Key::Enter);
  Look("new-feature");
  Row("Soil dpth");
  Look("grid", Key::Escape);

  Menu(Word(TextId::NewFeature));
  Row("Park");
  for (const auto& [north, east] : {std::pair{0, 0}, {0, 90}, {90, 90}}) WalkTo(north, east);
  Look("area", Key::Enter);
  Look("text", Key::Escape);
  Row("Type");
  Look("menu", Key::Escape);
  Button(Word(TextId::Options));
  Look("options");
  Screen().Choose(Word(TextId::Offset));
  Look("line-offset", Key::Escape);

  Option(Word(TextId::LoggingInterval));
  Look("interval-type");
  Screen().Choose(Word(TextId::ByDistance));
  Look("interval-menu");
  Screen().Choose(Word(TextId::Other));
  Look("interval-value");
  TypeAndEnter("101");
  Look("interval-error", Key::Enter);
  Screen().Press(Key::Escape, 2);

  Option(Word(TextId::NestFeature));
  Look("nested");
  Row("Str Light");
  WalkTo(90, 95);
  Look("point");
  Row("# of bulbs 1");
  Look("number");
  TypeAndEnter("9");
  Look("number-error", Key::Enter);
  Screen().Press(Key::Escape);
  Option(Word(TextId::Offset));
  Look("point-offset", Key::Escape);
  Button(Word(TextId::Done));
  Menu(Word(TextId::RepeatFeature));
  Button(Word(TextId::Options));
  EXPECT_EQ(Screen().ListRows().back().starts_with("Str Light"),
            FormatText(TextId::AskDelete, "Str Light").starts_with("Str Light"))
      << "the question has the verb in another place";
  Look("point-options", Key::End);
  Screen().Press(Key::Enter);
  EXPECT_TRUE(Screen().Shows(AskToDelete("Str Light"))) << AskToDelete("Str Light");
  Look("delete", Key::Escape);
  Menu(Word(TextId::CloseJob));

  Menu(Word(TextId::OpenJob));
  Look("open", Key::Enter);
  Screen().Open<FeatureLoggingScreen>(Job().container.features.Entries().front().id);
  Look("view");
}

TEST_P(JobLayoutTest, OtherScreensAreTidy) {
  CreateBuiltInLibraries();
  InsertCard();
  Menu(Word(TextId::FileManager));
  Look("files", Key::Right);
  Screen().Press(Key::Enter);
  Look("delete-all", Key::Escape);
  Screen().Press({Key::Left, Key::Down, Key::Enter});
  Look("copy", Key::Escape);
  Screen().Press(Key::Escape);

  Screen().Do([] { TheShell().Run(CommandId::Alarms); });
  Look("alarms", Key::Down);
  Screen().Press(Key::Enter);
  Look("pdop", Key::Escape);
  Screen().Press(Key::Escape);

  Menu(Word(TextId::About));
  Screen().ExpectTexts({Word(TextId::Size), Word(TextId::BytesLabel)});
  Look("about", Key::Escape);
  Menu(Word(TextId::TipsOn));
  Look("tips", Key::Enter);
  for (int tip = 0; tip < 58; ++tip) Look("tip", Key::Enter);

  std::optional<PleaseWait> notice;
  Screen().Do([&notice] { notice.emplace(); });
  Look("wait");
  Screen().Do([&notice] { notice.reset(); });
}

INSTANTIATE_TEST_SUITE_P(Languages, JobLayoutTest, testing::Range(0, static_cast<int>(Language::Custom)));

}  // namespace
}  // namespace plotvista::test
