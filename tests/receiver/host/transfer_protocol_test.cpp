#include <gmock/gmock.h>

#include <random>

#include "base/angles.h"
#include "base/text.h"
#include "core/editing/waypoint_editing.h"
#include "core/navigate/clear_memory.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/memory_file.h"
#include "core/store/route_store.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_store.h"
#include "receiver/host/route_sentences.h"
#include "receiver/host/track_sentences.h"
#include "receiver/host/transfer_sentence.h"
#include "receiver/host/waypoint_sentences.h"
#include "receiver/stores/almanac_store.h"
#include "tests/receiver/host/host_fixture.h"
#include "tests/support/maps/test_maps.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::MatchesRegex;

const std::string kVersion = "$PQVWVER,119,VER 2 14,Qantrel3";
const double kHalfAThousandthOfAMinute = ToRadians(0.0005 / 60);

std::string AcknowledgementOf(const std::string& sentence) {
  return Format("$PQVWCSM,%02X", ComputeNmeaChecksum(sentence));
}

WaypointRecord Waypoint(std::string_view name) { return GetWaypoint(FindWaypointByName(name).value()).value(); }

Lines NamesOnRoute(int route) {
  Lines names;
  for (const RoutePointRef point : GetRoute(route).value_or(RouteRecord{}).points) {
    names.emplace_back(GetWaypointName(point.slot)->View());
  }
  return names;
}

class HostLinkThreads : public HostFixture {
 protected:
  /// With the handshake on; up to "END".
  Lines Download(const std::string& command) {
    Say(command);
    EXPECT_EQ(Hear(), AcknowledgementOf(command));
    Lines lines;
    for (std::string line = Hear(); line != kEnd && !line.empty(); line = Hear()) {
      lines.push_back(line);
      Say(AcknowledgementOf(line));
    }
    return lines;
  }

  void Upload(const Lines& sentences) {
    for (const std::string& sentence : sentences) ASSERT_THAT(Ask(sentence), ElementsAre(AcknowledgementOf(sentence)));
  }
};

TEST_F(HostLinkThreads, WaypointsRoutesAndTrackMakeTheRoundTrip) {
  std::vector<int> slots;
  for (int i = 0; i < kMaxRoutePoints; ++i) {
    const std::string name = i == 0 ? "A,*$\xC9 B" : Format("WPT%03d", i);
    slots.push_back(
        *AddWaypoint({WaypointName(name), i, Degrees(-33.9 + 2.1 * i, 179.5 - 11.3 * i), 100.4F * i - 150}));
    AppendTrackPoint(
        {.position = Degrees(-0.01 + 0.0007 * i, -70), .height = 3.3F * i - 20, .time = {2449, 604700.25 + i}});
  }
  AppendTrackPoint({.position = GetTrackPoints().back().Position(), .time = {2450, 10000}});  // Of a stop, its end
  SetWaypointLongName(slots[0], "Caf\xE9, 2nd floor");
  AddTestRoute(11, slots);
  AddTestRoute(2, {slots[3], slots[0]});
  ReverseRoute(2);
  std::vector<WaypointRecord> waypoints;
  for (const int slot : slots) waypoints.push_back(*GetWaypoint(slot));
  const Lines longRoute = NamesOnRoute(11);
  const std::vector<TrackPoint> track = GetTrackPoints();

  EXPECT_THAT(Ask("$PQVWCMD,HANDON"), IsEmpty());
  const Lines saved[] = {Download("$PQVWCMD,WAYPOINT"), Download("$PQVWCMD,ROUTE"), Download("$PQVWCMD,TRACK,2")};
  EXPECT_EQ(saved[0][1], "$PQVWWPL,3148.000,S,16812.000,E,-000050,M,WPT001,,b");
  EXPECT_EQ(saved[1].back(), "$PQVWRTE,16,16,c,12,WPT030,a,,");
  EXPECT_EQ(saved[2][0], "$PQVWTRK,0000.600,S,07000.000,W,-0020,M,235802.25,A,,191226");
  EXPECT_THAT(Download("$PQVWCMD,DELETE,WAYPOINT"), IsEmpty());
  EXPECT_THAT(Download("$PQVWCMD,DELETE,TRACK"), IsEmpty());
  ASSERT_EQ(CountUserWaypoints() + CountRoutesInUse() + GetTrackExtent().count, 0);

  for (const Lines& sentences : saved) Upload(sentences);
  for (const WaypointRecord& before : waypoints) {
    const WaypointRecord after = Waypoint(before.name);
    EXPECT_NEAR(after.position.latitude, before.position.latitude, kHalfAThousandthOfAMinute);
    EXPECT_NEAR(after.position.longitude, before.position.longitude, kHalfAThousandthOfAMinute);
    EXPECT_NEAR(after.altitude, before.altitude, 0.5);
    EXPECT_EQ(after.symbol, before.symbol);
  }
  EXPECT_EQ(GetWaypointLongName(*FindWaypointByName(waypoints[0].name)), "Caf\xE9, 2nd floor");
  EXPECT_EQ(NamesOnRoute(11), longRoute);
  EXPECT_THAT(NamesOnRoute(2), ElementsAre(longRoute[0], "WPT003"));
  const std::vector<TrackPoint> trackAfter = GetTrackPoints();
  ASSERT_EQ(trackAfter.size(), track.size());
  for (std::size_t i = 0; i < track.size(); ++i) {
    EXPECT_LT(ComputeDistanceBearing(trackAfter[i].Position(), track[i].Position()).length, 1);
    EXPECT_NEAR(trackAfter[i].height, track[i].height, 0.5);
    EXPECT_NEAR(trackAfter[i].time - track[i].time, 0, 0.005);
  }
}

