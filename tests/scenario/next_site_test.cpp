// The table of `survey/next_site.h`, by the keys of the unit.

#include <map>

#include "base/text.h"
#include "surveydata/control_points.h"
#include "tests/scenario/surveyor.h"
#include "tests/support/core/test_core.h"
#include "tests/support/storage/bad_sectors.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr KindOfSurvey kPoints{"Points", ReceiverMode::RealTime, "Logging Point"};
constexpr KindOfSurvey kStopAndGo{"StopAndGo", ReceiverMode::Navigation, "Stop-and-go"};
constexpr KindOfSurvey kStatic{"Static", ReceiverMode::Navigation, "Static"};

/// What is done, one word at a time:
///
///   begin, end       a survey
///   log, cut         a site, for as long as it takes or for a moment
///   static           a static survey of one site
///   to:ID            the ID is typed; if it is that of a control point, the question is answered with Yes
///   point:ID         a control point is added
///   forget:ID        and deleted
///   count:ID         the settings get the ID, as if surveys had come so far
///   kill, exit       the program ends, without and with a word
///   start            it starts
///   full, room       the internal memory has room for points but not for the settings; it has room again
///   card, no-card    it is put in or pulled
///   lost             "MEMORY.DAT" is lost
///   bad:FILE, good   files whose names begin so cannot be read; they can again
///   reset, clear     "Clear Memory" with "Reset default" or "All"
///   base=ID          a base station is offered that ID
///   =ID              the survey's next site has that ID
struct Situation {
  const char* name;
  std::vector<KindOfSurvey> kinds;
  const char* story;
};

const Situation kSituations[] = {
    {"CutShort", {kPoints, kStopAndGo}, "start begin =0001 cut =0001 log =0002 cut =0002"},
    {"MeasuredAgain",
     {kPoints, kStopAndGo},
     "start begin log =0002 log =0003 log =0004 to:2 log =0004 log =0005 end "
     "begin log =0006 to:4 log =0006 end "  // Of the survey before.
     "begin to:1 log =0003"},               // 0002, which was typed, is a control point.
    {"NewControlPoint", {kPoints, kStopAndGo}, "start point:0001 begin =0002 point:0003 log =0004"},
    {"OnControlPoint", {kPoints, kStopAndGo}, "start point:PIL1 begin log to:PIL1 log =0002 to:PIL1 to:GATE log =GATF"},
    {"LastTypedAgain", {kPoints, kStopAndGo}, "start begin log log end to:2 exit start =0002"},
    {"StaticAfterPoints", {kStopAndGo}, "start begin log log log end to:1 static =0002 static =0003 to:2 static =0003"},
    {"StaticTakesOneIdHoweverLong", {kStopAndGo}, "start static exit count:9990 start begin =9990"},
    {"KilledWithoutCard", {kPoints, kStatic}, "card start begin =0001 log kill no-card start begin =0002"},
    {"KilledWithoutRoom",
     {kPoints},
     "start full begin log log end begin log end kill room start base=0004 begin =0004"},
    {"KilledOnControlPointWithoutRoom",
     {kPoints},
     "start point:PIL1 begin to:PIL1 full log kill room start begin =0001 log =0002 log =0003"},
    {"KilledBeforeControlPointWithoutRoom",
     {kPoints},
     "start point:PIL1 begin full to:PIL1 kill room start begin =0001 log =0002 log =0003"},
    {"SettingsReset",
     {kStopAndGo},
     "start point:PIL1 begin log log log end begin log end begin to:PIL1 end reset exit start begin =0005"},
    {"MemoryCleared",
     {kStopAndGo},
     "start point:PIL1 begin log log log end begin log end begin to:PIL1 end clear exit start begin =0005"},
    {"SettingsLostAfterTypedSite", {kPoints}, "count:0100 start to:1 begin log log end exit lost start =0003"},
    // As in another unit, which does not know the pillar.
    {"SettingsLostAfterControlPoints",
     {kPoints, kStopAndGo},
     "point:0004 point:PIL1 start begin log log to:4 log to:PIL1 log end exit lost forget:PIL1 start begin =0003"},
    {"BesideUnreadableControlPoint",
     {kPoints, kStopAndGo},
     "start point:0002 begin =0001 bad:ctrlpnt.dat log good =0003"},
    {"SettingsLostAndPointsReadLate", {kPoints}, "start begin log log end exit lost bad:O start good begin =0003"},
    {"SettingsLostAndRawDataReadLate", {kStopAndGo}, "start begin log log end exit lost bad:R start good begin =0003"},
};

