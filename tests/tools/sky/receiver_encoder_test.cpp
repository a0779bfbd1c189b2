#include "tools/sky/receiver_encoder.h"

#include <gtest/gtest.h>

#include <map>

#include "tools/sky/simulated_sky.h"

namespace plotvista::sky {
namespace {

using namespace std::chrono_literals;

const Ecef kPlace = PlaceAt(43.7384, 7.4246, 90);

std::vector<EpochMessages> Compose(const Recording& recording) {
  ReceiverEncoder encoder;
  std::vector<EpochMessages> all;
  for (const Epoch& epoch : recording.epochs) {
    all.push_back(encoder.Compose(epoch, recording.navigation, recording.sbasMessages));
  }
  return all;
}

TEST(ReceiverEncoder, AnEpochHasTheReceiversUnits) {
  const Recording recording = SimulatedSky{.start = kSaturdayNoon + 7s}.Record({CircleAround(kPlace, 1e4, 10)}, 1);
  const EpochMessages messages = Compose(recording)[0];
  EXPECT_EQ(messages.zda->utc, (CalendarTime{2026, 12, 26, 11, 59, 49}));
  EXPECT_NEAR(messages.pos->speed, 36, 0.01);
  EXPECT_NEAR(messages.pos->course, 90, 0.1);
  EXPECT_EQ(messages.pbn->millisecondsOfWeek, 561607000);
  EXPECT_EQ(messages.ion->leapSeconds, 18);

  const std::vector<Observation>& observations = recording.epochs[0].observations;
  ASSERT_EQ(messages.mca.size(), observations.size());
  for (std::size_t i = 0; i < observations.size(); ++i) {
    const auto& [header, signal] = messages.mca[i];
    EXPECT_EQ(header.sequenceTag, 140);
    EXPECT_EQ(header.remaining, observations.size() - 1 - i);
    EXPECT_EQ(header.channel, i + 1);
    EXPECT_DOUBLE_EQ(signal.rawRange * 299792458, observations[i].l1.code);
    EXPECT_EQ(signal.fullPhase, observations[i].l1.phase);
    EXPECT_NEAR(38 + 12 * std::sin(ToRadians(header.elevation)), signal.signalToNoise, 0.7);

    const auto snv = std::ranges::find(messages.snv, header.satellite, &SnvMessage::Prn);
    ASSERT_NE(snv, messages.snv.end());
    EXPECT_EQ(std::tuple(snv->week, snv->timeOfWeek, snv->toe), std::tuple(2450, 561607, 561600));
    EXPECT_NEAR(snv->i0, 55.0 / 180, 0.003);
  }
}

TEST(ReceiverEncoder, LockRestartsAtFlagsAndLongGapsButNotInTheFirstEpochOrAfterAShortGap) {
  Recording recording = SimulatedSky().Record({StandAt(kPlace)}, 29);
  const auto signal = [&](int second) -> Signal& { return recording.epochs[second].observations[0].l1; };
  signal(0).lossOfLock = signal(2).lossOfLock = true;
  signal(4).phase = 0;
  signal(9).code = 0;
  signal(28).halfCycleOpen = true;
  recording.epochs.erase(recording.epochs.begin() + 11, recording.epochs.begin() + 27);
  recording.epochs.erase(recording.epochs.begin() + 7, recording.epochs.begin() + 9);

  const std::map<int, std::string> marks = {{0, " "}, {0x80, "! "}, {0x04, "? "}};
  std::string history;
  for (const EpochMessages& messages : Compose(recording)) {
    const SignalMeasurement& sent = messages.mca[0].signal;
    history += std::to_string(sent.smoothing.count) + marks.at(sent.warning.ToBits());
  }
  EXPECT_EQ(history, "255 255 0! 1 0 0! 1 4 5 0! 1? ");
}

TEST(ReceiverEncoder, EphemeridesGoOutWhenTheyChangeAndOnceAMinute) {
  const auto all = Compose(SimulatedSky{.start = kEphemerisChange - 20s}.Record({StandAt(kPlace)}, 7, 10s));
  std::string sent;
  for (const EpochMessages& messages : all) sent += messages.snv.size() >= messages.mca.size() ? 'E' : '-';
  EXPECT_EQ(sent, "E-E---E");
  EXPECT_EQ(all[2].snv[0].toe, all[0].snv[0].toe + 7200);
}

TEST(ReceiverEncoder, TheHighestFourteenKeepTheirChannels) {
  Station station{.track = StandAt(kPlace), .elevationMask = ToRadians(-25)};
  const SimulatedSky sky;
  ASSERT_GT(sky.Observe(station, sky.start).observations.size(), 15u);
  const std::vector<McaMessage> first = Compose(sky.Record(station, 1))[0].mca;
  station.faults.outages = {{first[0].header.satellite, 1s}};
  const std::vector<McaMessage> second = Compose(sky.Record(station, 2))[1].mca;
  ASSERT_EQ(second.size(), 14u);
  for (const McaMessage& message : second) {
    const auto before = std::ranges::find(first, message.header.satellite, [](auto& m) { return m.header.satellite; });
    EXPECT_EQ(message.header.channel, before == first.end() ? 1 : before->header.channel);
    if (before == first.end()) {
      EXPECT_EQ(message.header.elevation, 0);
    }
  }
}

TEST(ReceiverEncoder, ThreeSatellitesGiveNoPosition) {
  Recording recording = SimulatedSky().Record({StandAt(kPlace)}, 1);
  recording.epochs[0].observations.resize(3);
  const EpochMessages messages = Compose(recording)[0];
  EXPECT_FALSE(messages.pos->HasPosition());
  EXPECT_EQ(messages.pbn->position[0], 0);
}

TEST(ReceiverEncoder, SbasMessagesFollowTheirEpochOnce) {
  Recording recording = SimulatedSky().Record({StandAt(kPlace)}, 3);
  for (const int prn : {123, 136, 120}) {
    recording.sbasMessages.push_back(MakeSbasMessage(kSaturdayNoon + 1s, prn, Bytes{0x53, 26 << 2}));
  }
  const auto all = Compose(recording);
  EXPECT_TRUE(all[0].sbaDat.empty() && all[2].sbaDat.empty());
  EXPECT_EQ(all[1].sbaInf, (SbaInfMessage{2, {123, 136}}));
  ASSERT_EQ(all[1].sbaDat.size(), 2u);
  EXPECT_EQ(all[1].sbaDat[0], (SbaDatMessage{123, 43183, 26, recording.sbasMessages[0].bits}));
}

}  // namespace
}  // namespace plotvista::sky
