#include "engine/host/output/sentences.h"

#include <gmock/gmock.h>

#include "base/angles.h"
#include "base/sentence.h"
#include "tests/support/engine_log/captured_log.h"

namespace plotvista::engine {
namespace {

using testing::HasSubstr;

SolutionRecord FixedSolution() {
  SolutionRecord solution{.valid = true,
                          .posSolIndicator = SolutionIndicator::RtkFixed,
                          .tow = 86400 + 45296.7 + 18,
                          .leapSeconds = 18,
                          .latitude = ToRadians(48.117302),
                          .longitude = ToRadians(11.516667),
                          .altitude = 512.345,
                          .speedOverGround = 3,
                          .courseOverGround = ToRadians(54.7),
                          .velU = 0.05,
                          .pDop = 1.9,
                          .hDop = 1,
                          .vDop = 1.6,
                          .tDop = 1.2,
                          .numSvUsed = 9,
                          .posRmsE = 0.01,
                          .posRmsN = 0.02,
                          .posRmsV = 0.03,
                          .baseCorrAge = 1,
                          .baseline = {1, 1, std::sqrt(2.0)},
                          .baselineEast = -1,
                          .baselineNorth = 1,
                          .baselineUp = std::sqrt(2.0),
                          .ambigRatio = 7.5};
  solution.resid[SolutionRecord::kCarrierRmsEntry] = 0.004;
  solution.resid[SolutionRecord::kCodeRmsEntry] = 0.5;
  return solution;
}

/// From "$" up to the checksum, which it tests.
std::string Body(const Sentence& sentence) {
  const std::string_view text = sentence.View().substr(sentence.View().find('$'));
  EXPECT_TRUE(HasValidNmeaChecksum(text) && text.ends_with("\r\n")) << text;
  return std::string(text.substr(0, text.find('*')));
}

TEST(Sentences, CarryAFixedSolution) {
  const SolutionRecord solution = FixedSolution();
  EXPECT_EQ(Body(FormatPosSentence("POS", solution)),
            "$DUROV,POS,3,09,123456.70,4807.03812000,N,01131.00002000,E,512.345,1.0,54.700,10.800,+00.500,1.900,1.000,"
            "1.600,1.200,DED0");
  EXPECT_EQ(Body(FormatGstSentence("GST", solution)), "$GPGST,123456.70,,,,,0.02,0.01,0.03");
  EXPECT_EQ(Body(FormatAttSentence(solution)), "$DUROV,ATT,131714.7,315.00,+45.00,,0.0040,0.0000,0");
  EXPECT_EQ(Body(FormatVecSentence(solution)),
            "$DUROV,VEC,123456.70,2,,0,1,,,09,,,1,1,-1.000,1.000,1.414,0.010,0.020,0.030,0.004,0.500,7.500,");
}

TEST(Sentences, KeepTheirFieldsWithoutASolution) {
  const SolutionRecord none{.tow = 10, .leapSeconds = 14};
  EXPECT_EQ(Body(FormatPosSentence("FST", none)), "$DUROV,FST,0,00,235956.00" + std::string(14, ',') + "DED0");
  EXPECT_EQ(Body(FormatGstSentence("GSF", none)), "$GPGSF,235956.00" + std::string(7, ','));
  EXPECT_EQ(Body(FormatAttSentence(none)), "$DUROV,ATT,10.0,,,,,,");
  EXPECT_EQ(Body(FormatVecSentence(none)), "$DUROV,VEC,235956.00" + std::string(18, ','));
}

TEST(Sentences, SurviveExtremes) {
  SolutionRecord solution = FixedSolution();
  solution.posSolIndicator = SolutionIndicator::RtkFloat;
  solution.latitude = ToRadians(-33.5);
  solution.longitude = ToRadians(-11.99999999999);
  solution.baseline = {0.05, 0, 0};
  EXPECT_THAT(Body(FormatPosSentence("POS", solution)),
              HasSubstr("POS,2,09,123456.70,3330.00000000,S,01200.00000000,W,"));
  EXPECT_EQ(Body(FormatAttSentence(solution)), "$DUROV,ATT,131714.7,,,,0.0040,0.0000,1");

  solution.altitude = solution.baselineUp = 1e300;
  EXPECT_EQ(Body(FormatPosSentence("POS", solution)).size(), 248U);
  EXPECT_EQ(Body(FormatVecSentence(solution)).size(), 250U);
}

TEST(Sentences, OnlyTheApplicationsStreamHasAttitudeAndVector) {
  test::CapturedLog log;
  LogSolutionSentences(log.Log(), SolutionStream::Rtk, FixedSolution());
  LogSolutionSentences(log.Log(), SolutionStream::Application, FixedSolution());
  EXPECT_EQ(log.Text(), "KstTime: 123456.70\n");
  EXPECT_THAT(
      log.Text(LogChannel::RawOutput),
      testing::MatchesRegex("\r\n.DUROV,KST[^$]*.GPGSK[^$]*.DUROV,POS[^$]*.GPGST[^$]*.DUROV,ATT[^$]*.DUROV,VEC[^$]*"));
}

}  // namespace
}  // namespace plotvista::engine
