#include <gtest/gtest.h>

#include <typeindex>

#include "core/fields/nav_fields.h"
#include "mapview/screens/map_page.h"
#include "navscreens/pages/compass_page.h"
#include "navscreens/pages/data_page.h"
#include "navscreens/pages/large_data_page.h"
#include "navscreens/pages/position_pages.h"
#include "navscreens/pages/road_page.h"
#include "navscreens/pages/sat_status_page.h"
#include "navscreens/pages/speed_page.h"
#include "tests/support/app/test_app.h"
#include "tests/support/core/test_core.h"
#include "tests/support/waypoints/test_waypoints.h"

namespace plotvista::test {
namespace {

class PageCycleThreads : public testing::Test, public TestApp {
 protected:
  /// The pages that come up as `key` is pressed `times` times.
  std::vector<std::type_index> Cycle(Key key, int times) {
    std::vector<std::type_index> pages;
    while (times-- > 0) {
      Screen().Press(key);
      Screen().Refresh();
      EXPECT_EQ(TheDesktop().Windows().size(), 2U) << "the backdrop and one page";
      const KitWindow& front = *TheDesktop().FrontWindow();
      pages.emplace_back(typeid(front));
    }
    return pages;
  }
};

template <typename... Page>
std::vector<std::type_index> Pages() {
  return {typeid(Page)...};
}

TEST_F(PageCycleThreads, GoesRoundBothWaysAndIsRemembered) {
  WithStoredData([] { WriteSettings(setting::ShowMapTips, false); });
  StartAtPage(PageId::SatelliteStatus);
  EXPECT_EQ(Cycle(Key::NextPage, 8),
            (Pages<MapPage, CompassPage, LargeDataPage, PositionPage, RoadPage, DataPage, SpeedPage, SatStatusPage>()));
  EXPECT_EQ(Cycle(Key::Escape, 4), (Pages<SpeedPage, DataPage, RoadPage, PositionPage>()));
  Screen().Press(Key::Right);
  EXPECT_EQ(Cycle(Key::Escape, 2), (Pages<LargeDataPage, CompassPage>()));
  Screen().Press(Key::Menu);
  Screen().Choose("Customize");
  Screen().Press(Key::Enter);
  Screen().Choose("Max Speed");

  StartAtPage(PageId::Compass).ExpectTexts({"Max Speed"});
  Flags<PageBit> mask = ReadSettings(setting::PageMask);
  mask.Clear(PageBit::Road);
  WriteSettings(setting::PageMask, mask);
  EXPECT_EQ(Cycle(Key::NextPage, 3), (Pages<LargeDataPage, SecondaryPositionPage, DataPage>()));
}

TEST_F(PageCycleThreads, AFingerIsHeardInWhatIsOpenedWhileFieldsAreCustomized) {
  WithStoredData([] { WriteSettings(setting::ShowMapTips, false); });
  for (const PageId page : {PageId::Compass, PageId::Map}) {
    StartAtPage(page);
    DeliverFix(Degrees(48, 11));
    const std::size_t stored = GetSortedWaypointList().size();
    ChooseFromMenu(Screen(), "Customize");
    if (page == PageId::Map) Screen().Choose("Customize Fields");
    Screen().Press(Key::Mark);
    Screen().TapText("Save");
    EXPECT_EQ(GetSortedWaypointList().size(), stored + 1) << Screen().FocusedText();
  }
}

TEST_F(PageCycleThreads, NoPageOfANewUnitHasAFieldTwice) {
  constexpr int kPages = 8, kFieldsOfAll = 26;
  WithStoredData([] { WriteSettings(setting::ShowMapTips, false); });
  StartAtPage(PageId::Map);
  std::ptrdiff_t fields = 0;
  for (int page = 0; page < kPages; ++page) {
    const std::vector<std::string> texts = Screen().Texts();
    for (const NavFieldChoice& choice : NavDataFieldChoices()) {
      const auto count = std::ranges::count(texts, Text(choice.label));
      EXPECT_LE(count, 1) << testing::PrintToString(texts);
      fields += count;
    }
    Screen().Press(Key::NextPage);
  }
  EXPECT_EQ(fields, kFieldsOfAll);
}

TEST_F(PageCycleThreads, FirstSolutionBringsTheMapBackToTheUnit) {
  TestScreen& screen = StartAtPage(PageId::SatelliteStatus);
  screen.Do([] { TheMapView().EnterCursorView(Degrees(10, 10)); });
  screen.Refresh();
  EXPECT_TRUE(TheMapView().CursorActive());
  DeliverFix(Degrees(48, 11));
  screen.Refresh();
  screen.ExpectTexts({"3D"});
  EXPECT_FALSE(TheMapView().CursorActive());
}

}  // namespace
}  // namespace plotvista::test
