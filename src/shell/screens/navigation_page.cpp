#include "shell/screens/navigation_page.h"

#include <iterator>

#include "base/text.h"
#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "shell/menu/context_menu.h"
#include "shell/shell.h"

namespace plotvista {
namespace {

/// In the order of PageId.
constexpr PageBit kPageBits[] = {
    PageBit::SatelliteStatus,   PageBit::Map,  PageBit::Compass, PageBit::LargeData, PageBit::Position,
    PageBit::SecondaryPosition, PageBit::Road, PageBit::Data,    PageBit::Speed,
};
constexpr int kPageCount = std::size(kPageBits);

/// The nearest other page that takes part in the cycle.
std::optional<PageId> NeighbourOf(PageId page, int direction) {
  const Flags<PageBit> mask = ReadSettings(setting::PageMask);
  for (int steps = 1; steps < kPageCount; ++steps) {
    const int number = (static_cast<int>(page) + kPageCount + direction * steps) % kPageCount;
    if (mask.Has(kPageBits[number]) && TheShell().HasPage(PageId{number})) return PageId{number};
  }
  return std::nullopt;
}

std::string DestinationName() {
  const std::optional<int> slot = GetTargetWaypoint();
  return slot ? GetWaypointDisplayName(*slot) : std::string();
}

}  // namespace

KitTitleBar& NavigationPage::AddPageTitle() {
  constexpr std::size_t kLongestTitle = 19;
  return AddTitle([] { return FormatDestinationText(kLongestTitle); });
}

bool NavigationPage::OnKey(Key key) {
  switch (key) {
    case Key::NextPage: TurnPage(1); return true;
    case Key::Escape: TurnPage(-1); return true;
    case Key::Menu: OpenContextMenu(kind_); return true;
    case Key::Survey: ShowSurveySettingsScreen(); return true;
    case Key::Mark: TheShell().Run(CommandId::MarkCurrentFix); return true;
    default: return KitDecoratedWindow::OnKey(key);
  }
}

void NavigationPage::TurnPage(int direction) {
  const std::optional<PageId> page = NeighbourOf(ReadSettings(setting::CurrentPage), direction);
  if (!page) return;
  WriteSettings(setting::CurrentPage, *page);
  Destroy();
  TheShell().OpenPage(*page);
}

void OpenStartPage() {
  PageId page = ReadSettings(setting::CurrentPage);
  if (!TheShell().HasPage(page)) page = NeighbourOf(page, 1).value_or(page);
  WriteSettings(setting::CurrentPage, page);  // Also replaces a stored number that is no page.
  TheShell().OpenPage(page);
}

void ShowSurveySettingsScreen() {
  const bool surveyOpen = TheShell().Queries().isSurveyOpen();
  if (!surveyOpen && !TheShell().IsOffered(CommandId::SurveySettings)) return;
  if (KitWindow* const front = TheDesktop().FrontWindow()) front->Destroy();
  if (!surveyOpen) TheShell().Run(CommandId::SurveySettings);
}

std::string FormatDestinationText(std::size_t width) {
  return (std::string(Text(TextId::ToLabel)) + DestinationName()).substr(0, width);
}

}  // namespace plotvista
