#include "receiver/host/receiver_queries.h"

#include <algorithm>

#include "base/angles.h"
#include "base/text.h"
#include "base/version.h"
#include "core/geodesy/ellipsoid.h"
#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"
#include "receiver/host/command_fields.h"
#include "receiver/nmea/nmea_fields.h"
#include "receiver/solution/solution_fix.h"
#include "receiver/solution/solution_intake.h"
#include "receiver/stores/receiver_status.h"
#include "wire/text_messages.h"

namespace plotvista {
namespace {

/// The receiver reports its climb in decimetres per second.
constexpr double kDecimetresPerMetre = 10;

// Decimals of a minute
constexpr int kGgaDecimals = 5;
constexpr int kPosDecimals = 6;
constexpr int kBaseDecimals = 7;

/// What the fix store holds at one instant.
struct Position {
  FixRecord fix;
  VelocityRecord velocity;
  bool available = false;  ///< otherwise the fix is an old one, has only its time, or is simulated
};

Position ReadPosition() {
  const Lock lock = LockGlobalData();
  const std::optional<FixRecord> fix = GetCurrentFix();
  return {fix.value_or(FixRecord{.time = GetGpsTime()}), GetVelocityRecord().value_or(VelocityRecord{}),
          fix && HasStatus(Status::PositionAvailable) && !HasStatus(Status::SimulatorRunning)};
}

/// The second field would report a short circuit, which the unit cannot detect.
std::string BuildAntennaReply() { return Format("$DUROV,A2D,%d,0", IsExternalAntennaConnected()); }

/// Unlike the NMEA output's, it has the ellipsoidal height and does not tell RTK from DGPS.
std::string BuildGgaReply() {
  const auto [fix, velocity, available] = ReadPosition();
  std::string reply = "$GPGGA";
  AppendTimeField(reply, fix.time);
  if (available) {
    AppendLatLonFields(reply, {fix.position, fix.height}, kGgaDecimals);
    reply += Format(",%d,%02d,%04.1f,%+08.2f,M,,M", fix.differential ? 2 : 1, fix.satellitesUsed, fix.hdop, fix.height);
  } else {
    reply += Format(",,,,,0,%02d,%04.1f%s", fix.satellitesUsed, fix.hdop, fix.differential ? ",,,," : "");
  }
  if (fix.differential) {
    const engine::SolutionRecord solution = GetSolutionCopy();
    reply += Format(",%03d,", static_cast<int>(solution.baseCorrAge)) + ToFourCharacters(solution.baseId);
  } else if (available) {
    reply += ",,";
  }
  return reply;
}

int PositionMode(engine::SolutionIndicator indicator) {
  using enum engine::SolutionIndicator;
  switch (indicator) {
    case Sbas:
    case Differential: return 1;
    case RtkFloat: return 2;
    case RtkFixed: return 3;
    case Autonomous: break;
  }
  return 0;
}

std::string BuildPosReply() {
  const auto [fix, velocity, available] = ReadPosition();
  if (!available) return "$DUROV,POS,0,,,,,,,,,,,,,,,,," + VersionText();

  const engine::SolutionRecord solution = GetSolutionCopy();
  std::string reply = Format("$DUROV,POS,%d,%02d", PositionMode(solution.posSolIndicator), fix.satellitesUsed);
  AppendTimeField(reply, fix.time);
  AppendLatLonDegMin(reply, fix.position, kPosDecimals);
  reply += Format(",%+010.3f,%06.3f", fix.height, solution.baseCorrAge);
  reply += Format(",%05.1f,%05.1f,%+06.1f", ToDegrees(velocity.course.value_or(0)),
                  velocity.speed * kKnotsPerMetrePerSecond, -kDecimetresPerMetre * velocity.down);
  reply += Format(",%04.1f,%04.1f,%04.1f,%04.1f,", fix.pdop, fix.hdop, fix.vdop, static_cast<float>(solution.tDop));
  return reply + VersionText();
}

std::string BuildSatReply() {
  const ReceiverStatusRecord status = GetReceiverStatusRecord();
  const FixRecord fix = ReadPosition().fix;
  const std::span used = std::span(fix.satellites).first(std::clamp<int>(fix.satellitesUsed, 0, fix.satellites.size()));

  std::string reply = Format("$DUROV,SAT,%02zu", status.gps.size() + status.sbas.size());
  const auto append = [&](const SatelliteInView& satellite, int prn) {
    const ChannelRecord* const channel = status.FindChannelByPrn(satellite.number);
    reply += Format(",%02d,%03d,%02d,%02d,%c", prn, satellite.azimuth, satellite.elevation,
                    channel ? channel->signalToNoise : 0, std::ranges::count(used, satellite.number) > 0 ? 'U' : '-');
  };
  for (const SatelliteInView& satellite : status.gps) append(satellite, satellite.number);
  for (const SatelliteInView& satellite : status.sbas) append(satellite, satellite.number + kSbasPrnOffset);
  return reply;
}

std::string BuildGstReply() {
  const engine::SolutionRecord solution = GetSolutionCopy();
  std::string reply = "$DUROV,GST";
  AppendTimeField(reply, {solution.wn, solution.tow});
  return reply + Format(",,,,,%06.3f,%06.3f,%06.3f", solution.posRmsN, solution.posRmsE, solution.posRmsV);
}

/// All zeros while no base station is known.
std::string BuildBasePositionReply() {
  const Ecef base = ToEcef(GetSolutionCopy().basePosition);
  const bool known = base.x != 0 && base.y != 0 && base.z != 0;
  const GeodeticPosition position = known ? EcefToGeodeticWgs84(base) : GeodeticPosition{};
  std::string reply = "$DUROV,CPD,POS";
  AppendLatLonDegMin(reply, position.latLon, kBaseDecimals);
  return reply + Format(",%+010.4f", position.height);
}

std::optional<std::string> BuildReply(SentenceFields query) {
  const std::string_view word = query.NextNmeaField();
  if (word == "A2D") return BuildAntennaReply();
  if (word == "GGA") return BuildGgaReply();
  if (word == "POS") return BuildPosReply();
  if (word == "SAT") return BuildSatReply();
  if (word == "GST") return BuildGstReply();
  if (word == "CPD" && query.NextNmeaField() == "POS") return BuildBasePositionReply();
  return std::nullopt;
}

}  // namespace

void HandleReceiverQueryCommand(HostChannel& channel, std::string_view fields) {
  if (std::optional<std::string> reply = BuildReply(SentenceFields(fields))) {
    AppendNmeaChecksum(*reply);
    channel.WriteHostLink(*reply);
  }
}

}  // namespace plotvista
