#pragma once

#include "tests/scenario/unit.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/receiver/guarded.h"

namespace plotvista::test {

/// Follows the steps of the manual, and draws its pictures: a unit in the middle of the demo town, on a pole of 2 m,
/// with a base station on the hill. It shows metres; all else is as on a new one.
class Manual : public testing::Test, protected Unit {
 protected:
  static constexpr float kPole = 2;

  Manual() {
    InstallBuiltMap(ContainerSlot::Base);
    InstallBuiltMap(ContainerSlot::Detail);
    WithStoredData([] {
      WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      WriteSettings(setting::SpeedUnit, SpeedUnit::KilometresPerHour);
      WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
      WriteSettings(setting::AntennaHeight, kPole);
      WriteSettings(setting::ShowMapTips, false);
      WriteSettings(setting::ZoomLevel, 4);  // 100 m
    });
  }
  ~Manual() override { Exit(); }

  /// On that page, once there is a position, which is "Fixed" in the receiver mode "Real-time".
  void StartInTown(PageId page = PageId::Map, ReceiverMode mode = ReceiverMode::RealTime) {
    WithStoredData([mode] { WriteSettings(setting::ReceiverMode, mode); });
    walk_.Set(sky::StandAt(here_));
    sky::Station rover, base;
    rover.track = [this](double time) { return walk_.Get()(time); };
    base.track = sky::StandAt(sky::PlaceAt(49.203148, 9.903441, 490));
    base.seed = 2;
    PlugInReceiver(rover, base);
    pluggedInAt_ = EpochTime();
    StartAtPage(page);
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
