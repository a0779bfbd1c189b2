#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/corrections/rtcm3/coder.h"
#include "engine/corrections/rtcm3/lock_time.h"
#include "engine/corrections/rtcm3/message_reader.h"
#include "tests/engine/corrections/decoding.h"
#include "tests/support/rtcm/rtcm_streams.h"
#include "tests/support/shell_command.h"

namespace plotvista::engine {
namespace {

using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr double kFridayAt23 = 514800;

/// The carrier has a large ambiguity and lies `divergence` metres off the code.
GppSatellite Satellite(int number, double range, int lockSeconds = 0, double divergence = 0) {
  GppSatellite satellite{.number = SvNumber(number)};
  for (const Band band : kBands) {
    const double code = range + (band == Band::L2 ? 3.21 : 0);
    satellite.observables[band] = {.travelTime = (code + 0.5) / kSpeedOfLight,
                                   .rangeCorrection = 0.5,
                                   .carrierPhase = (range + divergence) * GpsFrequency(band) / kSpeedOfLight - 9e7,
                                   .snr = 45,
                                   .lockMs = lockSeconds * 1000LL,
                                   .resetCount = 1};
  }
  return satellite;
}

class Rtcm3Coder : public testing::Test {
 protected:
  Rtcm3Coder() { coder_.SetActivated(); }

  void Send(std::initializer_list<std::pair<int, int>> messages) {
    Rtcm3Intervals intervals;
    for (const auto& [number, seconds] : messages) intervals[number] = seconds;
    coder_.SetAdditionalSettings(intervals);
  }

  Bytes Encode(double time, const std::vector<GppSatellite>& satellites) {
    GppEpoch epoch{.time = time};
    for (const GppSatellite& satellite : satellites) epoch.satellites.push_back(satellite);
    Bytes out(2048);
    out.resize(coder_.Encode(epoch, out));
    return out;
  }

  Rtcm3Satellite EncodeOne(const GppSatellite& satellite) {
    return DecodeRtcm3(Encode(0, {satellite})).All<Rtcm3Observations>().at(0).satellites[0];
  }

  static std::vector<int> NumbersIn(ByteSpan bytes) {
    std::vector<int> numbers;
    while (const auto frame = RTCM30Transport::FrameAt(bytes)) {
      numbers.push_back(MessageNumber(ReadRtcm3Message(RTCM30Transport::BodyOf(*frame)).value()));
      bytes = bytes.subspan(frame->size());
    }
    return numbers;
  }

