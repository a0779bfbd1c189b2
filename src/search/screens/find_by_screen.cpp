#include "search/screens/find_by_screen.h"

#include "base/text.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "kit/controls.h"
#include "mapview/view/map_view.h"
#include "mapview/world/map_world.h"
#include "search/map_search.h"
#include "search/picked_place.h"
#include "search/waypoint_search.h"
#include "shell/screens.h"

namespace plotvista {
namespace {

constexpr std::size_t kMostByName = 500;
constexpr std::size_t kMostNearest = 50;

constexpr int kCaptionHeight = 22;
constexpr int kSwitchHeight = 34;
constexpr TextStyle kRowStyle{.font = FontId::BArial15};

/// The values are those of the setting.
enum class FindBy { Name, Nearest };

FindBy ReadFindBy() { return ReadSettings(setting::FindByChoice) == 0 ? FindBy::Name : FindBy::Nearest; }
void WriteFindBy(FindBy method) { WriteSettings(setting::FindByChoice, static_cast<int>(method)); }

/// While the map has a cursor, "nearest" means nearest to that.
std::optional<LatLon> GetMapCursorPosition() {
  if (!MapView::Exists() || !TheMapView().CursorActive()) return std::nullopt;
  return TheMapView().GetActiveViewPosition();
}

/// Both methods side by side, with the chosen one lit. It never takes the focus: its screen gives it Left and Right.
class FindBySwitch : public KitWidget {
 public:
  using KitWidget::KitWidget;

  void Draw(Painter& painter) override {
    DrawHalf(painter, FindBy::Name, TextId::Alphabetical);
    DrawHalf(painter, FindBy::Nearest, GetMapCursorPosition() ? TextId::NearCursor : TextId::Nearest);
  }

  TapTarget TargetAt(Point point) const override { return {HalfOf(MethodAt(point)), {}}; }

  bool OnTap(Point point) override {
    WriteFindBy(MethodAt(point));
    return true;
  }

 private:
  FindBy MethodAt(Point point) const { return HalfOf(FindBy::Name).Contains(point) ? FindBy::Name : FindBy::Nearest; }
  Rect HalfOf(FindBy method) const { return Bounds().Column(static_cast<int>(method), 2); }

  void DrawHalf(Painter& painter, FindBy method, TextId text) const {
    constexpr int kArrowRoom = 14;
    constexpr int kArrowSize = 5;
    const bool chosen = method == ReadFindBy();
    const Colour ink = chosen ? theme::kTitleText : theme::kText;
    Rect area = HalfOf(method).Inset(1, 0);
    painter.FillRoundedRect(area, theme::kCornerRadius, chosen ? theme::kTitleBar : theme::kButton);
    const bool left = method == FindBy::Name;
    const Rect arrow = left ? area.CutLeft(kArrowRoom) : area.CutRight(kArrowRoom);
    painter.FillArrow(arrow.Centre(), kArrowSize, left ? Direction::Left : Direction::Right, ink);
    painter.DrawText(area.Inset(2, 0), Text(text), {theme::kFont, Align::Centre, ink});
  }
};

/// Stays open below the results, for another try.
class NameEntry : public TextEntryPopup {
 public:
  NameEntry(KitText title, Receiver search)
      : TextEntryPopup(std::move(title), kLongestObjectName, "", {}, TextId::FindAlphabetical),
        search_(std::move(search)) {}

 private:
  void Accept() override { search_(std::string(TrimLeft(GetEntryFieldText()))); }