struct Row {
  KindOfSurvey kind;
  const Situation* situation;
};

std::vector<Row> Rows() {
  std::vector<Row> rows;
  for (const Situation& situation : kSituations) {
    for (const KindOfSurvey& kind : situation.kinds) rows.push_back({kind, &situation});
  }
  return rows;
}

class NextSite : public Surveyor, public testing::WithParamInterface<Row> {
 protected:
  void Do(std::string_view word) {
    const std::size_t end = std::min(word.find_first_of(":="), word.size());
    const std::string id(word.substr(std::min(end + 1, word.size())));
    const std::map<std::string_view, std::function<void()>> verbs{
        {"begin", [&] { Begin(GetParam().kind.kind); }},
        {"end", [&] { EndSurvey(); }},
        {"log", [&] { Log(5s); }},
        {"cut", [&] { Log(1s), Screen().Choose("Cancel"); }},
        {"static", [&] { Begin("Static"), RunFor(15s), EndSurvey(); }},
        {"to", [&] { TypeSite(id); }},
        {"point", [&] { UseData([&] {
                          EXPECT_TRUE(StoreControlPoint({id.c_str(), "", kPillar}));
                        }); }},
        {"forget", [&] { UseData([&] { EXPECT_TRUE(DeleteControlPoint(id)); }); }},
        {"count", [&] { UseData([&] { WriteSettings(setting::PointName, id); }); }},
        {"kill", [&] { Kill(); }},
        {"exit", [&] { Exit(); }},
        {"start", [&] { PlugInReceiver(Standing()), StartIn(GetParam().kind.mode); }},
        {"full", [&] { FillVolume(Volume::Internal, kRoomForPointsAlone); }},
        {"room", [&] { FillVolume(Volume::Internal, kPlenty); }},
        {"card", [&] { RecordOnCard(); }},
        {"no-card", [&] { RemoveCard(); }},
        {"lost", [&] { std::filesystem::remove(PathOf("MEMORY.DAT")); }},
        {"bad", [&] { badSectors_.emplace(id); }},
        {"good", [&] { badSectors_.reset(); }},
        {"reset", [&] { ClearMemory("Reset default"); }},
        {"clear", [&] { ClearMemory("All"); }},
        {"base", [&] { EXPECT_EQ(SiteOfBase(), id); }},
        {"", [&] { EXPECT_EQ(NextId(), id); }}};
    verbs.at(word.substr(0, end))();
    while (IsRunning() && (Screen().Shows("Could Not be Saved") || Screen().Shows("Cannot open"))) {
      Screen().Press(Key::Enter);
    }
  }

 private:
  static constexpr std::uint64_t kRoomForPointsAlone = 60000;
  const GeodeticPosition kPillar{Degrees(43.735, 7.42), 58};
  std::optional<BadSectors> badSectors_;

  void Begin(const char* kind) {
    Screen().Press(Key::Survey);
    Choose({"Survey mode", kind, "Start"});
  }

  void Log(std::chrono::seconds time) {
    Screen().Press(Key::Survey);
    RunFor(time);
  }

  bool IsSurveying() { return Screen().Front<SurveySessionScreen>(); }

  void TypeSite(std::string_view id) {
    IsSurveying() ? Screen().Choose("Survey Settings") : Screen().Press(Key::Survey);
    Enter("Site ID", {id});
    if (Screen().Shows("Warning")) Screen().Press(Key::Enter);
    Screen().Press(Key::Escape);
  }

  std::string NextId() {
    if (IsSurveying()) return Value("Site ID");
    Screen().Press(Key::Survey);
    const std::string id = Value("Site ID");
    Screen().Press(Key::Escape);
    return id;
  }

  std::string SiteOfBase() {
    OpenFromMenu("Base Station");
    const std::string id = Value("Site ID");
    Screen().Press(Key::Escape);
    return id;
  }

  void ClearMemory(std::string_view what) {
    OpenFromMenu("Setup");
    Choose({"Clear Memory", what});
    AnswerYes();
  }

  void UseData(const std::function<void()>& use) { IsRunning() ? use() : WithStoredData(use); }
};

TEST_P(NextSite, FollowsFromWhatHasHappened) {
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  std::string done;
  for (const std::string_view word : Split(GetParam().situation->story, ' ')) {
    done.append(" ").append(word);
    SCOPED_TRACE(done);
    Do(word);
  }
}

INSTANTIATE_TEST_SUITE_P(, NextSite, testing::ValuesIn(Rows()), [](const auto& test) {
  return std::string(test.param.situation->name) + test.param.kind.name;
});

}  // namespace
}  // namespace plotvista::test