TEST_F(HostLinkThreads, WhatAHostChangesIsSavedOnceItPauses) {
  const auto isSaved = [this] {
    return exists(PathOf("MEMORY.DAT")) && ReadText(PathOf("MEMORY.DAT")).find("GATE") != std::string::npos;
  };
  Ask("$PQVWWPL,4916.450,N,00207.500,E,0000123,M,HOME,,a");
  Ask("$PQVWWPL,4916.450,N,00207.500,E,0000123,M,GATE,,a");
  Advance(std::chrono::seconds(3));
  EXPECT_TRUE(Eventually(isSaved));
  Ask("$PQVWCMD,DELETE,WAYPOINTS");
  Advance(std::chrono::seconds(3));
  EXPECT_TRUE(Eventually([&] { return !isSaved(); }));
}

TEST_F(HostLinkThreads, SaysWhenWhatAHostChangesCannotBeSaved) {
  AddTestRoute(4, {AddTestWaypoint("HOME", Degrees(49, 2)), AddTestWaypoint("WORK", Degrees(49.1, 2))});
  AddTestWaypoint("SHOP", Degrees(49.2, 2));
  WriteContainer("WORLD.VXB", SmallestBaseMap());
  FillVolume(Volume::Internal);
  for (const char* change : {"$PQVWWPL,4916.450,N,00207.500,E,0000123,M,GATE,,a", "$PQVWRTE,1,1,c,6,HOME,,WORK,",
                             "$PQVWTRK,4916.450,N,00207.500,E,00001,M,115942.00,A", "$PQVWDWP,SHOP", "$PQVWDRT,4",
                             "$PQVWCMD,DEL,TRA", "$PQVWCMD,MAP,10WORLD.VXB"}) {
    EXPECT_THAT(Ask(change), ElementsAre(kUnable)) << change;
  }
  EXPECT_THAT(Ask("$DIRAD,EXIT"), ElementsAre("$DUROV,NAK"));
  EXPECT_EQ(restarts_ + exits_, 0);
  EXPECT_EQ(ReadSettings(setting::BaseMapName), kDefaultBaseMapName);

  FillVolume(Volume::Internal, 1'000'000);
  EXPECT_THAT(Ask("$PQVWWPL,4916.450,N,00207.500,E,0000123,M,GATE,,a"), IsEmpty());
  EXPECT_THAT(ReadText(PathOf(kMemoryFileName)), testing::HasSubstr("GATE"));
}

TEST_F(HostLinkThreads, SaysWhenALongNameDidNotFit) {
  for (int i = 0; i < kLongNameCount; ++i) {
    SetWaypointLongName(AddTestWaypoint(Format("W%04d", i), Degrees(1, i * 0.1)), "Long");
  }
  EXPECT_THAT(Ask("$PQVWWPL,4916.450,N,00207.500,E,0000123,M,GATE,Garden gate,a"), testing::Contains(kUnable));
  EXPECT_TRUE(FindWaypointByName("GATE"));
}