  RTCM30Coder coder_;
};

TEST_F(Rtcm3Coder, ConvbinReadsALongArcWithoutASlip) {
  Send({{1004, Rtcm3Intervals::kEveryEpoch}});
  const auto satelliteAt = [](int t) { return Satellite(32, 20.4e6 + 713.37 * t, t, 0.01 * t); };
  std::vector<Bytes> parts;
  for (int t = 0; t < 1200; ++t) {
    parts.push_back(Encode(kFridayAt23 + t - 1e-9, {satelliteAt(t), Satellite(40, 2e7), Satellite(74, 3.7e7, t)}));
  }

  const auto judged = JudgeWithConvbin(Join(parts), "rtcm3");
  ASSERT_EQ(judged.size(), parts.size());
  for (int t = 0; t < std::ssize(judged); ++t) {
    ASSERT_EQ(judged[t].secondsOfWeek, kFridayAt23 + t);
    ASSERT_THAT(judged[t].satellites, ElementsAre(testing::Key("G32"), testing::Key("S29")));
    for (const Band band : kBands) {
      const GppObservable sent = satelliteAt(t).observables[band];
      const auto read = judged[t].satellites.at("G32").begin() + (band == Band::L1 ? 0 : 3);
      const double firstRead = judged[0].satellites.at("G32")[band == Band::L1 ? 1 : 4].value;
      const double wholeCycles = std::round(firstRead - satelliteAt(0).observables[band].carrierPhase);
      ASSERT_NEAR(read[0].value, sent.Pseudorange(), 0.0105);
      ASSERT_NEAR(read[1].value - wholeCycles, sent.carrierPhase, 0.00025 / kL1Wavelength + 0.0005);
      ASSERT_EQ(read[2].value, 45);
      ASSERT_TRUE(t == 0 || !read[1].slip) << t;
    }
  }
}

TEST_F(Rtcm3Coder, GpsdecodeReadsTheStation) {
  Send({{1002, Rtcm3Intervals::kEveryEpoch}, {1006, 15}, {1008, 30}});
  coder_.SetStationId(17);
  coder_.SetStationId(4095);
  coder_.SetPosition({-3869297.51376, 3436571.33454, -1.23456}, 7.5);
  coder_.SetAntenna("ADVNULLANTENNA", "4711");
  const std::string report =
      RunCommand({"gpsdecode"}, std::string(AsText(Encode(30, {Satellite(3, 20000000.04)})))).output;
  EXPECT_THAT(report, HasSubstr(R"("station_id":17,"tow":30000)"));
  EXPECT_THAT(report, HasSubstr(R"("ident":3,"ind":0,"prange":213697.82)"));
  EXPECT_THAT(report, HasSubstr(R"("amb":66,"CNR":45.00)"));
  EXPECT_THAT(report, HasSubstr(R"("x":-3869297.5138,"y":3436571.3345,"z":-1.2346,"h":6.5535)"));
  EXPECT_THAT(report, HasSubstr(R"("desc":"ADVNULLANTENNA","setup_id":0,"serial":"4711")"));
}

TEST_F(Rtcm3Coder, SendsWhatIsDueAndFits) {
  Send({{1002, 5}, {1006, 15}, {1008, 30}});
  EXPECT_THAT(NumbersIn(Encode(90, {})), ElementsAre(1002, 1008));
  coder_.SetPosition({1, 2, 3}, 0);
  for (int epoch = 0; epoch < 15; ++epoch) {
    EXPECT_THAT(NumbersIn(Encode(95, {})), ElementsAre(1006, 1008, 1002)) << "a new station is announced";
  }
  EXPECT_THAT(NumbersIn(Encode(105.4, {})), ElementsAre(1002, 1006));
  EXPECT_THAT(NumbersIn(Encode(100, {})), ElementsAre(1002));
  EXPECT_THAT(NumbersIn(Encode(101, {})), ElementsAre());

  Send({{1001, 1}, {1002, 1}, {1003, 1}, {1004, 1}, {1005, 1}, {1007, 1}});
  EXPECT_THAT(NumbersIn(Encode(0, std::vector(24, Satellite(1, 2e7)))), ElementsAre(1001, 1002, 1003, 1005, 1007));
  coder_.SetTerminated();
  EXPECT_THAT(Encode(0, {}), ElementsAre());
}

TEST_F(Rtcm3Coder, ShowsASlipWhenTheCarrierOutgrowsItsField) {
  Send({{1002, 1}});
  EXPECT_EQ(EncodeOne(Satellite(1, 2e7, 10)).l1.lock, 0);
  EXPECT_EQ(EncodeOne(Satellite(1, 2e7, 1001, 262)).l1.lock, 127);
  const Rtcm3Satellite restarted = EncodeOne(Satellite(1, 2e7, 1002, 263));
  const double phaserange = restarted.lightMilliseconds * kMetresPerMillisecond + *restarted.pseudorange +
                            *restarted.l1.phaserangeMinusPseudorange;
  EXPECT_EQ(restarted.l1.lock, 0);
  EXPECT_NEAR(std::remainder(phaserange - (2e7 + 263), kL1Wavelength), 0, 0.00025);
  EXPECT_EQ(EncodeOne(Satellite(1, 2e7, 1012, 263)).l1.lock, 10);

  GppSatellite newArc = Satellite(1, 2e7, 3, 100);
  newArc.observables.l1.resetCount = 2;
  EXPECT_EQ(EncodeOne(newArc).l1.lock, 0) << "it falls, though the arc is 3 s old";
  EXPECT_LT(std::abs(*EncodeOne(newArc).l1.phaserangeMinusPseudorange), kL1Wavelength);
}

TEST_F(Rtcm3Coder, SendsNotAvailableOnlyForWhatIsMissing) {
  Send({{1004, 1}});
  GppSatellite satellite = Satellite(1, 2e7);
  EXPECT_EQ(EncodeOne(Satellite(2, 70 * kMetresPerMillisecond)).l1.phaserangeMinusPseudorange, 0.0);
  EXPECT_TRUE(EncodeOne(Satellite(3, 70 * kMetresPerMillisecond + 0x80000 * 0.02)).pseudorange);

  satellite.observables.l1.carrierPhase = 0;
  satellite.observables.l1.snr = 70;
  satellite.observables.l2 = {};
  const Rtcm3Satellite sent = EncodeOne(satellite);
  EXPECT_FALSE(sent.l1.phaserangeMinusPseudorange || sent.l2MinusL1Pseudorange || sent.l2.phaserangeMinusPseudorange);
  EXPECT_EQ(sent.l1.cnr, 63.75);
}

TEST(Rtcm3LockTime, FollowsTheTableOfTheStandard) {
  for (const auto& [seconds, indicator] :
       {std::pair{23, 23}, {24, 24}, {71, 47}, {72, 48}, {168, 72}, {360, 96}, {935, 125}, {936, 127}}) {
    EXPECT_EQ(lockTimeIndicator(seconds), indicator);
  }
  for (int indicator = 0; indicator <= 82; ++indicator) {
    EXPECT_EQ(lockTimeIndicator(lockTimeFromIndicator(indicator)), indicator);
  }
  EXPECT_EQ(lockTimeFromIndicator(83), 255);
  EXPECT_EQ(lockTimeFromIndicator(127), 255);
}

}  // namespace
}  // namespace plotvista::engine
