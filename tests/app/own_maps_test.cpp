// Maps that a user makes with plotvista-mkmap, in the whole program.

#include <gmock/gmock.h>

#include <algorithm>

#include "base/text.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "mapview/relief/elevations.h"
#include "mapview/relief/relief_layer.h"
#include "mapview/view/map_view.h"
#include "tests/support/app/test_app.h"
#include "tests/support/core/test_core.h"
#include "tests/support/shell_command.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

class OwnMapsTest : public testing::Test, protected TestApp {
 protected:
  /// The world, with a slope from 5 to 15 E and from 45 to 55 N that rises by 400 m for each degree to the east.
  void MakeBaseMapWithHeights() {
    constexpr int kNodes = 201;
    std::string grid = Format("ncols %d nrows %d xllcenter 5 yllcenter 45 cellsize 0.05\n", kNodes, kNodes);
    for (int node = 0; node < kNodes * kNodes; ++node) grid += Format("%d ", node % kNodes * 20);
    WriteText(PathOf("slope.asc"), grid);
    const CommandResult made = RunCommand({BuildPath("bin/plotvista-mkmap"), SourcePath("data/maps/world.geojson"),
                                           "--base", "--layers", SourcePath("data/maps/base_layers.txt"), "--heights",
                                           PathOf("slope.asc"), "-o", PathOf("basemap.vxb")});
    ASSERT_EQ(made.exitCode, 0) << made.errors;
  }
};

TEST_F(OwnMapsTest, ABaseMapWithHeightsHasElevationsAndContours) {
  MakeBaseMapWithHeights();
  WithStoredData([] {
    WriteSettings(setting::ShowMapTips, false);
    StoreManualFix(MakeFix(Degrees(50.5, 11)));
  });
  StartAtPage(PageId::Map);

  EXPECT_NEAR(SampleReliefElevation(Degrees(50.5, 11.01)).value(), 2404, 1);
  EXPECT_FALSE(SampleReliefElevation(Degrees(50.5, 16)));
  for (const int level : {10, 13}) {
    Screen().Do([level] { TheMapView().SetZoomLevel(level); });
    Screen().Refresh();
    Screen().ExpectTidy(Format("base-relief-%d", level));
    EXPECT_GT(std::ranges::count(Screen().Picture().Pixels(), kContourColour), 200) << level;
  }
}

}  // namespace
}  // namespace plotvista::test