TEST_F(HostLinkThreads, TakesAFullTableInOneBurstAndRefusesOneMore) {
  std::string burst;
  for (int i = 0; i <= kUserWaypointCount; ++i) {
    burst += WithChecksum(Format("$PQVWWPL,4916.%03d,N,00207.500,E,0000100,M,P%04d,,a", i % 1000, i));
  }
  Write(burst);
  EXPECT_THAT(HearAll(), ElementsAre(kUnable));
  EXPECT_EQ(CountUserWaypoints(), kUserWaypointCount);
}

TEST_F(HostLinkThreads, ResendsUntilAcknowledgedAndGivesUpAfterFiveAttempts) {
  AddTestRoute(0, {AddTestWaypoint("HOME", Degrees(49, 2)), AddTestWaypoint("WORK", Degrees(49.1, 2)),
                   AddTestWaypoint("SHOP", Degrees(49.2, 2))});
  Ask("$PQVWCMD,HANDON");
  Say("$PQVWCMD,ROUTE");
  Hear();
  const std::string first = Hear();
  Say("$PQVWCSM,00");
  EXPECT_EQ(Hear(), first);
  Say(AcknowledgementOf(first));

  const Duration start = Time().Now();
  std::string heard;
  ASSERT_TRUE(AdvanceUntil(
      [&] {
        std::uint8_t buffer[256];
        heard += AsText({buffer, cable_->Read(buffer, {})});
        return heard.ends_with(WithChecksum(kUnable));
      },
      Milliseconds(500)));
  EXPECT_EQ(Split(heard, '\n').size(), 5 + 2);
  EXPECT_GE(Time().Now() - start, std::chrono::seconds(26));
}

TEST_F(HostLinkThreads, ChecksumsInBothFormsPassAndADamagedSentenceIsAnsweredWithAnother) {
  const std::string query = "$PQVWCMD,VERSION";
  const int plain = ComputeNmeaChecksum(query);
  Ask("$PQVWCMD,HANDON");
  Write(query + Format("*%02X\r\n", plain ^ '$'));
  EXPECT_THAT(HearAll(), ElementsAre(Format("$PQVWCSM,%02X", plain ^ '$'), kVersion));
  Write(query + Format("*%02X\r\n", plain ^ 1));
  EXPECT_THAT(HearAll(), ElementsAre(Format("$PQVWCSM,%02X", plain ^ '$')));
  Write(WithChecksum("$GPGGA,1,2") + query + Format(",%02X\r\n", ComputeNmeaChecksum("$GPGGA,1,2")));
  EXPECT_THAT(HearAll(), IsEmpty());
  EXPECT_THAT(Ask("$PQVWCMD,HANDOFF"), ElementsAre(AcknowledgementOf("$PQVWCMD,HANDOFF")));
  EXPECT_THAT(Ask(query), ElementsAre(kVersion));
}

TEST_F(HostLinkThreads, SurvivesNoiseOverlongLinesAndUnplugging) {
  std::mt19937 random(5);
  std::string noise(20000, 0);
  for (char& c : noise) c = static_cast<char>(random());

  // Noise on one port does not break a sentence on another.
  const std::string query = WithChecksum("$PQVWCMD,VERSION");
  Write(query.substr(0, 8));
  otherCable_.Write(AsBytes(noise));
  Write(query.substr(8));
  EXPECT_EQ(Hear(), kVersion);

  // Nor does it take along the sentence behind it, as when corrections arrive on the same port.
  Write(std::string("\xD3\0\x13\r$\x3E\xD0", 7) + query);
  EXPECT_EQ(Hear(), kVersion);

  Say("$PQVWCMD,VERSION," + std::string(600, 'x'));
  EXPECT_THAT(Ask("$PQVWCMD,VERSION"), ElementsAre(kVersion));

  // Sound sentences with senseless fields.
  const char* const starts[] = {"$PQVWWPL",          "$PQVWRTE",     "$PQVWTRK",  "$PQVWDRT",   "$PQVWDWP",
                                "$PQVWCMD,FIL,INFO", "$PQVWCMD,MAP", "$PQVWCMD",  "$DIRAD,KPI", "$DIRAD,RT3,POS",
                                "$DIRAD,CPD,BAR",    "$DIRAD,RCI",   "$PQZXB,DSE"};
  const char* const values[] = {"",
                                "1",
                                "2",
                                "c",
                                "N",
                                "-1",
                                "4916.45",
                                "99999999999999",
                                "1e308",
                                "nan",
                                "\x1B",
                                "\x1B"
                                "00"};
  for (int i = 0; i < 1000; ++i) {
    std::string sentence = starts[random() % std::size(starts)];
    for (auto count = random() % 11; count > 0; --count)
      sentence.append(",").append(values[random() % std::size(values)]);
    Say(sentence);
    if (i % 50 == 49) HearAll();
  }

  Write("$PQVWCMD,VER");
  cable_.reset();
  cable_.emplace(PlugIn("COM1:"));
  ASSERT_TRUE(AdvanceUntil([&] {
    Write(query);
    std::uint8_t first[1];
    return cable_->Read(first, Milliseconds(5)) == 1;
  }));
  EXPECT_EQ("$" + ReadUntil(*cable_), WithChecksum(kVersion));
}

