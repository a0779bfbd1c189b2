#include "search/screens/search_result_list_screen.h"

#include "base/text.h"
#include "core/editing/waypoint_editing.h"
#include "core/geodesy/great_circle.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "core/values/headings.h"
#include "core/values/lengths.h"
#include "kit/controls.h"
#include "mapview/art/icon_pictures.h"
#include "navscreens/waypoints/waypoint_actions.h"
#include "navscreens/waypoints/waypoint_screen.h"
#include "search/screens/object_info_screen.h"
#include "shell/screens.h"

namespace plotvista {
namespace {

constexpr int kNoSlot = -1;

/// From the cursor, else from the fix; empty without either.
std::string FormatLegTo(LatLon target, std::optional<LatLon> cursor) {
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!cursor && !fix) return {};
  const LatLon start = cursor ? *cursor : fix->position;
  const RouteLeg leg = ComputeDistanceBearing(start, target);
  return std::string(TrimLeft(FormatDistance(leg.length, ReadSettings(setting::DistanceUnit)))) + "  " +
         FormatHeading(leg.initialCourse, GetMagneticVariation(start));
}

/// The name above the description and the way there. The id is a waypoint's slot.
class HitRow final : public KitListItem {
 public:
  HitRow(const SearchHit& hit, std::optional<LatLon> cursor)
      : KitListItem(hit.name, hit.slot.value_or(kNoSlot)),
        description_(hit.description),
        position_(hit.position),
        cursor_(cursor) {}

  int Height() const override { return kNameHeight + kDetailHeight + 2 * kMargin; }

  void Draw(Painter& painter, Rect row, Colour ink) const override {
    painter.FillRect({row.left, row.bottom, row.right, row.bottom}, theme::kRule);
    Rect room = row.Inset(kIndent, kMargin);
    if (const std::optional<int> symbol = GetWaypointSymbol(id)) DrawIcon(painter, room, *symbol);
    painter.DrawText(room.CutTop(kNameHeight), text.Get(), {theme::kFont, Align::Left, ink});
    const std::string leg = FormatLegTo(position_, cursor_);
    painter.DrawText(room.CutRight(TextWidth(leg, kDetailFont) + kIndent), leg, {kDetailFont, Align::Right, ink});
    painter.DrawText(room, description_, {kDetailFont, Align::Left, ink});
  }

 private:
  static constexpr int kNameHeight = 15;
  static constexpr int kDetailHeight = 14;
  static constexpr int kMargin = 2;
  static constexpr int kIndent = 4;
  static constexpr int kIconSize = 22;
  static constexpr FontId kDetailFont = FontId::Arial11;

  /// On white also in the selected row, where a blue icon would vanish. Takes its place from `room`.
  static void DrawIcon(Painter& painter, Rect& room, int symbol) {
    const Rect plate = room.CutLeft(kIconSize).Centred(kIconSize, kIconSize);
    room.CutLeft(kIndent);
    painter.FillRoundedRect(plate, theme::kCornerRadius, theme::kWindow);
    painter.DrawSurfaceCentred(plate, GetWaypointIconImage(symbol));
  }

  std::string description_;
  LatLon position_;
  std::optional<LatLon> cursor_;
};

}  // namespace

SearchResultListScreen::SearchResultListScreen(KitText title, Source source, Picker picker)
    : SearchListDialog(std::move(title)),
      source_(std::move(source)),
      picker_(std::move(picker)),
      list_(Add<KitVerticalList>(Client())),
      nothingFound_(Add<KitLabel>(Client().Inset(8), TextId::NoObjectsFound,
                                  TextStyle{.font = FontId::BArial15, .align = Align::Centre, .multiline = true})) {
  Fill();
}

/// The selection stays on its waypoint, or else in its place.
void SearchResultListScreen::Fill() {
  const std::optional<int> selectedSlot = SelectedSlot();
  const int selectedRow = std::max(list_.SelectedIndex(), 0);
  const SearchHits hits = source_.search();
  list_.Clear();
  for (const SearchHit& hit : hits) {
    list_.Insert(list_.Count(), std::make_unique<HitRow>(hit, source_.cursor)).action = [this, hit] { Choose(hit); };
  }
  if (hits.size() == source_.limit) list_.AddToEnd("...", kNoSlot).action = [this] { Destroy(); };
  if (!selectedSlot || !list_.SelectId(*selectedSlot)) list_.Select(selectedRow);
  nothingFound_.SetVisible(hits.empty());
}

void SearchResultListScreen::Choose(const SearchHit& hit) {
  // A host may have put another waypoint in its slot since: then the list is to show what there is now.
  if (hit.slot && GetWaypointDisplayName(*hit.slot) != hit.name) return Post([this] { Fill(); });
  if (picker_) return picker_(hit);
  TheDesktop().Add<ObjectInfoScreen>(hit);
}

std::optional<int> SearchResultListScreen::SelectedSlot() const {
  const std::optional<int> id = list_.SelectedId();
  return id == kNoSlot ? std::nullopt : id;
}

bool SearchResultListScreen::OnKey(Key key) {
  if (key != Key::Menu) return SearchListDialog::OnKey(key);
  OpenContextMenu(SelectedSlot() && !picker_ ? ScreenKind::WaypointList : ScreenKind::Other);
  return true;
}

bool SearchResultListScreen::OnNotice(const KitNotice& notice) {
  const auto* const command = notice.As<CommandId>();
  const std::optional<int> slot = SelectedSlot();
  if (!command || !slot) return false;
  if (*command == CommandId::EditWaypoint) WaypointSaveScreen::Open(*slot);
  if (*command == CommandId::DeleteWaypoint && AskAndDeleteWaypoint(*slot) && !IsDestroyed()) Fill();
  return true;
}

void SearchResultListScreen::OnFocusGained() {
  if (source_.findsWaypoints) Fill();
}

}  // namespace plotvista
