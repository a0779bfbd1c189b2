#include <gtest/gtest.h>

#include "base/text.h"
#include "engine/corrections/rtcm3/message_reader.h"
#include "tests/engine/corrections/decoding.h"
#include "tests/support/rtcm/rtcm_streams.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"

namespace plotvista::engine {
namespace {

using namespace test;

constexpr Vector3 kStation{-3869297.5138, 3436571.3345, 3717369.3757};
constexpr double kRinexRounding = 0.00051;

Bytes Stream(const std::string& name) { return ReadBytes(FieldDataPath("gnss/streams/" + name)); }

std::vector<ByteSpan> FramesOf(ByteSpan bytes) {
  std::vector<ByteSpan> frames;
  while (const auto frame = RTCM30Transport::FrameAt(bytes)) {
    const bool isFrame = RTCM30Transport::HasCorrectCrc(*frame) && frame->front() == RTCM30Transport::kPreamble;
    if (isFrame) frames.push_back(*frame);
    bytes = bytes.subspan(isFrame ? frame->size() : 1);
  }
  return frames;
}

void ExpectAsJudged(const Rtcm3Observations& message, const JudgedEpoch& judged) {
  for (const Rtcm3Satellite& satellite : message.satellites) {
    const bool sbas = satellite.id >= rtcm3::kFirstSbasId;
    const char system = message.IsGlonass() ? 'R' : sbas ? 'S' : 'G';
    const auto& values = judged.satellites.at(Format("%c%02d", system, satellite.id - (sbas ? 20 : 0)));
    const double code = *satellite.pseudorange + satellite.lightMilliseconds * kMetresPerMillisecond;
    const auto cycles = [&](const Rtcm3Signal& signal, Band band) {
      const double frequency =
          message.IsGlonass() ? GlonassFrequency(band, satellite.frequencyChannel - 7) : GpsFrequency(band);
      const auto difference = signal.phaserangeMinusPseudorange;
      return difference ? (code + *difference) * frequency / kSpeedOfLight : 0;
    };
    const auto l2Code = satellite.l2MinusL1Pseudorange;
    const double ours[] = {code,
                           cycles(satellite.l1, Band::L1),
                           satellite.l1.cnr,
                           l2Code ? code + *l2Code : 0,
                           cycles(satellite.l2, Band::L2),
                           satellite.l2.cnr};
    for (int i = 0; i < (sbas ? 3 : 6); ++i) {
      ASSERT_NEAR(ours[i], values[i].value, kRinexRounding) << system << satellite.id << ", value " << i;
    }
  }
}

TEST(RealStreams, Rtcm3GivesTheValuesOfConvbin) {
  REQUIRE_FIELD_DATA("gnss/streams");
  const Bytes bytes = Stream("base-2009-12-18.rtcm3");
  const auto judged = JudgeWithConvbin(bytes, "rtcm3");
  ASSERT_EQ(judged.size(), 186u);

  // Every 1004 announces a 1012, which ends the epoch.
  const auto decoded = DecodeRtcm3(bytes);
  const auto gps = decoded.All<Rtcm3Observations>();
  ASSERT_EQ(gps.size(), judged.size());
  for (std::size_t i = 0; i < gps.size(); ++i) {
    EXPECT_EQ(gps[i].timeMs, judged[i].secondsOfWeek * 1000);
    EXPECT_EQ(std::ssize(gps[i].satellites),
              std::ranges::count_if(judged[i].satellites, [](const auto& entry) { return entry.first[0] != 'R'; }));
    ASSERT_NO_FATAL_FAILURE(ExpectAsJudged(gps[i], judged[i]));
  }
  EXPECT_LT(Distance(decoded.All<Rtcm3Station>().at(0).position, kStation), 1e-6);

  std::size_t glonassEpochs = 0;
  for (const ByteSpan frame : FramesOf(bytes)) {
    const auto message = ReadRtcm3Message(RTCM30Transport::BodyOf(frame));
    if (!message || MessageNumber(*message) != rtcm3::kGlonassL1L2Extended) continue;
    ASSERT_NO_FATAL_FAILURE(ExpectAsJudged(std::get<Rtcm3Observations>(*message), judged.at(glonassEpochs++)));
  }
  EXPECT_EQ(glonassEpochs, judged.size());
}

TEST(RealStreams, Rtcm3EnteredAtAnyByteLosesNoWholeEpoch) {
  REQUIRE_FIELD_DATA("gnss/streams");
  Bytes bytes = Stream("base-2009-12-18.rtcm3");
  bytes.resize(4000);
  std::vector<std::size_t> starts;
  for (const ByteSpan frame : FramesOf(bytes)) {
    if (BitReader(RTCM30Transport::BodyOf(frame)).Unsigned(12) == 1004) starts.push_back(frame.data() - bytes.data());
  }
  for (std::size_t offset = 0; offset < 1000; ++offset) {
    const auto whole = std::ranges::count_if(starts, [&](std::size_t start) { return start >= offset; });
    ASSERT_EQ(std::ssize(DecodeRtcm3(ByteSpan(bytes).subspan(offset), 1 + offset).epochs), whole) << offset;
  }
}

TEST(RealStreams, ModernMessagesGiveNothingAndDisturbNothing) {
  REQUIRE_FIELD_DATA("gnss/streams");
  const Bytes modern = Stream("msm-only-2012-10-14.rtcm3");
  const auto alone = DecodeRtcm3(modern);
  EXPECT_TRUE(alone.epochs.empty());
  EXPECT_EQ(alone.formatFailures, 0);

  // Between the frames of the old stream: a modern frame, every fifth one damaged, and an empty frame.
  const Bytes old = Stream("base-2009-12-18.rtcm3");
  const auto extra = FramesOf(modern);
  std::vector<Bytes> parts;
  std::size_t next = 0;
  for (const ByteSpan frame : FramesOf(old)) {
    Bytes& inserted = parts.emplace_back(extra.at(next).begin(), extra.at(next).end());
    if (++next % 5 == 0) inserted[next % inserted.size()] ^= 0x10;
    parts.push_back(Rtcm3Frame(Bytes{}));
    parts.emplace_back(frame.begin(), frame.end());
  }
  parts.emplace_back(1029, 0);  // Lets a false length run out.
  const auto mixed = DecodeRtcm3(Join(parts));
  EXPECT_EQ(mixed.All<Rtcm3Observations>().size(), 186u);
  EXPECT_EQ(mixed.formatFailures, 0);
}

template <typename Record>
const JudgedEpoch& EpochOf(const Record& record, const std::vector<JudgedEpoch>& judged) {
  const auto found = std::ranges::find_if(judged, [&](const JudgedEpoch& epoch) {
    return std::abs(std::fmod(epoch.secondsOfWeek, 3600) - record.header.zCount - record.timeOfMeasurement) < 1e-4;
  });
  return judged.at(found - judged.begin());
}

TEST(RealStreams, Rtcm23GivesTheValuesOfConvbin) {
  REQUIRE_FIELD_DATA("gnss/streams");
  const Bytes bytes = Stream("base-2009-12-18.rtcm2");
  const auto judged = JudgeWithConvbin(bytes, "rtcm2");
  const auto decoded = DecodeRtcm23(bytes);
  const auto phases = decoded.All<Rtcm23CarrierPhases>();
  const auto ranges = decoded.All<Rtcm23Pseudoranges>();
  ASSERT_EQ(judged.size(), 186u);
  ASSERT_GE(phases.size(), 185u);
  ASSERT_EQ(ranges.size(), phases.size());

  for (std::size_t i = 0; i < phases.size(); ++i) {
    const auto& satellites = EpochOf(phases[i], judged).satellites;
    const auto count = std::ranges::count_if(satellites, [](const auto& entry) { return entry.first[0] == 'G'; });
    ASSERT_EQ(std::ssize(phases[i].satellites), count);
    ASSERT_EQ(std::ssize(ranges[i].satellites), count);
    for (const auto& entry : ranges[i].satellites) {
      ASSERT_NEAR(entry.pseudorange, satellites.at(Format("G%02d", entry.signal.id))[0].value, kRinexRounding);
    }
    for (const auto& entry : phases[i].satellites) {
      ASSERT_NEAR(-entry.phase, satellites.at(Format("G%02d", entry.signal.id))[1].value, kRinexRounding);
    }
  }

  // The station sent the same coordinate in RTCM 3, to 0.1 mm.
  const Vector3 coarse = decoded.All<Rtcm23Station>().at(0).position;
  EXPECT_LT(Distance(coarse + decoded.All<Rtcm23StationOffsets>().at(0).l1Offset, kStation), 0.0002);
  EXPECT_GE(decoded.All<Rtcm23Corrections>().size(), 185u);
}

TEST(RealStreams, Rtcm23EnteredAtAnyByteLosesNoWholeEpoch) {
  REQUIRE_FIELD_DATA("gnss/streams");
  const Bytes bytes = Stream("base-2009-12-18.rtcm2");
  const ByteSpan piece = ByteSpan(bytes).subspan(20000, 4000);
  const auto all = DecodeRtcm23(piece).All<Rtcm23Pseudoranges>();
  ASSERT_GE(all.size(), 4u);
  // An epoch takes about 810 bytes, so these starts cut into one at most.
  for (std::size_t offset = 1; offset < 600; ++offset) {
    const auto later = DecodeRtcm23(piece.subspan(offset), offset).All<Rtcm23Pseudoranges>();
    ASSERT_GE(later.size(), all.size() - 1) << offset;
    ASSERT_EQ(later.back().satellites.back().pseudorange, all.back().satellites.back().pseudorange) << offset;
  }
}

TEST(RealStreams, NeitherDecoderTakesTheOtherStandard) {
  REQUIRE_FIELD_DATA("gnss/streams");
  EXPECT_TRUE(DecodeRtcm3(Stream("base-2009-12-18.rtcm2")).epochs.empty());
  EXPECT_TRUE(DecodeRtcm23(Stream("base-2009-12-18.rtcm3")).epochs.empty());
}

}  // namespace
}  // namespace plotvista::engine
