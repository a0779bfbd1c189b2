#include "core/coords/format_table.h"

#include <algorithm>

#include "base/text.h"
#include "core/coords/national_grids.h"

namespace plotvista {
namespace {

using enum CoordinateFormat;
using namespace setting;
using Option = DisplaySetting<int>;

constexpr int kFrenchDatum = 26;
constexpr int kGermanDatum = 29;
constexpr int kBritishDatum = 31;
constexpr int kIrishDatum = 41;
constexpr int kFinnishDatum = 44;
constexpr int kSwedishDatum = 60;
constexpr int kSwissDatum = 66;

constexpr Option kMgrsPrecision{PrimaryMgrsPrecision, SecondaryMgrsPrecision};

constexpr FormatDescription kFormats[] = {
    {CoordinateFormat::LatLon, TextId::LatLon, TextId::LatLon, &kLatLonNotation},
    {Utm, TextId::Utm, TextId::Utm, &kUtmNotation},
    {French, TextId::CoordFrench, TextId::FrenchGrid, &kNumberedGridNotation,
     Option{PrimaryFrenchPrecision, SecondaryFrenchPrecision}, Option{PrimaryFrenchZone, SecondaryFrenchZone},
     kFrenchDatum},
    {Osgb, TextId::Osgb, TextId::OsgbGrid, &kLetteredGridNotation, Option{PrimaryOsgbPrecision, SecondaryOsgbPrecision},
     std::nullopt, kBritishDatum},
    {Irish, TextId::CoordIrish, TextId::IrishGrid, &kLetteredGridNotation,
     Option{PrimaryIrishPrecision, SecondaryIrishPrecision}, std::nullopt, kIrishDatum},
    {Swiss, TextId::CoordSwiss, TextId::SwissGrid, &kNumberedGridNotation,
     Option{PrimarySwissPrecision, SecondarySwissPrecision}, std::nullopt, kSwissDatum},
    {UserGrid, TextId::CoordUserGrid, TextId::UserGrid, &kUserGridNotation},
    {Swedish, TextId::CoordSwedish, TextId::SwedishGrid, &kNumberedGridNotation,
     Option{PrimarySwedishPrecision, SecondarySwedishPrecision}, std::nullopt, kSwedishDatum},
    {Finnish, TextId::CoordFinnish, TextId::FinnishGrid, &kNumberedGridNotation,
     Option{PrimaryFinnishPrecision, SecondaryFinnishPrecision}, std::nullopt, kFinnishDatum},
    {German, TextId::CoordGerman, TextId::GermanGrid, &kNumberedGridNotation,
     Option{PrimaryGermanPrecision, SecondaryGermanPrecision}, Option{PrimaryGermanZone, SecondaryGermanZone},
     kGermanDatum},
    {Mgrs, TextId::Mgrs, TextId::Mgrs, &kMgrsNotation, kMgrsPrecision},
    {Usng, TextId::Usng, TextId::Usng, &kMgrsNotation, kMgrsPrecision},
};

static_assert(std::ranges::all_of(kFormats,
                                  [](const FormatDescription& each) {
                                    return PrimaryCoordFormat.Accepts(each.format) &&
                                           SecondaryCoordFormat.Accepts(each.format);
                                  }),
              "a stored format outside the setting's bounds reads as the factory value");

}  // namespace

std::span<const FormatDescription> CoordinateFormats() { return kFormats; }

const FormatDescription* FindFormat(CoordinateFormat format) {
  const auto* found = std::ranges::find(kFormats, format, &FormatDescription::format);
  return found == std::end(kFormats) ? nullptr : found;
}

std::string_view ZoneName(CoordinateFormat format, int zone) {
  return Trim(FindNationalGrid({.format = format, .zone = zone})->prefix);
}

}  // namespace plotvista
