#include "navscreens/waypoints/pending_waypoint.h"

#include "core/coords/position_text.h"
#include "core/editing/route_editing.h"
#include "core/editing/waypoint_editing.h"
#include "core/fields/status_texts.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "platform/time/gps_time_base.h"
#include "shell/save_stores.h"
#include "shell/screens.h"
#include "surveydata/antenna.h"

namespace plotvista {
namespace {

using Source = PendingWaypoint::Source;

Source JudgeCurrentFix() {
  const std::optional<FixRecord> fix = GetRecentFix(0);
  if (!fix || !IsFixFresh(*fix)) return Source::NoFix;
  if (fix->mode == FixMode::ThreeD) return Source::Reliable;
  const bool twoDAllowed = ReadSettings(setting::ElevationMode) == ElevationMode::TwoD;
  return fix->mode == FixMode::TwoD && twoDAllowed ? Source::TwoDFix : Source::NoFix;
}

std::optional<int> FindOtherWaypointByName(const PendingWaypoint& waypoint) {
  const WaypointName name = TrimWaypointName(waypoint.name);
  // The host link and the search can make namesakes; one that keeps its name replaces none of them.
  if (waypoint.slot && GetWaypointName(*waypoint.slot) == std::optional(name)) return std::nullopt;
  return FindWaypointByNamePrefix(name);
}

/// A host may have deleted it meanwhile, and filled its slot with another.
std::optional<int> FindEditedWaypoint(const PendingWaypoint& waypoint) {
  const bool isThere = waypoint.slot && GetWaypointName(*waypoint.slot) == std::optional(waypoint.storedName);
  return isThere ? waypoint.slot : std::nullopt;
}

bool ConfirmReplacing(int slot, std::string_view name) {
  return AskQuestion(std::string(name).append(Text(TextId::AskReplaceExisting)), TextId::Warning) &&
         (!IsWaypointOnAnyWay(slot) || AskQuestion(TextId::AskWaypointUsedInRoute, TextId::Attention));
}

WaypointRecord MakeRecord(const PendingWaypoint& waypoint) {
  return {.name = waypoint.name,
          .symbol = waypoint.icon,
          .position = waypoint.position.latLon,
          .altitude = waypoint.position.height,
          .timeStamp = ToTimeStamp(GetGpsTime())};
}

bool StoreMessage(int slot, std::string_view message) {
  FreeLongNameSlot(slot);
  return message.empty() || SetWaypointLongName(slot, message);
}

}  // namespace

PendingWaypoint PendingWaypoint::FromFix(std::optional<LatLon> place) {
  const std::optional<FixRecord> fix = GetCurrentFix();
  PendingWaypoint waypoint = AtDefaultPosition();
  GeodeticPosition ground = fix ? GroundBelow(*fix) : GeodeticPosition();
  if (place) ground.latLon = *place;
  if (place || fix) waypoint.position = ground;
  if (!place) waypoint.source = JudgeCurrentFix();
  return waypoint;
}

PendingWaypoint PendingWaypoint::AtDefaultPosition() {
  return {
      .position = {FromDisplayDatum({GetGridOrigin(ReadCoordinateSystem(PositionDisplay::Primary)).position}).latLon}};
}

std::optional<PendingWaypoint> PendingWaypoint::FromSlot(int slot) {
  const std::optional<WaypointRecord> record = GetWaypoint(slot);
  if (!record) return std::nullopt;
  return PendingWaypoint{.name = record->name,
                         .icon = record->symbol,
                         .position = {record->position, record->altitude},
                         .message = GetWaypointLongName(slot).value_or(""),
                         .slot = slot,
                         .storedName = record->name};
}

bool PendingWaypoint::PrepareNewSlot(std::string_view base) {
  if (CountUserWaypoints() == kUserWaypointCount) {
    ShowError(TextId::WaypointMemoryFull);
    return false;
  }
  name = FindFreeWaypointName(base);
  return true;
}

std::optional<int> PendingWaypoint::Store() const {
  std::optional<int> target = FindOtherWaypointByName(*this);
  if (target && !ConfirmReplacing(*target, name)) return std::nullopt;

  target = FindOtherWaypointByName(*this);  // Anew: a host may have deleted it meanwhile, and filled its slot.
  if (!target) target = FindEditedWaypoint(*this);
  if (target) {
    PutWaypoint(MakeRecord(*this), *target);
  } else {
    target = AddWaypoint(MakeRecord(*this));
  }
  if (!target) {
    ShowError(TextId::WaypointMemoryFull);
    return std::nullopt;
  }
  const bool messageKept = StoreMessage(*target, message);
  RebuildRoutesUsingWaypoint(*target);
  SaveStoresOrWarn();
  if (!messageKept) ShowError(TextId::WaypointMessagesFull);
  return target;
}

}  // namespace plotvista
