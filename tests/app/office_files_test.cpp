// The files that people make in the office come from any editor or spreadsheet, and mean the same.

#include <gmock/gmock.h>

#include <algorithm>
#include <regex>

#include "base/checksums.h"
#include "base/text.h"
#include "core/navigate/clear_memory.h"
#include "core/store/waypoint_store.h"
#include "engine/host/device_files.h"
#include "jobs/files/job_waypoints.h"
#include "surveydata/control_points.h"
#include "surveydata/site_descriptions.h"
#include "tests/support/rinex/rinex_writer.h"
#include "tests/support/shell/test_shell.h"
#include "tests/support/shell_command.h"
#include "tests/support/test_paths.h"
#include "tools/sky/rinex.h"
#include "tools/sky/simulated_sky.h"

namespace plotvista::test {
namespace {

std::string Encode(const std::string& text, const std::string& encoding) {
  return RunCommand({"iconv", "-f", "UTF-8", "-t", encoding}, text).output;
}

std::string Replace(const std::string& text, const char* pattern, const char* by) {
  return std::regex_replace(text, std::regex(pattern), by);
}

/// What a file may be like depends on what its format knows.
enum class Needs { Nothing, BlankLines, DecimalCommas, Cells };

/// A way to save a text that is here UTF-8 with CR LF.
struct Variant {
  std::string_view name;
  std::function<std::string(const std::string&)> save;
  Needs needs = Needs::Nothing;
};

const Variant kVariants[] = {
    {"UTF-8", [](const std::string& text) { return text; }},
    {"UTF-8 with a mark", [](const std::string& text) { return "\xEF\xBB\xBF" + text; }},
    {"UTF-16", [](const std::string& text) { return "\xFF\xFE" + Encode(text, "UTF-16LE"); }},
    {"UTF-16, the other way round", [](const std::string& text) { return "\xFE\xFF" + Encode(text, "UTF-16BE"); }},
    {"UTF-16 without a mark", [](const std::string& text) { return Encode(text, "UTF-16LE"); }},
    {"old Macs", [](const std::string& text) { return Replace(Encode(text, "CP1252"), "\r\n", "\r"); }},
    {"Linux", [](const std::string& text) { return Replace(text, "\r\n", "\n"); }},
    {"blank lines", [](const std::string& text) { return Replace(Encode(text, "CP1252"), "\r\n", "\r\n \r\n\r\n"); },
     Needs::BlankLines},
    {"decimal commas",
     [](const std::string& text) { return Replace(Encode(text, "CP1252"), R"((\d)\.(\d))", "$1,$2"); },
     Needs::DecimalCommas},
    {"texts in quotes",
     [](const std::string& text) {
       return Replace(Replace(Encode(text, "CP1252"), "\"", "\"\""), "([^\t\r\n]*[A-Za-z][^\t\r\n]*)", "\"$1\"");
     },
     Needs::Cells},
};

struct OfficeFile {
  std::string_view name;
  std::string text;                  ///< UTF-8 with CR LF
  std::function<std::string()> use;  ///< Tells what the program takes from the file, and writes to it where it can.
  std::string_view meaning;          ///< among what `use` tells
  std::vector<Needs> knows;
};

class OfficeFiles : public ScreenTest {
 protected:
  /// Those that the office has made stay.
  std::string WithoutQuotes(std::string_view file) { return Replace(ReadText(PathOf(file)), "\"", ""); }

  std::string UseControlPoints() {
    std::string told;
    for (int round = 0; round < 2; ++round) {
      for (const ControlPointRecord& point : GetControlPoints()) {
        told += std::string(point.id) + ' ' + std::string(point.description) + ' ';
        told += point.mark ? Format("%.3f %.3f %.1f\n", ToDegrees(point.mark->latLon.latitude),
                                    ToDegrees(point.mark->latLon.longitude), point.mark->height)
                           : "nowhere\n";
      }
      EXPECT_TRUE(StoreControlPoint({"NEW", "Gate", std::nullopt}));
    }
    return told + WithoutQuotes("ctrlpnt.dat");
  }

