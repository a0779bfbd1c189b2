#include "navscreens/mapviews/path_check_screen.h"

#include "core/store/fix_store.h"
#include "core/store/route_store.h"
#include "mapview/relief/elevations.h"
#include "mapview/screens/elevation_profile_screen.h"
#include "mapview/screens/map_panes.h"
#include "navscreens/mapviews/path_route.h"
#include "shell/save_stores.h"
#include "surveydata/antenna.h"
#include "texts/format_text.h"

namespace plotvista {
namespace {

/// Metres.
constexpr float kShortestStep = 1;

}  // namespace

PathCheckScreen::PathCheckScreen() {
  const auto secondLine = [this] {
    return hint_ == Hint::MarkOrExit ? std::string(Text(TextId::EscToExit)) : FormatLegText();
  };
  ShowPane(Add<MapTextPane>([this] { return HintText(); }, secondLine));
  Map().onCursorMoved = [this] { hint_ = Hint::None; };
}

std::string_view PathCheckScreen::HintText() const {
  switch (hint_) {
    case Hint::Mark:
    case Hint::MarkOrExit: return Text(TextId::GotoToMark);
    case Hint::EnterToEnd: return Text(TextId::EnterToEnd);
    case Hint::MenuToEnd: return Text(TextId::MenuToEnd);
    case Hint::None: break;
  }
  return {};
}

bool PathCheckScreen::OnKey(Key key) {
  switch (key) {
    case Key::Survey:
    case Key::Mark: AddPoint(); return true;
    case Key::Enter: ShowProfile(); return true;
    case Key::Menu: OpenMenu(); return true;
    default: return MapScreen::OnKey(key);
  }
}

void PathCheckScreen::AddPoint() {
  const LatLon point = TheMapView().GetActiveViewPosition();
  std::vector<LatLon> path = Path();
  if (path.size() == kMaxRoutePoints) return;
  if (!path.empty() && ComputeDistanceBearing(path.back(), point).length <= kShortestStep) return;
  path.push_back(point);
  if (path.size() > 1) hint_ = HasReliefLayer() ? Hint::EnterToEnd : Hint::MenuToEnd;
  SetLines({.path = std::move(path)});
  TheMapView().SetReferencePosition(point);
}

void PathCheckScreen::ShowProfile() {
  const std::optional<MapObject>& road = TheMapView().Info().profileObject;
  if (Path().size() < 2 && road) {
    hint_ = Hint::Mark;
    ShowRoadProfile(*road);
  } else if (Path().size() >= 2 && HasReliefLayer()) {
    hint_ = Hint::MarkOrExit;
    ShowPathProfile(Path());
  }
}

void PathCheckScreen::OpenMenu() {
  if (Path().empty()) return;
  hint_ = Hint::MarkOrExit;
  auto& menu = TheDesktop().Add<ListPopup>(kScreenRect.Centred(200, 72), TextId::PathCheck);
  KitVerticalList& list = menu.AddList({.font = FontId::BArial15});
  const auto addLine = [&](TextId text, void (PathCheckScreen::*action)()) {
    list.AddToEnd(text, [this, &menu, action] {
      menu.Destroy();
      (this->*action)();
    });
  };
  addLine(TextId::Clear, &PathCheckScreen::ClearPath);
  if (Path().size() > 1) addLine(TextId::SaveToRte, &PathCheckScreen::SaveToRoute);
}

void PathCheckScreen::ClearPath() {
  SetLines({});
  TheMapView().SetReferencePosition(std::nullopt);
}

void PathCheckScreen::SaveToRoute() {
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (const std::optional<int> route = SavePathAsRoute(Path(), fix ? GroundBelow(*fix).height : 0)) {
    SaveStoresOrWarn();
    ShowBriefInfo(FormatPattern("%s %02d", {Text(TextId::SavingToRoute), *route + 1}));
  } else {
    ShowMessage(TextId::CouldNotBeSaved, TextId::PathCheck);
  }
  TheDesktop().PostKey(Key::NextPage);
}

}  // namespace plotvista
