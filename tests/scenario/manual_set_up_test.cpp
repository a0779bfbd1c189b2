// README.md, "Set up a new unit"

#include "tests/scenario/manual.h"

namespace plotvista::test {
namespace {

class NewUnit : public testing::Test, protected Unit {
 protected:
  ~NewUnit() override { Exit(); }
};

TEST_F(NewUnit, IsSetUpForTheManual) {
  InstallBuiltMap(ContainerSlot::Base);
  Start().Press(Key::Enter, 2);
  Choose({"English"});
  Screen().Press({Key::Enter, Key::Escape});

  OpenFromMenu("Receiver Mode");
  Choose({"Receiver Mode", "Real-time"});
  OpenFromMenu("Setup");
  Choose({"Nav Units", "Units", "km/m/kph/hectares"});
  Screen().Press(Key::Survey);
  Enter("Antenna Height", {"2"});
  Choose({"Height Type", "Vertical"});
  Enter("Receiver ID", {"ROV1"});
  Screen().Press(Key::NextPage);
  Screen().Press(Key::ZoomIn, 5);
  ForEachSettingOfTheSetUp([](const auto& setting, const auto& value) { EXPECT_EQ(ReadSettings(setting), value); });
}

}  // namespace
}  // namespace plotvista::test
