#include "receiver/host/waypoint_sentences.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/measures.h"
#include "base/text.h"
#include "core/editing/route_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/waypoint_icons.h"
#include "core/store/waypoint_store.h"
#include "core/text/number_parse.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"
#include "receiver/host/transfer_sentence.h"
#include "surveydata/site_id.h"

namespace plotvista {
namespace {

// Metres; the limits themselves are refused.
constexpr double kLowestAltitude = -200;
constexpr double kHighestAltitude = 17500;

constexpr std::string_view kWaypointCode = "WPL";

std::string FormatWaypointSentence(const WaypointRecord& waypoint, std::string_view longName) {
  return FormatSentence(kWaypointCode)
      .Position(waypoint.position)
      .Text(Format("%07.0f", std::round(waypoint.altitude * 1000.0) / 1000))
      .Text("M")
      .Text(waypoint.name)
      .Text(longName)
      .Text(GetWaypointIconCode(waypoint.symbol))
      .Finish();
}

WaypointName ScanName(std::string_view field) { return TrimWaypointName(ScanText(field, WaypointName::kCapacity)); }

/// The points that the program places for itself have names too, but are not the host's to change.
std::optional<int> FindUserWaypoint(std::string_view name) {
  const std::optional<int> slot = FindWaypointByName(name);
  return slot && *slot < kUserWaypointCount ? slot : std::nullopt;
}

/// The name under which the unit has, or would store, what a host calls so. A number becomes a site ID of four digits.
WaypointName StoredName(const WaypointName& sent) {
  const bool isShortNumber = sent.size() < kSiteIdLength && std::ranges::all_of(sent.View(), IsDigit);
  return isShortNumber && !FindUserWaypoint(sent) ? WaypointName(NormalizeSiteId(sent)) : sent;
}

/// A sentence holds a position to 2 m, a height to 1 m, and not whether the long name is the name of a found place.
/// What a host sends back as it got it stays as it was.
void KeepWhatReturns(const WaypointRecord& old, std::string_view longName, SentWaypoint& sent) {
  const std::string sentence = FormatWaypointSentence(old, longName);
  const auto returned = ScanWaypointSentence(TextField(sentence, kTransferPrefix.size() + kWaypointCode.size() + 1));
  if (!returned) return;
  if (sent.record.position == returned->record.position) sent.record.position = old.position;
  if (sent.record.altitude == returned->record.altitude) sent.record.altitude = old.altitude;
  if (sent.longName == returned->longName) sent.record.kind = old.kind;
}

}  // namespace

std::vector<std::string> BuildWaypointSentences() {
  std::vector<std::string> sentences;
  for (int slot = 0; slot < kUserWaypointCount; ++slot) {
    const Lock lock = LockGlobalData();
    if (const std::optional<WaypointRecord> waypoint = GetWaypoint(slot)) {
      sentences.push_back(FormatWaypointSentence(*waypoint, GetWaypointLongName(slot).value_or("")));
    }
  }
  return sentences;
}

std::optional<SentWaypoint> ScanWaypointSentence(std::string_view fields) {
  SentenceFields scanner(fields);
  const std::optional<LatLon> position = ScanPosition(scanner);
  double altitude = ParseLeadingNumber(scanner.NextNmeaField());
  if (scanner.NextNmeaField().starts_with('F')) altitude *= kMetresPerFoot;
  const WaypointName name = ScanName(scanner.NextNmeaField());
  if (scanner.AtEnd() || name.View().starts_with(' ')) return std::nullopt;
  const std::string longName = ScanText(scanner.NextNmeaField(), WaypointLongName::kCapacity);
  const int symbol = FindWaypointIconByCode(scanner.NextNmeaField());

  if (!position || std::abs(position->latitude) > kHalfPi || std::abs(position->longitude) >= kPi) return std::nullopt;
  if (altitude <= kLowestAltitude || altitude >= kHighestAltitude) return std::nullopt;
  return SentWaypoint{{.name = StoredName(name),
                       .symbol = symbol,
                       .position = *position,
                       .altitude = static_cast<float>(altitude),
                       .timeStamp = ToTimeStamp(GetGpsTime())},
                      longName};
}

StoredForm CompareWithStored(const SentWaypoint& waypoint) {
  const Lock lock = LockGlobalData();
  const std::optional<int> slot = FindUserWaypoint(waypoint.record.name);
  if (!slot) return StoredForm::None;
  const std::string longName(GetWaypointLongName(*slot).value_or(""));
  const bool same = FormatWaypointSentence(*GetWaypoint(*slot), longName) ==
                    FormatWaypointSentence(waypoint.record, waypoint.longName.empty() ? longName : waypoint.longName);
  return same ? StoredForm::Same : StoredForm::Other;
}

StoredPart StoreSentWaypoint(SentWaypoint waypoint) {
  const Lock lock = LockGlobalData();
  std::optional<int> slot = FindUserWaypoint(waypoint.record.name);
  if (slot) {
    const WaypointRecord old = *GetWaypoint(*slot);
    KeepWhatReturns(old, GetWaypointLongName(*slot).value_or(""), waypoint);
    const bool moved = old.position != waypoint.record.position;
    PutWaypoint(waypoint.record, *slot);
    if (moved && (GetWaypointUse(*slot) & kUsedByGoTo)) RestartGoTo();
    RebuildWholeRoutesUsingWaypoint(*slot);
  } else {
    slot = AddWaypoint(waypoint.record);
  }
  if (!slot) return StoredPart::None;
  const bool whole = waypoint.longName.empty() || SetWaypointLongName(*slot, waypoint.longName);
  return whole ? StoredPart::All : StoredPart::AllButLongName;
}

bool ParseWaypointSentence(std::string_view fields) {
  const std::optional<SentWaypoint> waypoint = ScanWaypointSentence(fields);
  return waypoint && StoreSentWaypoint(*waypoint) == StoredPart::All;
}

bool DeleteWaypointByName(std::string_view fields) {
  const Lock lock = LockGlobalData();
  const std::optional<int> slot = FindUploadedWaypoint(SentenceFields(fields).NextNmeaField());
  return slot && !IsWaypointOnAnyWay(*slot) && DeleteWaypoint(*slot);
}

std::optional<int> FindUploadedWaypoint(std::string_view nameField) {
  const WaypointName name = ScanName(nameField);
  return name.empty() ? std::nullopt : FindUserWaypoint(StoredName(name));
}

}  // namespace plotvista
