#pragma once

#include "tests/scenario/unit.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/receiver/guarded.h"

namespace plotvista::test {

constexpr float kPole = 2;

/// Calls `use` with each setting that "Set up a new unit" in the README changes, and with what it then is.
void ForEachSettingOfTheSetUp(const auto& use) {
  constexpr int kHundredMetres = 4;
  use(setting::ReceiverMode, ReceiverMode::RealTime);
  use(setting::DistanceUnit, DistanceUnit::KilometresMetres);
  use(setting::SpeedUnit, SpeedUnit::KilometresPerHour);
  use(setting::AltitudeUnit, AltitudeUnit::Metres);
  use(setting::AntennaHeight, kPole);
  use(setting::AntennaHeightType, AntennaHeightType::Vertical);
  use(setting::ReceiverId, "ROV1");
  use(setting::ZoomLevel, kHundredMetres);
}

/// Follows the steps of the manual, and draws its pictures: a new unit that has been set up, in the middle of the demo
/// town, on a pole of 2 m, with a base station on the hill.
class Manual : public testing::Test, protected Unit {
 protected:
  Manual() {
    InstallBuiltMap(ContainerSlot::Base);
    InstallBuiltMap(ContainerSlot::Detail);
    WithStoredData([] {
      ForEachSettingOfTheSetUp([](const auto& setting, const auto& value) { WriteSettings(setting, value); });
    });
  }
  ~Manual() override { Exit(); }

  /// On the map, once the position is "Fixed".
  void StartInTown() {
    walk_.Set(sky::StandAt(here_));
    sky::Station rover, base;
    rover.track = [this](double time) { return walk_.Get()(time); };
    base.track = sky::StandAt(sky::PlaceAt(49.203148, 9.903441, 490));
    base.seed = 2;
    PlugInReceiver(rover, base);
    pluggedInAt_ = EpochTime();
    StartAtPage(PageId::Map);
    ASSERT_TRUE(WaitForPosition());
    RunFor(std::chrono::seconds(90));
  }

  /// To a place on level ground, so many metres from the middle of the town.
  void WalkTo(double north, double east, double speed = 1.3) {
    const sky::Ecef there = Place(north, east);
    const double start = EpochTime() - pluggedInAt_ + 1;
    walk_.Set(sky::WalkAlong({{here_, start}, {there}}, speed));
    RunFor(std::chrono::seconds(std::lround(sky::Length(there - here_) / speed) + 4));
    here_ = there;
  }

 private:
  /// The antenna's phase centre is 0.069 m above the pole.
  static sky::Ecef Place(double north, double east) {
    return sky::Horizon(sky::PlaceAt(49.2, 9.9, 450)).Offset({east, north, kPole + 0.069});
  }

  sky::Ecef here_ = Place(0, 0);
  Guarded<sky::Track> walk_;
  WeekTime pluggedInAt_;
};

}  // namespace plotvista::test
