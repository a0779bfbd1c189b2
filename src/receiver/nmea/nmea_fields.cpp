#include "receiver/nmea/nmea_fields.h"

#include <cmath>

#include "base/text.h"
#include "core/coords/coordinate_system.h"
#include "core/text/number_format.h"
#include "core/text/number_parse.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

void AppendAngle(std::string& sentence, double radians, int degreeDigits, int decimals, char hemisphere) {
  const std::string pattern = Format("0%d.%d", decimals + 3, decimals);
  auto [degrees, minutes] = RadiansToDegreesMinutes(radians);
  if (FormatNumber(minutes, pattern).starts_with("60")) {
    minutes = 0;
    ++degrees;
  }
  sentence += ',' + FormatFixedWidthInt(degrees, degreeDigits) + FormatNumber(minutes, pattern) + ',' + hemisphere;
}

}  // namespace

void AppendLatLonDegMin(std::string& sentence, LatLon position, int decimals) {
  AppendAngle(sentence, position.latitude, 2, decimals, position.latitude < 0 ? 'S' : 'N');
  AppendAngle(sentence, position.longitude, 3, decimals, position.longitude < 0 ? 'W' : 'E');
}

void AppendLatLonFields(std::string& sentence, const GeodeticPosition& wgs84, int decimals) {
  AppendLatLonDegMin(sentence, ToDisplayDatum(wgs84).latLon, decimals);
}

TimeAndDate FormatTimeAndDate(WeekTime time) {
  const auto hundredths = static_cast<int>(std::lround(time.seconds * 100));
  const CalendarTime at = GpsTimeToCalendar(WeekTime{time.week} + hundredths / 100);
  return {Format("%02d%02d%02d.%02d", at.hour, at.minute, at.second, hundredths % 100),
          Format("%02d%02d%02d", at.day, at.month, at.year % 100)};
}

void AppendTimeField(std::string& sentence, WeekTime gps) { sentence += ',' + FormatTimeAndDate(GpsToUtc(gps)).time; }

}  // namespace plotvista