TEST_F(HostLinkThreads, DeletesWhatIsNamedAndNothingElse) {
  const int home = AddTestWaypoint("HOME", Degrees(49, 2));
  AddTestRoute(4, {home, AddTestWaypoint("WORK", Degrees(49.1, 2))});
  const int found = AddTestWaypoint("Mill Rd", Degrees(49, 2.1));
  AddTestWaypoint("0000", Degrees(49, 2.2));
  ASSERT_TRUE(BuildRoute(3, std::vector<RoutePointRef>{{home}, {found, RoutePointKind::Found}}));
  for (const char* refused : {"$PQVWDWP,HOME", "$PQVWDWP,Mill Rd", "$PQVWDWP,HOM", "$PQVWDWP,", "$PQVWDRT,5",
                              "$PQVWDRT,", "$PQVWCMD,DEL,XYZ"}) {
    EXPECT_THAT(Ask(refused), ElementsAre(kUnable)) << refused;
  }
  for (const char* taken : {"$PQVWDRT,4", "$PQVWDRT,3", "$PQVWDWP,HOME"}) EXPECT_THAT(Ask(taken), IsEmpty()) << taken;
  EXPECT_FALSE(GetWaypoint(home));
  EXPECT_EQ(CountUserWaypoints(), 3);

  DeliverFix(Degrees(49, 2));
  EXPECT_THAT(Ask("$PQVWCMD,DEL,FIX"), ElementsAre(kEnd));
  EXPECT_FALSE(GetRecentFix(0));

  ASSERT_TRUE(SaveMemoryFile());
  EXPECT_THAT(Ask("$PQVWCMD,DEL,ALL"), ElementsAre(kEnd));
  EXPECT_EQ(exits_, 1);
  EXPECT_TRUE(SaveMemoryFile());
  EXPECT_FALSE(std::filesystem::exists(PathOf(kMemoryFileName)));
}

TEST_F(HostLinkThreads, ChangesTheLine) {
  EXPECT_THAT(Ask("$PQVWCMD,BAUD,57600"), IsEmpty());
  EXPECT_THAT(Ask("$PQVWCMD,BAUD,38400"), ElementsAre(kUnable));
  EXPECT_EQ(cable_->BaudRate(), 57600);
  EXPECT_EQ(ReadSettings(setting::LinkBaudCode), 4);
  Ask("$PQVWCMD,NMEAON");
  EXPECT_EQ(ReadSettings(setting::LinkProtocol), LinkProtocol::Nmea);
  Ask("$PQVWCMD,NMEAOFF");
  EXPECT_EQ(ReadSettings(setting::LinkProtocol), LinkProtocol::Off);
}

TEST_F(HostLinkThreads, SendsBackTheAlmanacThatTheReceiverGave) {
  const std::string orbit = "2450,00,441D,4E,16BE,FD5E,A10C9F,4A2DA4,E86E81,58CBE1";
  StoreAlmanacRecord(*ToAlmanacRecord(ParseAlm("$GPALM,32,1,01," + orbit + ",0A4,001")), 1);
  const Lines almanac = Ask("$PQVWCMD,ALM");
  ASSERT_EQ(almanac.size(), 32U);
  ASSERT_THAT(almanac[0], MatchesRegex(".PQVWALM,32,1,01,2450,00,.*,000,000"));
  const auto sent = Split(almanac[0], ',');
  const auto given = Split(orbit, ',');
  for (std::size_t i = 2; i < given.size(); ++i) {
    EXPECT_EQ(sent[i + 4].size(), given[i].size());
    EXPECT_NEAR(std::stoi(std::string(sent[i + 4]), nullptr, 16), std::stoi(std::string(given[i]), nullptr, 16), 2)
        << i;
  }
}

