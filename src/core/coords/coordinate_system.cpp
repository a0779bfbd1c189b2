#include "core/coords/coordinate_system.h"

#include "core/coords/format_table.h"
#include "core/store/settings.h"
#include "core/store/user_geodesy.h"

namespace plotvista {
namespace {

template <typename T>
T Read(const DisplaySetting<T>& fields, PositionDisplay display) {
  return ReadSettings(display == PositionDisplay::Primary ? fields.primary : fields.secondary);
}

}  // namespace

CoordinateSystem ReadCoordinateSystem(PositionDisplay display) {
  return ReadCoordinateSystem(
      display, Read(DisplaySetting{setting::PrimaryCoordFormat, setting::SecondaryCoordFormat}, display));
}

CoordinateSystem ReadCoordinateSystem(PositionDisplay display, CoordinateFormat format) {
  CoordinateSystem system{
      .format = format,
      .datum = GetDisplayDatum(display),
      .style = Read(DisplaySetting{setting::PrimaryLatLonStyle, setting::SecondaryLatLonStyle}, display),
      .lettering = Read(DisplaySetting{setting::PrimaryMgrsLettering, setting::SecondaryMgrsLettering}, display),
      .userGrid = GetUserGrid(display),
      .utmHemisphere = ReadSettings(setting::UtmHemisphere),
  };
  if (const FormatDescription* description = FindFormat(format)) {
    if (description->precision) system.precision = Read(*description->precision, display);
    if (description->zone) system.zone = Read(*description->zone, display);
  }
  return system;
}

GeodeticPosition ToDisplayDatum(const GeodeticPosition& wgs84, PositionDisplay display) {
  return ConvertFromWgs84(wgs84, GetDisplayDatum(display));
}

GeodeticPosition FromDisplayDatum(const GeodeticPosition& shown, PositionDisplay display) {
  return ConvertToWgs84(shown, GetDisplayDatum(display));
}

}  // namespace plotvista