  std::string UseSiteDescriptions() {
    EXPECT_TRUE(AddSiteDescription("Gate"));
    std::string told;
    for (const std::string& description : GetSiteDescriptions()) told += description + '\n';
    return told + WithoutQuotes("sitedesc.dat");
  }

  static std::string UseJobWaypoints() {
    ClearAllWaypointsAndRoutes();
    std::string told = JobWaypoints::Read("JOB1", Volume::Internal)->Take(false) == JobWaypoints::Outcome::Complete
                           ? "complete: "
                           : "not complete: ";
    for (const std::string_view name : {"GATE", "POST"}) {
      if (const std::optional<int> slot = FindWaypointByName(name))
        told += std::string(*GetWaypointLongName(*slot)) + ' ';
    }
    return told;
  }

  std::string UseCustomStrings() {
    texts.LoadCustomStrings();
    texts.LoadLanguageTexts(Language::Custom);
    return std::string(texts.GetCustomLanguageName()) + ' ' + std::string(Text(TextId::Activated));
  }

  std::string UseCustomFonts() {
    WriteText(PathOf(kCustomStringsFileName), "2.14\r\nDansk\r\n");
    texts.LoadCustomStrings();
    const Result<void> loaded = LoadCustomFonts();
    return loaded ? "loaded" : loaded.Error().message;
  }

  static std::string UseRegistry() {
    Registry& registry = Registry::Instance();
    const Result<void> loaded = registry.Load();
    if (!loaded) return loaded.Error().message;
    EXPECT_TRUE(registry.Write(kRadioConfigurationKey, "RadioBaud", "4800"));
    const Result<std::filesystem::path> device = registry.PortDevice("COM1:");
    return (device ? device->filename().native() : "none") +
           ReadRegistryString(kRadioConfigurationKey, "RadioBaud", "");
  }

  static engine::EngineConfiguration ReadEngineFiles() {
    return engine::LoadConfiguration(engine::DeviceFileReader(Volumes::Instance()));
  }

  static std::string UseEngineSettings() {
    const engine::EngineConfiguration files = ReadEngineFiles();
    return Format("%g %g", files.main.maxFixRangeKm, files.main.maxInstantFixRangeKm);
  }

  static std::string UseBaseCoordinates() {
    const std::optional<engine::Vector3> base = ReadEngineFiles().basePosition;
    return base ? Format("%.3f %.3f %.3f", base->x, base->y, base->z) : "none";
  }

  /// Makes a map with one of its three sources changed.
  std::string MakeMap() {
    const auto source = [this](std::string_view name, std::string_view text) {
      if (!std::filesystem::exists(PathOf(name))) WriteText(PathOf(name), text);
      return PathOf(name).native();
    };
    const CommandResult made = RunCommand({BuildPath("bin/plotvista-mkmap"), source("town.geojson", kTown), "--layers",
                                           source("layers.txt", kLayers), "--heights", source("town.asc", kHeights),
                                           "-o", PathOf("town.imi")});
    std::string told = made.errors;
    if (made.exitCode == 0) {
      const std::string map = ReadText(PathOf("town.imi"));
      for (const std::string name : {"Fu\xDFwege", "topo3d"})
        told += map.find(name) != std::string::npos ? name + ' ' : "";
      told += Format("%06X", Crc24q(AsBytes(map)));
    }
    for (const std::string_view name : {"town.geojson", "layers.txt", "town.asc"})
      std::filesystem::remove(PathOf(name));
    return told;
  }

  std::string ReadObservations() {
    const auto epochs = sky::ReadRinexObservations(PathOf("rover.obs"));
    return epochs ? Format("%zu epochs", epochs->size()) : epochs.Error().message;
  }

