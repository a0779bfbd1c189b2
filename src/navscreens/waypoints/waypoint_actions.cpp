#include "navscreens/waypoints/waypoint_actions.h"

#include "core/editing/route_editing.h"
#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/waypoint_store.h"
#include "shell/save_stores.h"
#include "shell/screens.h"

namespace plotvista {
namespace {

bool ConfirmGoto(std::string_view name, GotoQuestion question) {
  constexpr std::size_t kLongestName = 10;
  const bool replaces = GetTargetWaypoint() && !GetActiveRoute();
  if (!replaces && question == GotoQuestion::Skip) return true;
  std::string text(Text(replaces ? TextId::AskReplaceGoto : TextId::GotoPrefix));
  return AskQuestion(text.append(name.substr(0, kLongestName)) + '?', TextId::Attention, Answer::Yes);
}

bool FinishGoto(KitWidget& owner, bool started) {
  if (!started) {
    ShowError(TextId::PositionFixNotComputed);
    return false;
  }
  owner.Destroy();
  TheDesktop().PostKey(Key::NextPage);
  return true;
}

}  // namespace

bool StartGoto(KitWidget& owner, int slot, GotoQuestion question) {
  const std::optional<WaypointName> name = GetWaypointName(slot);
  if (!name || !ConfirmGoto(GetWaypointDisplayName(slot), question)) return false;
  // Only while it is the one that the question has named.
  return GetWaypointName(slot) == name && FinishGoto(owner, ReplaceGoTo(slot));
}

bool StartGoto(KitWidget& owner, std::string_view name, LatLon position, GotoQuestion question) {
  return ConfirmGoto(name, question) && FinishGoto(owner, GoToPlace(name, position));
}

bool AskAndDeleteWaypoint(int slot) {
  const std::optional<WaypointName> name = GetWaypointName(slot);
  if (!name || !AskQuestion(FormatText(TextId::AskDelete, *name), TextId::Warning)) return false;
  if (IsWaypointOnAnyWay(slot) && !AskQuestion(TextId::AskWaypointUsedInRoute, TextId::Attention)) return false;
  if (GetWaypointName(slot) != name) return false;  // A host may have put another one there meanwhile.
  if (GetWaypointUse(slot) & kUsedByGoTo) CancelGoTo();
  RemoveWaypointFromRoutes(slot);
  const bool deleted = DeleteWaypoint(slot);
  SaveStoresOrWarn();
  return deleted;
}

}  // namespace plotvista