TEST_F(HostLinkThreads, ReportsAndChoosesMaps) {
  EXPECT_THAT(Ask("$PQVWCMD,MPH"), ElementsAre("$PQVWMPH,,,,,,,,"));
  EXPECT_THAT(Ask("$PQVWCMD,FREE"), ElementsAre("$PQVWFRE,0,0"));
  EXPECT_THAT(Ask("$PQVWCMD,MEM"), ElementsAre(MatchesRegex(".PQVWMEM,-1,[0-9]+,[0-9]+,-1")));

  WriteContainer("WORLD.VXB", SmallestBaseMap());
  WriteText(PathOf("JUNK.VXB"), "not a map");
  poller_.reset();  // The maps change only while no port is served.
  maps_.Set(ContainerSlot::Base, MapContainer::Open(std::move(*OpenFileOnVolume("WORLD.VXB", Volume::Internal))));
  mapGroups_ = {{"World", "1.0"}, {"North", "2.5"}, {"South", "2.6"}};
  FillVolume(Volume::Internal, 500'000);
  StartServing();
  const std::string size = std::to_string(std::filesystem::file_size(PathOf("WORLD.VXB")));
  EXPECT_THAT(Ask("$PQVWCMD,MPH"), ElementsAre("$PQVWMPH,1,500000,World,1.0," + size + ",North;South,2.5,0"));
  EXPECT_THAT(Ask("$PQVWCMD,FREE"), ElementsAre("$PQVWFRE,0,500000"));

  for (const char* refused : {"10JUNK.VXB", "10NONE.VXB", "12WORLD.VXB", "30WORLD.VXB", "10../WORLD.VXB", "1"}) {
    Ask(std::string("$PQVWCMD,MAP,") + refused);
  }
  EXPECT_EQ(restarts_, 0);
  EXPECT_THAT(Ask("$PQVWCMD,MAP,10WORLD.VXB"), IsEmpty());
  EXPECT_EQ(restarts_, 1);
  EXPECT_EQ(ReadSettings(setting::BaseMapName), "WORLD.VXB");
}

// The parsers on their own, as a job's waypoint file uses them.
class UploadSentences : public testing::Test, protected TestCore {};

TEST_F(UploadSentences, WaypointsAreCheckedAndTheirNamesNormalised) {
  for (const char* refused :
       {"9000.001,N,00207.500,E,0,M,NAME,,a", "4916.450,N,18000.000,W,0,M,NAME,,a",
        "4916.450,N,00207.500,E,-200,M,NAME,,a", "4916.450,N,00207.500,E,17500,M,NAME,,a",
        "4916.450,N,00207.500,E,0,M, NAME,,a", "4916.450,N,00207.500,E,0,M,NAME", ",,,,0,M,NAME,,a", ""}) {
    EXPECT_FALSE(ParseWaypointSentence(refused)) << refused;
  }
  EXPECT_EQ(CountUserWaypoints(), 0);

  EXPECT_TRUE(ParseWaypointSentence("4916.450,N,00207.500,E,-199,M,12,,a"));
  EXPECT_TRUE(ParseWaypointSentence("4930.000,S,00230.000,W,100,F,0012,,ap\r\n"));
  EXPECT_EQ(CountUserWaypoints(), 1);
  EXPECT_EQ(Waypoint("0012").position, Degrees(-49.5, -2.5));
  EXPECT_FLOAT_EQ(Waypoint("0012").altitude, 30.48F);
  EXPECT_EQ(Waypoint("0012").symbol, 41);

  PutWaypoint({.name = "START"}, kGoToStartSlot);
  EXPECT_TRUE(ParseWaypointSentence("4916.450,N,00207.500,E,0,M,START,,a"));
  EXPECT_EQ(CountUserWaypoints(), 2);
}

TEST_F(UploadSentences, ShortNamesStayApartAndComeBackAsTheyWereSent) {
  AddTestWaypoint("7", Degrees(45, 2));
  const std::vector<std::string> names = {"P1", "P10", "P100", "7"};
  for (int i = 0; i < std::ssize(names); ++i) {
    EXPECT_TRUE(ParseWaypointSentence(Format("4%d00.000,N,00200.000,E,0000100,M,%s,,a", i, names[i].c_str())));
  }
  EXPECT_EQ(CountUserWaypoints(), 4);
  for (int i = 0; i < std::ssize(names); ++i) EXPECT_EQ(Waypoint(names[i]).position, Degrees(40 + i, 2));
  EXPECT_TRUE(RouteUpload().ParseRouteSentence("1,1,c,5,P1,P10"));
  EXPECT_TRUE(DeleteWaypointByName("P100"));
  EXPECT_FALSE(FindWaypointByName("P100"));
}

TEST_F(UploadSentences, ARouteFollowsItsWaypointsToTheirNewPlaces) {
  AddTestRoute(4, {AddTestWaypoint("PEG1", Degrees(49, 2)), AddTestWaypoint("PEG2", Degrees(49.1, 2)),
                   AddTestWaypoint("PEG3", Degrees(49.3, 2))});
  // Two change places, and so are in one place for a moment.
  EXPECT_TRUE(ParseWaypointSentence("4918.000,N,00200.000,E,0,M,PEG2,,a"));
  EXPECT_TRUE(ParseWaypointSentence("4906.000,N,00200.000,E,0,M,PEG3,,a"));
  EXPECT_THAT(NamesOnRoute(4), ElementsAre("PEG1", "PEG2", "PEG3"));
  for (const int leg : {0, 1}) {
    const NavigationLeg stored = GetRoutePoint(4, leg).value();
    const RouteLeg now =
        ComputeDistanceBearing(GetWaypoint(stored.from.slot)->position, GetWaypoint(stored.to.slot)->position);
    EXPECT_FLOAT_EQ(stored.leg.length, now.length) << leg;
    EXPECT_FLOAT_EQ(stored.leg.initialCourse, now.initialCourse) << leg;
  }
}

TEST_F(UploadSentences, AGoToFollowsItsWaypointToItsNewPlace) {
  DeliverFix(Degrees(49, 2));
  ASSERT_TRUE(GoToWaypoint(AddTestWaypoint("PEG1", Degrees(49.1, 2))));
  EXPECT_TRUE(ParseWaypointSentence("4854.000,N,00200.000,E,0,M,PEG1,,a"));
  EXPECT_FLOAT_EQ(GetGoToLeg()->leg.length, ComputeDistanceBearing(Degrees(49, 2), Degrees(48.9, 2)).length);
}

TEST_F(UploadSentences, ARouteIsTakenWholeOrNotAtAll) {
  AddTestWaypoint("0001", Degrees(49.1, 2));
  AddTestWaypoint("AB", Degrees(49.2, 2));
  AddTestWaypoint("HOME", Degrees(49.3, 2));
  const Lines whole = {"0001", "AB", "HOME"};
  std::string tooLong = "1,1,c,5";
  for (int i = 0; i <= kMaxRoutePoints; ++i) tooLong += i % 2 == 0 ? ",AB" : ",HOME";
  const struct {
    Lines sentences;
    bool lastAccepted;
    Lines route;
  } cases[] = {
      {{"2,1,c,5,1,a,AB,ab", "2,2,c,5,HOME,a,,"}, true, whole},
      {{"2,1,c,5,1", "2,2,c,5,AB,HOME"}, true, whole},
      {{"2,1,c,5,1,AB", "2,2,c,5,HOME", "2,2,c,5,HOME"}, true, whole},
      {{"1,1,c,5,1,AB,HOME", "2,2,m,5,a message"}, false, whole},
      {{"1,1,c,5,HOME,AB,NOBODY", "1,1,c,5,1,AB,HOME"}, true, whole},
      {{"1,1,c,5,NOBODY,AB"}, false, {}},
      {{"1,1,c,5,AB,AB"}, false, {}},
      {{"3,1,c,5,1,AB", "3,3,c,5,HOME"}, false, {}},
      {{"1,1,c,5,1,AB", "1,1,,5"}, true, {}},
      {{"1,1,c,21,1,AB"}, false, {}},
      {{tooLong}, false, {}},
  };
  for (const auto& [sentences, lastAccepted, route] : cases) {
    RouteUpload upload;
    bool accepted = false;
    for (const std::string& fields : sentences) accepted = upload.ParseRouteSentence(fields);
    EXPECT_EQ(accepted, lastAccepted) << sentences.back();
    EXPECT_EQ(NamesOnRoute(4), route) << sentences.back();
  }
}

TEST_F(UploadSentences, TrackPointsAreCheckedAndThinned) {
  for (const char* refused :
       {"9000.000,N,00207.500,E,1,M,120000.00,A", "4916.450,N,18100.000,E,1,M,120000.00,A",
        "4916.450,N,00207.500,E,1,M,250000.00,A", "4916.450,N,00207.500,E,1,M,120000.00,A,,011326",
        "4916.450,N,00207.500,E,1,M,120000.00,A,,290226", "4916.450,N"}) {
    EXPECT_FALSE(ParseTrackSentence(refused)) << refused;
  }
  EXPECT_TRUE(ParseTrackSentence("4916.450,N,00207.500,E,00001,M,115942.00,A"));
  EXPECT_TRUE(ParseTrackSentence("4916.455,N,00207.500,E,00001,M,115950.00,A"));
  ASSERT_EQ(GetTrackExtent().count, 1);
  EXPECT_EQ(GetTrackPoints()[0].time, kStartTime);
  EXPECT_TRUE(ParseTrackSentence("4917.000,N,00207.500,E,00001,M,115942.00,A"));
  EXPECT_EQ(GetTrackExtent().count, 2);

  // A host that sends back what it got adds nothing.
  for (int i = 1; i < 4; ++i)
    AppendTrackPoint({.position = Degrees(49.3 + 0.01 * i, 2), .time = kStartTime + i * 7.77});
  const std::vector<TrackPoint> track = GetTrackPoints();
  for (const TrackForm form : {TrackForm::TimeOnly, TrackForm::WithDate}) {
    for (const std::string& sentence : BuildTrackSentences(form)) {
      EXPECT_TRUE(ParseTrackSentence(std::string_view(sentence).substr(kTransferPrefix.size() + 4)));
    }
    EXPECT_EQ(GetTrackPoints(), track);
  }
}

TEST_F(UploadSentences, ATrackThatAHostTookDuringAStopAddsNothingLater) {
  WriteSettings(setting::TrackMode, TrackMode::AutoCoarse);
  const auto standFor = [this](std::chrono::hours time) {
    for (Duration passed{}; passed < time; passed += std::chrono::seconds(10)) {
      Advance(std::chrono::seconds(10));
      DeliverFix(Degrees(49, 2));
    }
  };
  standFor(std::chrono::hours(3));
  const std::vector<std::string> taken = BuildTrackSentences(TrackForm::WithDate);
  standFor(std::chrono::hours(3));
  AppendTrackPoint(MakeFix(Degrees(49.1, 2)));
  const std::vector<TrackPoint> track = GetTrackPoints();
  for (const std::string& sentence : taken) {
    EXPECT_TRUE(ParseTrackSentence(std::string_view(sentence).substr(kTransferPrefix.size() + 4)));
  }
  EXPECT_EQ(GetTrackPoints(), track);
}

TEST_F(UploadSentences, ATrackOfAnotherUnitKeepsItsEndsWhereThisOneStoodMeanwhile) {
  for (const double hours : {-4, 4}) AppendTrackPoint({.position = Degrees(49, 2), .time = kStartTime + hours * 3600});
  EXPECT_TRUE(ParseTrackSentence("4900.003,N,00200.000,E,00001,M,090000.00,A"));
  EXPECT_TRUE(ParseTrackSentence("4901.000,N,00200.000,E,00001,M,093000.00,A"));
  EXPECT_TRUE(ParseTrackSentence("4900.003,N,00200.000,E,00001,M,100000.00,A"));
  EXPECT_EQ(GetTrackExtent().count, 5);
}

TEST_F(UploadSentences, AnOldTrackKeepsItsFirstLegAlsoWhereTheUnitStandsAtItsStart) {
  AppendTrackPoint(MakeFix(Degrees(49, 2)));
  EXPECT_TRUE(ParseTrackSentence("4900.000,N,00200.000,E,00001,M,080000.00,A,,251226"));
  EXPECT_TRUE(ParseTrackSentence("4901.000,N,00200.000,E,00001,M,081000.00,A,,251226"));
  const std::vector<TrackPoint> track = GetTrackPoints();
  ASSERT_EQ(track.size(), 3);
  EXPECT_EQ(track[2].time - track[1].time, 600);
}

TEST_F(UploadSentences, ATrackStaysTogetherWhileTheUnitStandsAndItsOwnWayBeginsWhereItStood) {
  const LatLon office = Degrees(49, 2);
  for (const TrackMode mode : {TrackMode::AutoCoarse, TrackMode::EveryHundredth}) {
    for (const char* date : {"251226", "261226"}) {
      SCOPED_TRACE(Format("mode %d, of %s", static_cast<int>(mode), date));
      WriteSettings(setting::TrackMode, mode);
      DeliverFix(office);
      DeliverFix(office);
      ClearTrackLog();
      for (int minute = 10; minute < 15; ++minute) {
        EXPECT_TRUE(ParseTrackSentence(Format("49%d.000,N,00200.000,E,00100,M,11%d00.00,A,,%s", minute, minute, date)));
        Advance(std::chrono::seconds(1));
        DeliverFix(office);
      }
      EXPECT_EQ(GetTrackExtent().count, 5);

      const WeekTime left = GetCurrentFix()->time;
      for (int east = 10; east <= 500; east += 10) {
        Advance(std::chrono::seconds(10));
        DeliverFix(Offset(office, 0, east), 1);
      }
      FinishTrackRecording();
      const TrackPoint first = GetTrackPoints().at(5);
      EXPECT_LT(ComputeDistanceFast(first.Position(), office), 30);
      EXPECT_LT(std::abs(first.time - left), 60);
    }
  }
}

TEST_F(UploadSentences, ATrackStaysTogetherWhileTheUnitDrives) {
  for (const TrackMode mode : {TrackMode::AutoCoarse, TrackMode::AutoFine, TrackMode::EveryHundredth}) {
    WriteSettings(setting::TrackMode, mode);
    DeliverFix(Degrees(49, 2));
    DeliverFix(Degrees(49, 2));
    ClearTrackLog();
    for (int second = 10; second < 60; ++second) {
      EXPECT_TRUE(ParseTrackSentence(Format("49%d.000,N,00200.000,E,00000,M,1100%d.00,A", second, second)));
      Advance(std::chrono::seconds(1));
      DeliverFix(Offset(Degrees(49, 2), 0, 20 * (second - 9)), 20);
    }
    EXPECT_EQ(GetTrackExtent().count, 50) << static_cast<int>(mode);
  }
}

TEST_F(UploadSentences, ATrackStaysTogetherAlsoWithAStopInItAndWhereFixesAreLate) {
  for (const auto& [fixInterval, stop] : {std::pair{1, 20}, {7, 0}}) {
    SCOPED_TRACE(fixInterval);
    DeliverFix(Degrees(49, 2));
    DeliverFix(Degrees(49, 2));
    ClearTrackLog();
    for (int second = 0; second < 60; ++second) {
      const int minute = second < 20 ? second : std::max(20, second - stop);
      EXPECT_TRUE(ParseTrackSentence(Format("49%02d.000,N,00300.000,E,00000,M,1100%02d.00,A", minute, second)));
      Advance(std::chrono::seconds(1));
      if (second % fixInterval == 0) DeliverFix(Degrees(49, 2));
    }
    EXPECT_EQ(GetTrackExtent().count, 60 - stop);
  }
}

TEST_F(UploadSentences, ASmallPlotIsRecordedAlsoAfterATrackFromAHost) {
  for (const TrackMode mode : {TrackMode::AutoFine, TrackMode::EveryHundredth}) {
    WriteSettings(setting::TrackMode, mode);
    DeliverFix(Degrees(49, 2));
    DeliverFix(Degrees(49, 2));
    ClearTrackLog();
    EXPECT_TRUE(ParseTrackSentence("4910.000,N,00200.000,E,00000,M,110000.00,A"));
    for (int round = 0; round < 2; ++round) {
      for (const auto& [north, east] : {std::pair{0, 10}, {0, 20}, {10, 20}, {20, 20}, {20, 10}, {20, 0}, {10, 0}}) {
        Advance(std::chrono::seconds(10));
        DeliverFix(Offset(Degrees(49, 2), north, east), 1);
      }
    }
    EXPECT_GE(GetTrackExtent().count, 5) << static_cast<int>(mode);
  }
}

}  // namespace
}  // namespace plotvista::test
