#include "engine/common/settings/configuration.h"

#include <gmock/gmock.h>

#include <map>

#include "engine/common/settings/settings_keys.h"

namespace plotvista::engine {
namespace {

/// Loads from files of these names in the folder "Temp".
EngineConfiguration Load(const std::map<std::string, std::string>& files) {
  return LoadConfiguration([&](std::string_view path) -> std::optional<std::string> {
    for (const auto& [name, text] : files) {
      if (path == R"(\\Temp\)" + name) return text;
    }
    return std::nullopt;
  });
}

template <typename Settings>
Settings Parsed(std::string_view text) {
  Settings settings;
  ReadParameters(text, settings);
  return settings;
}

TEST(ParamFile, OnlyLettersAndDigitsOfADescriptionCount) {
  const std::string longLine = std::string(146, 'x') + "Static Base:n";
  for (const char* line : {"STATIC-BASE\t:\tn\r\n", "static base:any", "<Static Base> : N # y", longLine.c_str()}) {
    EXPECT_FALSE(Parsed<DataInSettings>(line).staticBase) << line;
  }
  for (const char* line : {"#Static Base:n", "Static Base n", "Static Base:", "Static Base: 0 # n", "Static:n", ":",
                           "Static Base:n\nStatic Base:maybe"}) {
    EXPECT_TRUE(Parsed<DataInSettings>(line).staticBase) << line;
  }
}

TEST(ParamFile, ReadsEachKindOfValueAndIgnoresBadOnes) {
  const auto settings = Parsed<DataInSettings>(
      "Base antenna name: \"ANT 1 X\" old\n"
      "Rover antenna name:\tANT 1 X\r\n"
      "Antenna info file: \r\n"
      "Forbidden SV's, example 1,30,48: 5, 12;31 0 200 99999999999\n"
      "Epoch interval, sec: +2.5e1s\n"
      "Epoch interval, sec: 1,234.5\n"
      "Process start time, sec: nan\n"
      "Elevation cut off angle [deg]: 12.7\n"
      "Elevation cut off angle [deg]: 99999999999\n");
  EXPECT_EQ(settings.baseAntenna, "ANT 1 X");
  EXPECT_EQ(settings.roverAntenna, "ANT");
  EXPECT_EQ(settings.antennaFile, DataInSettings().antennaFile);
  EXPECT_EQ(settings.forbiddenSatellites, (SvSet{SvIndex(4), SvIndex(11), SvIndex(30)}));
  EXPECT_EQ(settings.epochInterval, 25);
  EXPECT_EQ(settings.startTime, -1);
  EXPECT_EQ(settings.elevationMask, 12);
}

TEST(Configuration, WithoutDataInOnlyTheCoordinateAndModelFilesAreRead) {
  const auto configuration = Load({{"kfp.ini", "Sat Rms: 1"},
                                   {"base.coo", "1 2\n3 4"},
                                   {"baseline.in", "1 2 3"},
                                   {"kintable.par", "1 5.0 1.0 2.0 0.5\n1 7 oops 8 9"},
                                   {"clctable.par", "1 3 4"}});
  EXPECT_EQ(configuration.kfp.satRms, 32);
  EXPECT_EQ(configuration.supp.integersSearched, 10);
  EXPECT_EQ(configuration.extra[Extra::OrbitErrorMode], 1);
  EXPECT_EQ(configuration.basePosition, (Vector3{1, 2, 3}));
  EXPECT_FALSE(configuration.knownBaseline);
  EXPECT_EQ(configuration.kinematicModels[DynamicsModel::Static], (KinematicModel{true, 5, 1, 2, 0.5}));
  EXPECT_EQ(configuration.kinematicModels[DynamicsModel::QuasiStatic], (KinematicModel{true, 7, 0.02, 0.1, 0.02}));
  EXPECT_EQ(configuration.clockModels[0], (ClockModel{true, 3, 4}));
  EXPECT_EQ(configuration.notices + configuration.errors, "");
}

TEST(Configuration, DataInNamesTheOtherFiles) {
  const auto configuration = Load({{"data.in", R"('Main.ini' file name: \\Temp\other.ini)"},
                                   {"other.ini", "KPI initialisation: Y\nARROW operation: Y"},
                                   {"supp.ini", "Extra parameter No  7: 2.5\nMax data hole, seconds: 9"},
                                   {"pp.tst", "Auto reset mode: 6\nRover-only Mode: y"},
                                   {"base.coo", "1 2"},
                                   {"baseline.in", "1 2 3 0.5"}});
  EXPECT_EQ(configuration.extra[Extra::FixAgeTauMin], 2.5);
  EXPECT_EQ(configuration.WorkingSettings().supp.maxDataHole, 9);
  EXPECT_TRUE(configuration.WorkingSettings().roverOnly);
  EXPECT_EQ(configuration.AutoReset(), ResetType::WholeRtk);
  EXPECT_FALSE(configuration.basePosition);
  EXPECT_EQ(configuration.knownBaseline.value().knownSigma, (Vector3{0.5, 0.01, 0.01}));
  EXPECT_EQ(configuration.notices, "Arrow option is ON, but arrow file is missing: \\\\Temp\\arrow.in\n");
  EXPECT_EQ(configuration.errors, "Error reading kfp ini file\n");
  EXPECT_FALSE(Load({{"data.in", ""}, {"pp.tst", "Auto reset mode: -2"}}).AutoReset());
}

TEST(Configuration, AStartTimeLongPastMeansNextWeek) {
  EngineConfiguration configuration;
  EXPECT_EQ(configuration.StartTime({2450, 550000}), (GpsTime{2450, 550000}));
  configuration.dataIn.startTime = 1000;
  EXPECT_EQ(configuration.StartTime({2450, 550000}), (GpsTime{2451, 1000}));
  configuration.dataIn.startTime = 500000;
  EXPECT_EQ(configuration.StartTime({2450, 100000}), (GpsTime{2450, 500000}));
}

std::string AntennaEntry(const std::string& head, const std::string& l1Offset) {
  const std::string variations = "\n0 2 0 0 0 0 0 0 0 0\r\n0 0 0 0 0 0 0 0 -4\n";
  return head + "\n" + l1Offset + variations + "30 0 0" + variations;
}

TEST(AntennaInfo, TheLastSoundEntryOfTheNameHolds) {
  const std::string text = AntennaEntry("ANT", "0 0 1") + AntennaEntry("XANT choke ring", "0 0 2") +
                           AntennaEntry("ANT-A ANT", "0 0 3") + AntennaEntry("ANT", "0 0") + "ANT\n1 2 3\n";
  EXPECT_EQ(ReadAntennaInfo(text, "ANT").value().l1.offset.z, 2);
  EXPECT_FALSE(ReadAntennaInfo(text, "unknown"));
}

TEST(AntennaInfo, TheCorrectionIsTheOffsetTowardsTheSatelliteLessTheVariation) {
  const auto antenna = ReadAntennaInfo(AntennaEntry("ANT", "0 0 100"), "ANT");
  EXPECT_NEAR(AntennaPhaseCenterCorrection(antenna, Band::L1, 90, 0), 0.1, 1e-8);
  EXPECT_NEAR(AntennaPhaseCenterCorrection(antenna, Band::L2, 0, 180), -0.030 + 0.004, 1e-8);
  EXPECT_DOUBLE_EQ(AntennaPcvAtElevation(antenna->l1, 87.5), -0.001);
  EXPECT_DOUBLE_EQ(AntennaPcvAtElevation(antenna->l1, -3), 0.004);
  EXPECT_EQ(AntennaPhaseCenterCorrection(std::nullopt, Band::L1, 45, 0), 0);
}

}  // namespace
}  // namespace plotvista::engine
