#include "receiver/nmea/nmea_sentences.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/angles.h"
#include "base/sentence.h"
#include "base/text.h"
#include "core/geodesy/earth_models.h"
#include "core/text/number_format.h"
#include "core/text/number_parse.h"
#include "core/values/headings.h"
#include "platform/time/gps_time_base.h"
#include "receiver/nmea/nmea_fields.h"
#include "wire/text_messages.h"

namespace plotvista {
namespace {

constexpr int kMinuteDecimals = 6;
constexpr int kGsaSatellites = 12;
constexpr std::size_t kSatellitesPerGsv = 4;

// What the fields have room for.
constexpr double kLargestDop = 99.9;
constexpr double kLargestSpeed = 999.9;
constexpr double kLargestVariation = 99;
constexpr double kLargestStationId = 1023;
constexpr int kLargestSignalToNoise = 99;

enum class GgaQuality : char { Autonomous = '1', Differential = '2', RtkFixed = '4', RtkFloat = '5' };

std::string Finished(std::string sentence) {
  AppendNmeaChecksum(sentence);
  return sentence;
}

bool IsCorrected(const FixRecord& fix) { return fix.differential || fix.sbas; }

char NmeaModeIndicator(const NmeaEpoch& epoch) {
  if (epoch.simulated) return 'S';
  return IsCorrected(*epoch.fix) ? 'D' : 'A';
}

GgaQuality QualityOf(const NmeaEpoch& epoch) {
  if (epoch.quality.rtk == RtkStatus::Fixed) return GgaQuality::RtkFixed;
  if (epoch.quality.rtk == RtkStatus::Float) return GgaQuality::RtkFloat;
  return IsCorrected(*epoch.fix) ? GgaQuality::Differential : GgaQuality::Autonomous;
}

void AppendTimeIfKnown(std::string& sentence, const std::optional<WeekTime>& gps) {
  if (gps) {
    AppendTimeField(sentence, *gps);
  } else {
    sentence += ',';
  }
}

std::string FormatDop(float dop) { return FormatNumber(std::fmin(dop, kLargestDop), "04.1"); }
std::string FormatShortDop(float dop) {
  return std::string(TrimLeft(FormatNumber(std::fmin(dop, kLargestDop), "4.1")));
}

std::string FormatKnots(float speed) {
  const double knots = std::fmin(speed * kKnotsPerMetrePerSecond, kLargestSpeed);
  return FormatNumber(knots, knots <= 99.9 ? "04.1" : "05.1");
}

std::string FormatCourse(float radians) {
  const std::string degrees = FormatNumber(RadiansToDegrees360(radians), "05.1");
  return degrees == "360.0" ? "000.0" : degrees;
}

std::string FormatVariation(LatLon position) {
  const double degrees = ToDegrees(GetMagneticVariation(position));
  return FormatNumber(std::fmin(std::abs(degrees), kLargestVariation), "02") + (degrees < 0 ? ",W" : ",E");
}

std::string FormatCorrectionFields(const SolutionQuality& quality) {
  const double stationId = std::clamp(ParseLeadingNumber(quality.baseId), 0.0, kLargestStationId);
  return Format("%.0f,%04d", std::trunc(std::fmax(quality.correctionAge, 0)), static_cast<int>(stationId));
}

std::string FormatSatelliteBlock(const SatelliteInView& satellite, const ReceiverStatusRecord& status) {
  if (satellite.number + kSbasPrnOffset > kLastSbasPrn) return ",,,,";
  std::string block = Format(",%02d,", satellite.number);
  const bool placed = IsGpsPrn(satellite.number) || satellite.elevation != 0 || satellite.azimuth != 0;
  block += placed ? Format("%02d,%03d,", satellite.elevation, satellite.azimuth) : ",,";
  if (const ChannelRecord* channel = status.FindChannelByPrn(satellite.number)) {
    block += Format("%02d", std::min(channel->signalToNoise, kLargestSignalToNoise));
  }
  return block;
}

}  // namespace

std::string BuildGllSentence(const NmeaEpoch& epoch) {
  std::string sentence = "$GPGLL";
  if (!epoch.fix) {
    sentence += ",,N,,E";
    AppendTimeIfKnown(sentence, epoch.gpsTime);
    return Finished(sentence + ",V,N");
  }
  AppendLatLonFields(sentence, {epoch.fix->position, epoch.fix->height}, kMinuteDecimals);
  AppendTimeField(sentence, epoch.fix->time);
  return Finished(sentence + ",A," + NmeaModeIndicator(epoch));
}

std::string BuildGgaSentence(const NmeaEpoch& epoch) {
  std::string sentence = "$GPGGA";
  if (!epoch.fix) {
    AppendTimeIfKnown(sentence, epoch.gpsTime);
    return Finished(sentence + ",,N,,E,0,,,,M,,M,,");
  }
  const FixRecord& fix = *epoch.fix;
  const float geoid = GetGeoidHeight(fix.position);
  AppendTimeField(sentence, fix.time);
  AppendLatLonFields(sentence, {fix.position, fix.height}, kMinuteDecimals);
  sentence += Format(",%c,%02d,", static_cast<char>(QualityOf(epoch)), fix.satellitesUsed) + FormatShortDop(fix.hdop);
  sentence += Format(",%.1f,M,%.2f,M,", fix.height - geoid, geoid);
  return Finished(sentence + (fix.differential ? FormatCorrectionFields(epoch.quality) : ","));
}

std::string BuildGsaSentence(const NmeaEpoch& epoch) {
  if (!epoch.fix) return Finished("$GPGSA,A,1,,,,,,,,,,,,,,,");
  const FixRecord& fix = *epoch.fix;
  std::string sentence = fix.mode == FixMode::TwoD ? "$GPGSA,A,2," : "$GPGSA,A,3,";
  for (int i = 0; i < kGsaSatellites; ++i) {
    sentence += i < fix.satellitesUsed ? Format("%02d,", fix.satellites[i]) : ",";
  }
  sentence += FormatDop(fix.pdop) + ',' + FormatDop(fix.hdop) + ',';
  if (fix.mode == FixMode::ThreeD) sentence += FormatDop(fix.vdop);
  return Finished(sentence);
}

std::string BuildRmcSentence(const NmeaEpoch& epoch) {
  if (!epoch.fix) {
    const TimeAndDate utc = epoch.gpsTime ? FormatTimeAndDate(GpsToUtc(*epoch.gpsTime)) : TimeAndDate();
    return Finished("$GPRMC," + utc.time + ",V,,N,,E,,," + utc.date + ",,E,N");
  }
  const FixRecord& fix = *epoch.fix;
  const TimeAndDate utc = FormatTimeAndDate(GpsToUtc(fix.time));
  std::string sentence = "$GPRMC," + utc.time + ",A";
  AppendLatLonFields(sentence, {fix.position, fix.height}, kMinuteDecimals);
  sentence +=
      ',' + FormatKnots(epoch.velocity.speed) + ',' + FormatCourse(epoch.velocity.course.value_or(0)) + ',' + utc.date;
  return Finished(sentence + ',' + FormatVariation(fix.position) + ',' + NmeaModeIndicator(epoch));
}

std::string BuildGsvSentences(const ReceiverStatusRecord& satellites, bool listSbas) {
  std::vector<SatelliteInView> listed(satellites.gps.begin(), satellites.gps.end());
  if (listSbas) listed.insert(listed.end(), satellites.sbas.begin(), satellites.sbas.end());
  const std::size_t total = satellites.gps.size() + satellites.sbas.size();
  const std::size_t count = std::max<std::size_t>((total + kSatellitesPerGsv - 1) / kSatellitesPerGsv, 1);

  std::string sentences;
  std::size_t next = 0;
  for (std::size_t number = 1; number <= count; ++number) {
    std::string sentence = Format("$GPGSV,%zu,%zu,%02zu", count, number, total);
    for (; next < std::min(listed.size(), number * kSatellitesPerGsv); ++next) {
      sentence += FormatSatelliteBlock(listed[next], satellites);
    }
    sentences += Finished(sentence);
  }
  return sentences;
}

}  // namespace plotvista