  std::string ReadNavigation() {
    const auto navigation = sky::ReadRinexNavigation(PathOf("nav.rnx"));
    return navigation && !navigation->ephemerides.empty() ? "orbits" : navigation.Error().message;
  }

  static constexpr std::string_view kMap = "Fu\xDFwege topo3d";
  static constexpr std::string_view kTown =
      "{\"features\": [{\"type\": \"Feature\", \"properties\": {\"name\": \"Rue de l'Église\", \"highway\": "
      "\"road\"},\r\n"
      "\"geometry\": {\"type\": \"LineString\", \"coordinates\": [[7.41, 43.71], [7.43, 43.73]]}}]}\r\n";
  static constexpr std::string_view kLayers =
      "# Streets only\r\n"
      "group | Fußwege | streets\r\n"
      "lines | Roads | Fußwege | BLACK | SINGLE_LINE | 1-8 | along 1-4 | highway=*\r\n";
  static constexpr std::string_view kHeights =
      "ncols 3\r\nnrows 3\r\nxllcorner 7.40\r\nyllcorner 43.70\r\ncellsize 0.02\r\n"
      "1.5 2 3\r\n4 50.25 6\r\n7 8 900.5\r\n";
};

TEST_F(OfficeFiles, MeanTheSameHoweverTheyWereSaved) {
  const sky::Station rover{.track = sky::StandAt(sky::PlaceAt(48, 11, 500))};
  const sky::Recording recording = sky::SimulatedSky().Record(rover, 3);
  const auto withCrLf = [](const std::string& text) { return Replace(text, "\n", "\r\n"); };
  using enum Needs;
  const OfficeFile files[] = {
      {"MyDevice/ctrlpnt.dat",
       "PIL1\tKönigstuhl\t43.735\t7.42\t60.5\t0.015\r\n# the old ones\tof 1995\r\nBM7\tPeg\t43.7\t7.4\t55.1\r\n",
       [this] { return UseControlPoints(); },
       "PIL1 K\xF6nigstuhl 43.735 7.420 60.5\n",
       {BlankLines, DecimalCommas, Cells}},
      {"MyDevice/sitedesc.dat",
       "Königstuhl\r\n\"Old\" mill\r\n",
       [this] { return UseSiteDescriptions(); },
       "K\xF6nigstuhl\n\"Old\" mill\nGate\n",
       {BlankLines, Cells}},
      {"MyDevice/JOB1.QPW",
       "$PQVWWPL,4912.000,N,00954.000,E,0000100,M,GATE,Königstuhl,a\r\n# a comment\r\n"
       "$PQVWWPL,4913.000,N,00954.000,E,0000100,M,POST,Post,a\r\n",
       UseJobWaypoints,
       "complete: K\xF6nigstuhl Post",
       {BlankLines, Cells}},
      {"MyDevice/CustomStrings", "2.14\r\nFøroyskt\r\n0\r\nActivated\r\nVirkið nú\r\n",
       [this] { return UseCustomStrings(); }, "F\xF8royskt Virki\xF0 n\xFA"},
      {"MyDevice/CustomFonts", "0 1\r\nblocks by Jörg\r\nBArial_13\r\n1 0\r\n1 65 65 1\r\n65 3\r\n***\r\n",
       [this] { return UseCustomFonts(); }, "loaded"},
      {"registry.ini", "[Ports]\r\n# Jörg's cable\r\nCOM1: = /dev/ttyS7\r\n", UseRegistry, "ttyS74800", {BlankLines}},
      {"Temp/main.ini",
       "Max range for fix, km : 12.5\r\n# as in 2019\r\nMax range for instant fix, km : 0.75\r\n",
       UseEngineSettings,
       "12.5 0.75",
       {BlankLines, DecimalCommas}},
      {"Temp/base.coo",
       "4197488.125 815908.5 4717314.25\r\n",
       UseBaseCoordinates,
       "4197488.125 815908.500 4717314.250",
       {BlankLines, DecimalCommas}},
      {"MyDevice/layers.txt", std::string(kLayers), [this] { return MakeMap(); }, kMap, {BlankLines}},
      {"MyDevice/town.asc", std::string(kHeights), [this] { return MakeMap(); }, kMap, {BlankLines, DecimalCommas}},
      {"MyDevice/rover.obs", withCrLf(sky::FormatRinexObservations(recording.epochs)),
       [this] { return ReadObservations(); }, "3 epochs"},
      {"MyDevice/nav.rnx", withCrLf(sky::FormatRinexNavigation(recording.navigation)),
       [this] { return ReadNavigation(); }, "orbits"}};

  WriteText(Root() / "Temp" / "data.in", "");
  for (const OfficeFile& file : files) {
    const auto use = [&](const std::string& saved) {
      WriteText(Root() / file.name, saved);
      return Replace(file.use(), ",", ".");
    };
    const std::string ours = use(Encode(file.text, "CP1252"));
    EXPECT_THAT(ours, testing::HasSubstr(file.meaning)) << file.name;
    for (const Variant& variant : kVariants) {
      if (variant.needs != Nothing && std::ranges::count(file.knows, variant.needs) == 0) continue;
      EXPECT_EQ(use(variant.save(file.text)), ours) << file.name << ", " << variant.name;
    }
  }
}

/// Windows-1252 lacks the "ł".
TEST_F(OfficeFiles, StayInOneEncodingWithEveryLetter) {
  const std::string mark = "\xEF\xBB\xBF", glowna = "PIL1\tGłówna 5\r\n", gorna = "BM7\tGórna 7\r\n";
  for (const std::string& saved : {glowna + gorna, mark + glowna + gorna, Encode(glowna + gorna, "UTF-16")}) {
    WriteText(PathOf("ctrlpnt.dat"), saved);
    EXPECT_TRUE(StoreControlPoint({"NEW", "T\xFCr", std::nullopt}));
    EXPECT_EQ(ReadText(PathOf("ctrlpnt.dat")), mark + glowna + gorna + "NEW\tTür\r\n");
    EXPECT_EQ(GetControlPoint("BM7")->description, "G\xF3rna 7");

    WriteText(PathOf("sitedesc.dat"), saved);
    EXPECT_TRUE(AddSiteDescription("T\xFCr"));
    EXPECT_EQ(ReadText(PathOf("sitedesc.dat")), mark + glowna + gorna + "Tür\r\n");
  }
  // A program that knows only Windows-1252 has added a line.
  WriteText(PathOf("ctrlpnt.dat"), mark + glowna + gorna + "NEW\tT\xFCr\r\n");
  EXPECT_EQ(GetControlPoint("BM7")->description, "G\xF3rna 7");
  EXPECT_EQ(GetControlPoint("NEW")->description, "T\xFCr");
  EXPECT_TRUE(StoreControlPoint({"NEW", "Gate", std::nullopt}));
  EXPECT_EQ(ReadText(PathOf("ctrlpnt.dat")), mark + glowna + gorna + "NEW\tGate\r\n");

  EXPECT_TRUE(DeleteControlPoint("PIL1"));
  EXPECT_EQ(ReadText(PathOf("ctrlpnt.dat")), "BM7\tG\xF3rna 7\r\nNEW\tGate\r\n");

  // "Groß–Ost" would be UTF-8 by itself.
  WriteText(PathOf("ctrlpnt.dat"), "PIL1\tGro\xDF\x96Ost\r\nBM7\tM\xFChle\r\n");
  EXPECT_TRUE(StoreControlPoint({"NEW", "", std::nullopt}));
  EXPECT_EQ(ReadText(PathOf("ctrlpnt.dat")), "PIL1\tGro\xDF\x96Ost\r\nBM7\tM\xFChle\r\nNEW\r\n");
}

}  // namespace
}  // namespace plotvista::test