  Receiver search_;
};

MapSet& Maps() { return MapWorld::Instance().Set(); }

std::optional<LatLon> Origin() {
  if (const std::optional<LatLon> cursor = GetMapCursorPosition()) return cursor;
  const std::optional<FixRecord> fix = GetCurrentFix();
  return fix ? std::optional(fix->position) : std::nullopt;
}

/// Tells the user when there is none.
std::optional<LatLon> RequireOrigin() {
  const std::optional<LatLon> position = Origin();
  if (!position) ShowError(TextId::PositionFixNotComputed);
  return position;
}

}  // namespace

FindByScreen::FindByScreen(KitText title, std::optional<Request> request)
    : SearchListDialog(std::move(title)), request_(std::move(request)) {
  Rect room = Client();
  Add<KitLabel>(room.CutTop(kCaptionHeight).Inset(4, 0), TextId::FindBy, TextStyle{.font = theme::kBodyFont});
  Add<FindBySwitch>(room.CutTop(kSwitchHeight).Inset(3, 3));
  auto& list = Add<KitVerticalList>(room, Frame::None, kRowStyle);
  list.AddSeparator();
  list.AddToEnd(TextId::UserWaypoint, [this] { FindWaypoints(); });
  if (!MapWorld::Exists()) return;
  for (const MapTopic& topic : ListMapTopics(Maps())) list.AddToEnd(topic.title, [this, topic] { NarrowDown(topic); });
}

bool FindByScreen::OnKey(Key key) {
  if (key != Key::Left && key != Key::Right) return SearchListDialog::OnKey(key);
  WriteFindBy(key == Key::Left ? FindBy::Name : FindBy::Nearest);
  return true;
}

void FindByScreen::FindWaypoints() {
  const auto show = [this](std::function<SearchHits()> search) {
    ShowResults(TextId::UserWaypoint, {.search = std::move(search), .findsWaypoints = true});
  };
  if (ReadFindBy() == FindBy::Name) {
    TheDesktop().Add<NameEntry>(TextId::UserWaypoint, [show](const std::string& prefix) {
      show([prefix] { return FindWaypointsByName(prefix); });
    });
  } else if (RequireOrigin()) {
    show([cursor = GetMapCursorPosition()] { return FindNearestWaypoints(cursor); });
  }
}

void FindByScreen::NarrowDown(const MapTopic& topic) {
  const std::vector<MapTopic> subtopics = ListSubtopics(Maps(), topic);
  if (subtopics.size() <= 1) return FindMapObjects(topic);
  const bool ofCategories = topic.category.empty();
  auto& screen = TheDesktop().Add<SearchListDialog>(ofCategories ? KitText(TextId::Category) : KitText(topic.title));
  auto& list = screen.Add<KitVerticalList>(screen.Client(), Frame::None, kRowStyle);
  list.AddToEnd(ofCategories ? TextId::All : TextId::AllSubcategories, [this, topic] { FindMapObjects(topic); });
  list.AddSeparator();
  for (const MapTopic& subtopic : subtopics) list.AddToEnd(subtopic.title, [this, subtopic] { NarrowDown(subtopic); });
}

void FindByScreen::FindMapObjects(const MapTopic& topic) {
  if (ReadFindBy() == FindBy::Name) {
    TheDesktop().Add<NameEntry>(topic.title, [this, topic](const std::string& prefix) {
      const auto search = [=] { return FindMapObjectsByName(Maps(), topic, prefix, Origin(), kMostByName); };
      ShowResults(topic.title, {.search = search, .limit = kMostByName});
    });
  } else if (const std::optional<LatLon> origin = RequireOrigin()) {
    ShowResults(topic.title, {.search = [=] { return FindNearestMapObjects(Maps(), topic, *origin, kMostNearest); }});
  }
}

void FindByScreen::ShowResults(KitText title, SearchResultListScreen::Source source) {
  if (ReadFindBy() == FindBy::Nearest) source.cursor = GetMapCursorPosition();
  SearchResultListScreen::Picker picker;
  if (request_) picker = [this](const SearchHit& hit) { Answer(hit); };
  TheDesktop().Add<SearchResultListScreen>(std::move(title), std::move(source), std::move(picker));
}

void FindByScreen::Answer(const SearchHit& hit) {
  const auto closeAndAnswer = [this](RoutePointRef point) {
    while (!IsDestroyed()) TheDesktop().FrontWindow()->Destroy();
    request_->receiver(point);
  };
  if (!HandOverHit(hit, request_->purpose, closeAndAnswer)) ShowError(TextId::WaypointMemoryFull);
}

}  // namespace plotvista
