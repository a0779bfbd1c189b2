// docs/accuracy.md

#include "tests/scenario/manual.h"

namespace plotvista::test {
namespace {

TEST_F(Manual, APointHasAnotherPlaceAndHeightOnEachDatum) {
  const auto height = [this] { return std::stod(Screen().Texts()[2]); };
  StartInTown();
  Screen().Press(Key::NextPage, 3);
  Screen().ExpectTexts({"49°12'00.00", "Fixed"});
  EXPECT_NEAR(height(), 450, 0.05);
  Screen().ExpectTidy("position-on-wgs84");

  OpenFromMenu("Setup");
  Choose({"Coord System", "Primary", "Map Datum", "GERMA"});
  Screen().Press(Key::Escape, 3);
  Screen().ExpectTexts({"49°12'03.77", "Fixed"});
  EXPECT_NEAR(height(), 399.16, 0.05);  // By PROJ
  Screen().ExpectTidy("position-on-germa");
}

}  // namespace
}  // namespace plotvista::test
