#include <gtest/gtest.h>

#include "engine/corrections/network/iono_model.h"
#include "engine/corrections/network/network_rtk_store.h"

namespace plotvista::engine {
namespace {

const SvIndex kPrn5 = *SvIndex::FromGpsPrn(5);

Vector3 At(double latitude, double longitude) { return LlhToEcef({ToRadians(latitude), ToRadians(longitude), 0}); }

/// A master just west of the date line, station 1 half a degree east of it and station 2 half a degree north.
class Network : public testing::Test {
 protected:
  Network() {
    store.SetMasterStation(7, At(-17, 179.9));
    store.AddAuxStation({.masterStationId = 7, .auxStationId = 1, .longitudeDifference = 0.5});
    store.AddAuxStation({.masterStationId = 7, .auxStationId = 2, .latitudeDifference = 0.5});
    store.SetRoverPosition(At(-16.9, -179.9));
  }

  static Rtcm3NetworkCorrections Message(int station, float iono, double time, bool more, int ambiguityStatus = 1) {
    Rtcm3NetworkCorrections message{.number = rtcm3::kNetworkIono,
                                    .time = time,
                                    .multipleMessage = more,
                                    .masterStationId = 7,
                                    .auxStationId = station};
    message.satellites.push_back({.id = 5, .ambiguityStatus = ambiguityStatus, .geometric = 1, .ionospheric = iono});
    return message;
  }

  std::optional<double> Iono() const { return store.ApplyToSatellite(kPrn5).ionospheric; }

  NetworkRtkStore store;
};

TEST_F(Network, InterpolatesTheLastCompleteEpochAcrossTheDateLine) {
  EXPECT_TRUE(store.AddCorrections(Message(1, 0.10F, 604799, true)));
  EXPECT_FALSE(Iono());
  store.AddCorrections(Message(2, -0.05F, 604799, false));
  // The plane through the three gives 0.03 m; the nugget draws that towards their mean, 0.0167 m.
  const double smoothed = Iono().value();
  EXPECT_NEAR(smoothed, 0.029, 0.001);
  EXPECT_EQ(store.IonoCorrectionAge(2000), 3000);
  EXPECT_EQ(store.GeometricCorrectionAge(2000), kMillisecondsPerHalfWeek);
  EXPECT_FALSE(store.ApplyToSatellite(kPrn5).geometric);

  ExtraParams extra;
  extra[Extra::NetworkNuggetFactor] = 0.001;
  extra[Extra::NetworkLongitudeScale] = 30;
  store.Configure(extra);
  EXPECT_NEAR(Iono().value(), 0.03, 0.0003);

  store.AddCorrections(Message(1, 0.10F, 0, true, 2));
  EXPECT_NE(Iono(), 0);
  store.AddCorrections(Message(1, 0.10F, 1, true));
  EXPECT_EQ(Iono(), 0) << "the next epoch has ended one whose ambiguities were open";
}

TEST_F(Network, KeepsTwelveSatellitesOfItsOwnStations) {
  auto message = Message(3, 0.1F, 10, false);
  EXPECT_FALSE(store.AddCorrections(message));
  message.auxStationId = 1;
  message.subnetworkId = 1;
  EXPECT_FALSE(store.AddCorrections(message));
  EXPECT_FALSE(store.AddAuxStation({.masterStationId = 8}));

  message.subnetworkId = 0;
  message.number = rtcm3::kNetworkCombined;
  for (int prn = 6; prn <= 18; ++prn) message.satellites.push_back({.id = prn});
  ASSERT_TRUE(store.AddCorrections(message));
  EXPECT_TRUE(store.HasGeometricCorrection(*SvIndex::FromGpsPrn(16)));
  EXPECT_FALSE(store.HasIonoCorrection(*SvIndex::FromGpsPrn(17)));
  EXPECT_EQ(store.ApplyToSatellite(kPrn5).geometric, 0);

  store.SetMasterStation(7, At(-17, 179.9));
  EXPECT_TRUE(Iono());
  store.SetMasterStation(7, At(-17, 179.8));
  EXPECT_FALSE(Iono());
  store.AddAuxStation({.networkId = 2, .masterStationId = 7, .auxStationId = 9});
  message.networkId = 2;
  EXPECT_FALSE(store.AddCorrections(message)) << "station 1 went with its network";
}

TEST_F(Network, GivesAFullTableOnlyThePlaceOfASilentStation) {
  for (int id = 3; id <= 32; ++id) ASSERT_TRUE(store.AddAuxStation({.masterStationId = 7, .auxStationId = id}));
  for (int id = 1; id <= 31; ++id) store.AddCorrections(Message(id, 0.1F, 10, true));
  EXPECT_TRUE(store.AddAuxStation({.masterStationId = 7, .auxStationId = 33}));
  EXPECT_FALSE(store.AddCorrections(Message(32, 0.1F, 10, true)));
  EXPECT_TRUE(store.AddCorrections(Message(33, 0.1F, 10, true)));
  EXPECT_FALSE(store.AddAuxStation({.masterStationId = 7, .auxStationId = 34}));
  store.AddCorrections(Message(33, 0.1F, 10, false));
  EXPECT_GT(Iono().value(), 0);
}

TEST(IonoModel, TurnsGradientsIntoCorrectionsAtTheRover) {
  IonoModel model;
  model.SetReferenceEcef(At(60, 179.9));
  model.SetRoverPosition(At(60.2, -179.9));  // 22.2 km north and 11.1 km east
  Rtcm23AreaCorrections message;
  for (int prn = 1; prn <= 4; ++prn) message.satellites.push_back({.prn = prn});
  model.LoadCorrections(message, 604795);
  EXPECT_EQ(model.CorrectionsAge(5), kSecondsPerWeek) << "too few satellites";

  message.satellites.push_back(
      {.prn = 5, .issue = 40, .geometricNorth = 1, .ionosphericNorth = 3, .geometricEast = 2, .ionosphericEast = -1});
  model.LoadCorrections(message, 604795);
  EXPECT_EQ(model.CorrectionsAge(5), 10);
  EXPECT_FALSE(model.ComputeCorrection(kPrn5, 40).ionospheric) << "no elevation";

  model.SetEpoch(4);
  model.SetSvElevation(kPrn5, ToRadians(30));
  EXPECT_NEAR(model.ComputeCorrection(kPrn5, 40).geometric.value(), 0.04447, 1e-5);
  EXPECT_NEAR(model.ComputeCorrection(kPrn5, 41).ionospheric.value(), -60.0 / 77 * 1.7674 * 0.055589, 1e-5);
  EXPECT_FALSE(model.ComputeCorrection(kPrn5, 41).geometric);

  model.SetEpoch(5);
  EXPECT_FALSE(model.HasSvElevation(kPrn5));
  model.ClearSvData();
  EXPECT_FALSE(model.HasSvData(kPrn5));
}

}  // namespace
}  // namespace plotvista::engine
