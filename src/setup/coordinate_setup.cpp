// The format and datum of a position display, and the user's own datum.

#include <algorithm>
#include <tuple>

#include "base/text.h"
#include "core/coords/format_table.h"
#include "core/store/user_geodesy.h"
#include "setup/setup_pages.h"

namespace plotvista {
namespace {

template <typename T>
const Setting<T>& Of(PositionDisplay display, const DisplaySetting<T>& both) {
  return display == PositionDisplay::Primary ? both.primary : both.secondary;
}

constexpr DisplaySetting kFormat{setting::PrimaryCoordFormat, setting::SecondaryCoordFormat};
constexpr DisplaySetting kLatLonStyle{setting::PrimaryLatLonStyle, setting::SecondaryLatLonStyle};
constexpr DisplaySetting kDatum{setting::PrimaryDatum, setting::SecondaryDatum};
constexpr DisplaySetting kLettering{setting::PrimaryMgrsLettering, setting::SecondaryMgrsLettering};

/// WGS84 and the user's own, and then the others by name.
Options DatumOptions() {
  Options options;
  for (const DatumRecord& datum : BuiltInDatums()) options.emplace_back(Trim(datum.name), options.size());
  options[kUserDatumIndex].text = TextId::UserDatum;
  std::ranges::sort(options, {}, [](const Option& option) {
    return std::tuple(option.id != kWgs84DatumIndex, option.id != kUserDatumIndex, option.text.Get());
  });
  return options;
}

Options FormatOptions() {
  Options options;
  for (const FormatDescription& format : CoordinateFormats()) options.emplace_back(format.name, format.format);
  return options;
}

Options PrecisionOptions(const Setting<int>& precision) {
  Options options = InOrder({"0.001 m", TextId::Precision10Meters, TextId::Precision100Meters,
                             TextId::Precision1000Meters, TextId::Precision10000Meters});
  options.erase(options.begin() + precision.last + 1, options.end());
  return options;
}

Options ZoneOptions(CoordinateFormat format, int last) {
  Options options;
  for (int zone = 0; zone <= last; ++zone) options.emplace_back(ZoneName(format, zone), zone);
  return options;
}

/// A national grid means little on another datum, so choosing it brings its own along. What came with it goes with it.
void ChooseFormat(PositionDisplay display, CoordinateFormat format) {
  const FormatDescription* const old = FindFormat(ReadSettings(Of(display, kFormat)));
  if (old && old->format == format) return;
  WriteSettings(Of(display, kFormat), format);
  const int present = ReadSettings(Of(display, kDatum));
  bool& wasThere = UserGeodesy::Instance().hadDatumOfGrid[display == PositionDisplay::Primary ? 0 : 1];
  if (const std::optional<int> datum = FindFormat(format)->ownDatum) {
    wasThere = datum == present;
    WriteSettings(Of(display, kDatum), *datum);
  } else if (old && old->ownDatum == present && !wasThere) {
    WriteSettings(Of(display, kDatum), kWgs84DatumIndex);
  }
}

void AddFormatOptionRows(FormScreen& form, PositionDisplay display, const FormatDescription& format) {
  if (format.format == CoordinateFormat::LatLon) {
    form.AddChoice(TextId::Display, Bind(Of(display, kLatLonStyle)),
                   {{TextId::FormatDegMinSec, LatLonFormat::DegMinSec},
                    {TextId::FormatDegMinSec2, LatLonFormat::DegMinSec5},
                    {TextId::FormatDegMin2, LatLonFormat::DegMin2},
                    {TextId::FormatDegMin3, LatLonFormat::DegMin3},
                    {TextId::FormatDegrees, LatLonFormat::Deg5}});
  }
  if (format.zone) {
    const Setting<int>& zone = Of(display, *format.zone);
    form.AddChoice(TextId::Zone, Bind(zone), ZoneOptions(format.format, zone.last));
  }
  if (format.precision) {
    const Setting<int>& precision = Of(display, *format.precision);
    form.AddChoice(TextId::Display, Bind(precision), PrecisionOptions(precision));
  }
  if (format.format == CoordinateFormat::Mgrs || format.format == CoordinateFormat::Usng) {
    // Maps on old datums letter their squares in an older way: type 1 assumes that most often, and type 3 never.
    form.AddChoice(TextId::GridType, Bind(Of(display, kLettering)), InOrder({"1", "2", "3"}));
  }
  if (format.format == CoordinateFormat::UserGrid) {
    form.AddAction(TextId::UserGrid, [display] { OpenUserGridSetup(display); });
  }
}

}  // namespace

void OpenCoordinateSetup(PositionDisplay display) {
  FormScreen& form = OpenForm(display == PositionDisplay::Primary ? TextId::Primary : TextId::Secondary);
  form.SetRows([&form, display] {
    const auto rebuild = [&form] { form.Rebuild(); };
    form.AddChoice<CoordinateFormat>(TextId::Format,
                                     {Bind(Of(display, kFormat)).get,
                                      [=](CoordinateFormat format) {
                                        ChooseFormat(display, format);
                                        rebuild();
                                      }},
                                     FormatOptions());
    if (const FormatDescription* format = FindFormat(ReadSettings(Of(display, kFormat)))) {
      AddFormatOptionRows(form, display, *format);
    }
    form.AddChoice(TextId::MapDatum, Bind(Of(display, kDatum), rebuild), DatumOptions());
    if (ReadSettings(Of(display, kDatum)) == kUserDatumIndex) {
      form.AddAction(TextId::UserDatum, [display] { OpenUserDatumSetup(display); });
    }
  });
}

void OpenUserDatumSetup(PositionDisplay display) {
  FormScreen& form = OpenForm(TextId::UserDatum);
  const auto addRow = [&](TextId caption, auto read, auto write, EntryFormat<double> format) {
    form.AddEntry<double>(caption,
                          {[=] { return read(GetUserDatum(display)); },
                           [=](double value) {
                             DatumRecord datum = GetUserDatum(display);
                             write(datum, value);
                             SetUserDatum(datum, display);
                           }},
                          std::move(format));
  };
  addRow(
      TextId::SemiMajorAxis, [](const DatumRecord& datum) { return datum.ellipsoid.semiMajorAxis; },
      [](DatumRecord& datum, double metres) { datum.ellipsoid.semiMajorAxis = metres; },
      NumberFormat(6'300'000, 6'400'000, 3));
  addRow(
      TextId::InverseFlattening, [](const DatumRecord& datum) { return 1 / datum.ellipsoid.flattening; },
      [](DatumRecord& datum, double inverse) { datum.ellipsoid.flattening = 1 / inverse; }, NumberFormat(250, 350, 9));

  const EntryFormat<double> shift = NumberFormat(-9999.99999, 9999.99999, 5),
                            small = NumberFormat(-99.9999999, 99.9999999, 7);
  const std::tuple<TextId, double DatumRecord::*, EntryFormat<double>> parameters[] = {
      {TextId::DeltaX, &DatumRecord::dX, shift},
      {TextId::DeltaY, &DatumRecord::dY, shift},
      {TextId::DeltaZ, &DatumRecord::dZ, shift},
      {TextId::RotationX, &DatumRecord::rX, small},
      {TextId::RotationY, &DatumRecord::rY, small},
      {TextId::RotationZ, &DatumRecord::rZ, small},
      {TextId::ScaleFactorPpm, &DatumRecord::scalePpm, small},
  };
  // Typed as they are published, from the datum to WGS84 and with coordinate-frame rotations. The record holds the way
  // back.
  for (const auto& [caption, member, format] : parameters) {
    addRow(
        caption, [field = member](const DatumRecord& datum) { return 0 - datum.*field; },
        [field = member](DatumRecord& datum, double value) { datum.*field = 0 - value; }, format);
  }
}

}  // namespace plotvista
