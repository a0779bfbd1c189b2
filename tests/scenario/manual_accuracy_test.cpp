// docs/accuracy.md

#include "tests/scenario/manual.h"

namespace plotvista::test {
namespace {

TEST_F(Manual, ThePositionPageHasTheHeightOfTheGround) {
  StartInTown();
  Screen().Press(Key::NextPage, 3);
  Screen().ExpectTexts({"Fixed"});
  EXPECT_NEAR(std::stod(Screen().Texts()[2]), 450, 0.05);
  Screen().ExpectTidy("position-page");
}

}  // namespace
}  // namespace plotvista::test
