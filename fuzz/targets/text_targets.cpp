// The files that people edit.

#include <tuple>

#include "base/text.h"
#include "fuzz/targets/handheld.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/short_survey.h"
#include "fuzz/targets/targets.h"
#include "kit/fonts/custom_fonts.h"
#include "surveydata/control_points.h"
#include "surveydata/site_descriptions.h"
#include "tests/support/test_paths.h"
#include "texts/texts.h"

namespace plotvista::fuzz {
namespace {

// The engine's files, and a survey with them. The first piece is the text of every parameter file, as their keys
// differ; the others are the files named here.

constexpr std::array kEngineTables{"base.coo", "baseline.in", "antinfo.par", "kintable.par", "clctable.par"};

bool ReadEngineConfiguration(ByteSpan input) {
  std::vector<ByteSpan> files = SplitPieces(input);
  files.resize(1 + kEngineTables.size());
  const auto readFile = [&](std::string_view path) {
    const auto table = std::ranges::find_if(kEngineTables, [&](const char* name) { return path.ends_with(name); });
    return std::string(AsText(files[table == kEngineTables.end() ? 0 : 1 + (table - kEngineTables.begin())]));
  };
  solve::Solve(ShortSurvey::Get().input, {}, readFile);
  return true;  // No configuration is refused.
}

/// No mutation would guess a key, so they are taken from the source of their tables, a few to a seed.
std::vector<Bytes> MakeEngineConfigurationSeeds() {
  constexpr int kKeysPerSeed = 8;
  constexpr std::string_view kRowStart = "    {\"";
  const std::string source = test::ReadText(test::SourcePath("src/engine/common/settings/settings_keys.cpp"));
  std::vector<Bytes> seeds;
  int count = 0;
  for (std::string_view line : Split(source, '\n')) {
    if (!line.starts_with(kRowStart)) continue;
    line.remove_prefix(kRowStart.size());
    if (count++ % kKeysPerSeed == 0) seeds.emplace_back();
    Append(seeds.back(), AsBytes(std::string(line.substr(0, line.find('"'))) + ": 2 y\n"));
  }

  const std::string variations = "\n0 2 0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0 -4\n";
  seeds.push_back(
      JoinTexts({"Base antenna name: ANT\nRover antenna name: ANT\nKPI initialisation: y\n"
                 "Extra parameter No 7: 2.5\nKinematics model: 1\n",
                 "4197488 815908 4717314", "73 14 -67 0.1 0.1 0.1", "ANT\n0 0 100" + variations + "30 0 0" + variations,
                 "1 5.0 1.0 2.0 0.5\n", "1 3 4\n"}));
  return seeds;
}

// The pieces are "registry.ini", the control points and the site descriptions.

bool ReadDeviceConfiguration(ByteSpan input) {
  std::vector<ByteSpan> files = SplitPieces(input);
  files.resize(3);
  const Handheld handheld;
  test::WriteBytes(handheld.Root() / "registry.ini", files[0]);
  handheld.Store("ctrlpnt.dat", files[1]);
  handheld.Store("sitedesc.dat", files[2]);

  Registry& registry = Registry::Instance();
  for (const ActiveDriver& driver : registry.ActiveDrivers()) std::ignore = registry.PortDevice(driver.name);
  registry.ReportSlips({});
  const bool written = registry.Load() && registry.Write(kRadioConfigurationKey, "RadioBaud", "4800");
  if (written && ReadRegistryDword(kRadioConfigurationKey, "RadioBaud", 0) != 4800) std::abort();

  const std::size_t pointCount = GetControlPoints().size();
  const bool stored = static_cast<bool>(StoreControlPoint({"NEW", "Gate"}));
  if (stored && (!GetControlPoint("NEW") || GetControlPoints().size() < pointCount)) std::abort();
  return written && stored && AddSiteDescription("Gate") && !GetSiteDescriptions().empty();
}

std::vector<Bytes> MakeDeviceConfigurationSeeds() {
  const Handheld handheld;
  if (!Registry::Instance().AddActiveDriver("COM3:") || !Registry::Instance().MapPort("COM3:", "/dev/null") ||
      !StoreControlPoint({"P001", "Church", GeodeticPosition{{0.86, 0.17}, 310}}) || !AddSiteDescription("Fence")) {
    std::abort();
  }
  const std::filesystem::path& internal = VolumeFolder(Volume::Internal).Path();
  return {JoinTexts({test::ReadText(handheld.Root() / "registry.ini"), test::ReadText(internal / "ctrlpnt.dat"),
                     test::ReadText(internal / "sitedesc.dat")})};
}

bool ReadCustomStrings(ByteSpan input) {
  constexpr std::size_t kMostTexts = 20;
  const std::optional<CustomStrings> strings = ParseCustomStrings(AsText(input));
  if (!strings) return false;
  for (const std::string& text : std::span(strings->texts).first(kMostTexts)) FormatPattern(text, {"name", 12, 3.5});
  // What a text with the right conversions could hold, wherever it stands in the file.
  FormatPattern(AsText(input), {"name", 12, 3.5, -7, 'x'});
  return true;
}

std::vector<Bytes> MakeCustomStringsSeeds() {
  return {ToBytes(AsBytes("2.14\r\nWelsh\r\n; 0\r\n;\r\nUn\\nDau \\\\\r\n; 1\r\n;\r\n%-8s %02d %+.1f %*c %%\r\n"))};
}

bool ReadCustomFonts(ByteSpan input) {
  const Result<CustomFonts> custom = ParseCustomFonts(AsText(input));
  if (!custom) return false;
  int ink = 0;
  for (const auto& [id, font] : custom->fonts) {
    for (std::string_view text = "AB\xB0\xA1 09az\xFF"; !text.empty();) {
      const Glyph glyph = font.TakeGlyph(text);
      if (glyph.width > 0 && glyph.height > 0)
        ink += glyph.Opacity(0, 0) + glyph.Opacity(glyph.width - 1, glyph.height - 1);
    }
    font.Prefix(AsText(input), 100);
  }
  return ink > 0;
}

std::vector<Bytes> MakeCustomFontsSeeds() {
  return {
      ToBytes(AsBytes("1 1\r\n; two segments\r\nArial_11 Small8\r\n2 161\r\n2 65 66 1\r\n65 3\r\n*.*\r\n.*.\r\n"
                      "66 0\r\n2 45217 45217 1\r\n45217 5\r\n*****\r\n*...*\r\n"))};
}

}  // namespace

const Target kEngineConfiguration{"engine-configuration", ReadEngineConfiguration, MakeEngineConfigurationSeeds, 20};
const Target kDeviceConfiguration{"device-configuration", ReadDeviceConfiguration, MakeDeviceConfigurationSeeds, 300};
const Target kCustomStrings{"custom-strings", ReadCustomStrings, MakeCustomStringsSeeds, 300};
const Target kCustomFonts{"custom-fonts", ReadCustomFonts, MakeCustomFontsSeeds, 5000};

}  // namespace plotvista::fuzz
