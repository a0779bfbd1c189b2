#include "wire/text_messages.h"

#include <gtest/gtest.h>

namespace plotvista {
namespace {

TEST(TextMessages, KnownSentencesParseAndEncodeAlike) {
  const std::string zda = "$GPZDA,115942.00,26,12,2026,00,00*6D\r\n";
  EXPECT_EQ(ParseZda(zda)->utc, (CalendarTime{2026, 12, 26, 11, 59, 42}));
  EXPECT_EQ(EncodeTextMessage(*ParseZda(zda)), zda);

  const std::string pos =
      "$DUROV,POS,0,08,115942.00,4916.450000,N,00207.500000,E,+00123.456,,000.0,000.0,+000.0,01.9,01.0,01.6,01.1*"
      "1F\r\n";
  EXPECT_DOUBLE_EQ(ParsePos(pos).longitude, 2.125);
  EXPECT_EQ(EncodeTextMessage(ParsePos(pos)), pos);

  EXPECT_EQ(EncodeTextMessage(ParsePrt("$DUROV,PRT,A,8*59\r\n")), "$DUROV,PRT,A,8*59\r\n");
  EXPECT_EQ(EncodeTextMessage(ParseA2d("$DUROV,A2D,1,0*40\r\n")), "$DUROV,A2D,1,0*40\r\n");
  EXPECT_EQ(EncodeTextMessage(ReceiverMessageType::Ack), "$DUROV,ACK*3F\r\n");
  EXPECT_DOUBLE_EQ(ParseObi("$DUROV,OBI,115942.00,0012.25\r\n").observationRange, 12.25);
}

TEST(TextMessages, PositionsKeepTheirSignsAndMayBeEmpty) {
  const PosMessage pos = ParsePos(EncodeTextMessage(PosMessage{.satelliteCount = 5,
                                                               .latitude = -33.9999999999,
                                                               .longitude = -70.5,
                                                               .altitude = -12.5,
                                                               .speed = 4.7,
                                                               .tdop = 2}));
  EXPECT_DOUBLE_EQ(pos.latitude, -34);
  EXPECT_DOUBLE_EQ(pos.longitude, -70.5);
  EXPECT_DOUBLE_EQ(pos.altitude, -12.5);
  EXPECT_DOUBLE_EQ(pos.speed, 4.7);
  EXPECT_DOUBLE_EQ(pos.tdop, 2);
  EXPECT_FALSE(ParsePos(EncodeTextMessage(PosMessage{.satelliteCount = 2})).HasPosition());
  EXPECT_FALSE(ParsePos("$DUROV,POS").HasPosition());
}

TEST(TextMessages, ImpossibleDatesAreRefused) {
  for (const char* fields : {"115942.00,26,13,2026", "115942.00,29,02,2026", "245942.00,26,12,2026", ",,,", ""}) {
    EXPECT_FALSE(ParseZda(std::string("$GPZDA,") + fields)) << fields;
  }
}

TEST(TextMessages, AlmanacFieldsAreScaledAndSigned) {
  const std::string fields = "31,02,07,2450,3F,4000,4E,F000,FD00,A10C00,C00000,400000,800000,7FF,001";
  const std::string sentence = EncodeTextMessage(ReceiverMessageType::Alm, fields);
  const AlmMessage alm = ParseAlm(sentence);
  EXPECT_EQ(alm.prn, 7);
  EXPECT_EQ(alm.health, 63);
  EXPECT_EQ(alm.eccentricity, 1.0 / 128);
  EXPECT_EQ(alm.referenceTime, 319488);
  EXPECT_DOUBLE_EQ(alm.inclination, 0.3 - 1.0 / 128);
  EXPECT_EQ(alm.sqrtA, 5153.5);
  EXPECT_EQ(alm.omega, -0.5);
  EXPECT_EQ(alm.omega0, 0.5);
  EXPECT_EQ(alm.m0, -1);
  EXPECT_EQ(EncodeTextMessage(alm), sentence);
}

TEST(TextMessages, SbasRecordsAreChecked) {
  EXPECT_EQ(ParseSbaInf("2,120,x,y,126"), (SbaInfMessage{2, {120, 126}}));
  EXPECT_EQ(ParseSbaInf("1,33*00"), (SbaInfMessage{1, {120}}));
  for (const char* record : {"3,120,,,121,,,122", "2,120", "1,139", ""}) EXPECT_FALSE(ParseSbaInf(record)) << record;

  SbaDatMessage dat{129, 35999, 26, {0x53, 0x69}};
  dat.bits.back() = 0xC0;
  const std::string message = EncodeTextMessage(dat);
  EXPECT_EQ(ParseSbaDat(*SbaDatRecord(message)), dat);
  EXPECT_FALSE(SbaInfRecord(message));

  const std::string bits(63, 'A');
  EXPECT_TRUE(ParseSbaDat("129,095959,2,0," + bits));
  for (const std::string& record : {"129,095959,2,1," + bits, "129,095959,64,0," + bits, "139,095959,2,0," + bits,
                                    "129,095959,2,0," + bits.substr(1), "129,095959,2,0,G" + bits}) {
    EXPECT_FALSE(ParseSbaDat(record)) << record;
  }
}

}  // namespace
}  // namespace plotvista
