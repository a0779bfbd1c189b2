#include "shell/shell.h"

#include <algorithm>
#include <ranges>

#include "base/code_page.h"
#include "core/store/memory_file.h"
#include "core/store/settings.h"
#include "platform/failure_log.h"
#include "shell/screens/message_boxes.h"
#include "shell/screens/unsaved_changes.h"

namespace plotvista {
namespace {

constexpr CommandId kScreensOwnCommands[] = {
    CommandId::Customize,           CommandId::CreateRoute,  CommandId::ActivateRoute,    CommandId::DeactivateRoute,
    CommandId::EditRoute,           CommandId::ReverseRoute, CommandId::DeleteRoute,      CommandId::ActivateBacktrack,
    CommandId::DeactivateBacktrack, CommandId::AdvanceLeg,   CommandId::SaveTrackToRoute, CommandId::MapViewRoute,
    CommandId::SelectLeg,           CommandId::SaveRoute,    CommandId::InsertRoutePoint, CommandId::ReplaceRoutePoint,
    CommandId::DeleteRoutePoint,    CommandId::EditWaypoint, CommandId::DeleteWaypoint,
};

bool ConfirmLeavingAll() {
  const std::vector<KitWindow*> windows = TheDesktop().Windows();
  return std::ranges::all_of(windows | std::views::reverse, [](KitWindow* window) {
    auto* const changes = dynamic_cast<UnsavedChanges*>(window);
    return !changes || window->IsDestroyed() || changes->ConfirmLeaving();
  });
}

}  // namespace

Shell::Shell() {
  RegisterCommand(CommandId::Exit, [this] { AskToEnd([this] { RequestExit(ExitKind::Final); }); });
  for (const CommandId command : kScreensOwnCommands) RegisterNotice(command);
}

void Shell::OpenPage(PageId page) {
  if (HasPage(page)) pages_.at(page)();
  hasOpenedPage_ = true;
}

void Shell::RegisterCommand(CommandId command, Action run, Condition offered) {
  commands_[command] = {std::move(run), std::move(offered)};
}

void Shell::RegisterNotice(CommandId command, Condition offered) {
  const auto tellFrontWindow = [command] {
    if (KitWindow* const front = TheDesktop().FrontWindow()) front->PostNotice(command);
  };
  RegisterCommand(command, tellFrontWindow, std::move(offered));
}

bool Shell::IsOffered(CommandId command) const {
  const auto found = commands_.find(command);
  return found != commands_.end() && (!found->second.offered || found->second.offered());
}

bool Shell::Run(CommandId command) const {
  if (!IsOffered(command)) return false;
  commands_.at(command).run();
  return true;
}

bool Shell::ConfirmEndOfActivities() const {
  return std::ranges::all_of(activities_, [](const Condition& mayEnd) { return mayEnd(); });
}

Result<void> Shell::SaveAll() const {
  const auto failed = std::ranges::count_if(recordings_, [](const Condition& save) { return !save(); });
  Result<void> saved = SaveMemoryFile();
  if (saved && failed > 0) return Failure{Windows1252ToUtf8(Text(TextId::ErrorWritingFile))};
  return saved;
}

void Shell::AskToEnd(const Action& end) {
  if (std::exchange(asksToEnd_, true)) return;
  const bool mayEnd = ConfirmEndOfActivities() && ConfirmLeavingAll();
  if (mayEnd && (SaveAll() || AskQuestion(TextId::AskExitUnsaved, TextId::Warning))) end();
  asksToEnd_ = false;
}

void Shell::RequestExit(ExitKind kind) {
  if (kind == ExitKind::Restart) restartRequested_ = true;
  TheDesktop().Quit();
}

void RestartWithoutStartUpScreens() {
  WriteSettings(setting::StartKind, StartKind::SkipSplash);
  if (const Result<void> saved = SaveMemoryFile(); !saved) return ReportFailure(saved.Error());
  RequestExit(ExitKind::Restart);
}

}  // namespace plotvista
