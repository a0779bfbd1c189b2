#include "engine/host/rtk_loop/network_corrections.h"

#include <gtest/gtest.h>

#include "base/angles.h"

namespace plotvista::engine {
namespace {

SvSet FirstGps(int count) { return SvSet::Of(GnssSystem::Gps, (1U << count) - 1); }

/// A master station with one auxiliary station to its north, the rover half way between, and seven common satellites.
class NetworkCorrections : public testing::Test {
 protected:
  static constexpr int kIssue = 9;

  NetworkCorrections() {
    const Vector3 master = LlhToEcef({ToRadians(48), ToRadians(11), 500});
    const Vector3 rover = LlhToEcef({ToRadians(48.1), ToRadians(11), 500});
    network_.SetMasterStation(1, master);
    network_.SetRoverPosition(rover);
    network_.AddAuxStation({.auxStationCount = 1, .masterStationId = 1, .auxStationId = 2, .latitudeDifference = 0.2});
    area_.SetReferenceEcef(master);
    area_.SetRoverPosition(rover);
    pair_.rover.sets.code.l1 = FirstGps(7);
    for (const SvIndex sv : FirstGps(7)) pair_.base.satellites.Add({.sv = sv, .issue = kIssue});
  }

  void SendNetwork(int number, double time, int satellites) {
    Rtcm3NetworkCorrections message{.number = number, .time = time, .masterStationId = 1, .auxStationId = 2};
    for (int prn = 1; prn <= satellites; ++prn) {
      message.satellites.push_back({.id = prn, .ambiguityStatus = 1, .geometric = 0.1F, .ionospheric = 0.1F});
    }
    ASSERT_TRUE(network_.AddCorrections(message));
  }

  /// The last satellite's gradients are of another ephemeris than the base's.
  void SendArea(double time) {
    Rtcm23AreaCorrections message;
    area_.SetEpoch(time);
    for (const SvIndex sv : FirstGps(6)) {
      message.satellites.push_back(
          {.prn = sv.Prn(), .issue = sv.Prn() < 6 ? kIssue : 0, .geometricNorth = 1.0F * sv.Prn()});
      area_.SetSvElevation(sv, 1);
    }
    area_.LoadCorrections(message, time);
  }

  const NetworkCorrectionBlock& At(double time) {
    pair_.rover.time = ToWeekMs(time);
    AttachNetworkCorrections(pair_, network_, area_);
    return pair_.network;
  }

  NetworkRtkStore network_;
  IonoModel area_;
  RtkEpoch pair_;
};

TEST_F(NetworkCorrections, EachKindServesForSixteenSeconds) {
  SendNetwork(1016, 996, 8);
  SendNetwork(1015, 1000, 8);
  SendArea(990);
  EXPECT_EQ(At(1001).geoSet, FirstGps(7));

  const NetworkCorrectionBlock& block = At(1015.9);
  EXPECT_EQ(block.kind, NetworkKind::Mac);
  EXPECT_EQ(block.ionoSet, FirstGps(7));
  EXPECT_TRUE(block.geoSet.Empty());
  EXPECT_NE(block.iono[SvIndex(6)], 0);

  EXPECT_EQ(At(1016).kind, NetworkKind::None);
  EXPECT_TRUE(block.allSet.Empty());
}

TEST_F(NetworkCorrections, AreaCorrectionsReplaceThoseOfTooFewSatellites) {
  SendNetwork(1015, 1000, 4);
  SendArea(1000);
  const NetworkCorrectionBlock& block = At(1001);
  EXPECT_EQ(block.kind, NetworkKind::Fkp);
  EXPECT_EQ(block.ionoSet, FirstGps(6));
  ASSERT_EQ(block.geoSet, FirstGps(5));
  // 1 ppm for each PRN, over 11.1 km.
  for (const SvIndex sv : block.geoSet) EXPECT_NEAR(std::abs(block.geo[sv]), 0.0111 * sv.Prn(), 2e-4);
}

}  // namespace
}  // namespace plotvista::engine
