#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "base/singleton.h"
#include "core/store/setting_values.h"
#include "kit/desktop.h"
#include "shell/command_id.h"

namespace plotvista {

/// What the shell asks of the folders above it. Each answers "none" until its folder sets it.
struct ShellQueries {
  /// Of the open map set.
  std::function<std::vector<std::string>()> copyrightLines = [] { return std::vector<std::string>(); };
  /// Whether a survey's session screen is on the desktop.
  std::function<bool()> isSurveyOpen = [] { return false; };
  /// The name of the feature's type, while a feature of the job is the navigation target.
  std::function<std::optional<std::string>()> goToFeatureType = [] { return std::optional<std::string>(); };
};

enum class ExitKind { Final, Restart };

/// Where the feature folders register their pages and commands, each in one `Register...(Shell&)` that the application
/// calls. Main thread only, unless stated.
class Shell : public Singleton<Shell> {
 public:
  using Action = std::function<void()>;
  using Condition = std::function<bool()>;

  Shell();

  /// `open` puts the page on the desktop. Page cycling passes over a page that is not registered.
  void RegisterPage(PageId page, Action open) { pages_[page] = std::move(open); }
  template <typename Page>
  void RegisterPage(PageId page) {
    RegisterPage(page, [] { TheDesktop().Add<Page>(); });
  }
  bool HasPage(PageId page) const { return pages_.contains(page); }
  void OpenPage(PageId page);
  /// Whether the start-up screens are over.
  bool HasOpenedPage() const { return hasOpenedPage_; }

  /// A menu shows the command's line from now on, whenever `offered` holds.
  void RegisterCommand(CommandId command, Action run, Condition offered = {});
  /// A command that opens a screen.
  template <typename Screen>
  void RegisterScreen(CommandId command, Condition offered = {}) {
    RegisterCommand(
        command, [] { TheDesktop().Add<Screen>(); }, std::move(offered));
  }
  /// A command for the screen that opened the menu, whose OnNotice gets it: `notice.As<CommandId>()`.
  void RegisterNotice(CommandId command, Condition offered = {});

  bool IsOffered(CommandId command) const;
  /// False, and nothing happens, when the command is not offered.
  bool Run(CommandId command) const;

  /// For something that ends with the program, such as a survey. While it is under way, `mayEnd` asks the user.
  void RegisterActivity(Condition mayEnd) { activities_.push_back(std::move(mayEnd)); }
  /// False when an activity is to go on.
  bool ConfirmEndOfActivities() const;
  /// `save` puts on its medium what is being recorded, and is false when that fails.
  void RegisterRecording(Condition save) { recordings_.push_back(std::move(save)); }
  /// All recordings and the stores, before the program ends: while the user can still make room for what would be lost.
  Result<void> SaveAll() const;
  /// Calls `end`, which ends the program, unless the user would rather go on with an activity or save what could not be
  /// saved. Closing the window once more, while a question is open, asks no other.
  void AskToEnd(const Action& end);

  ShellQueries& Queries() { return queries_; }

  /// From any thread: ends the main loop and every modal one; the orderly exit follows.
  void RequestExit(ExitKind kind);
  bool IsRestartRequested() const { return restartRequested_; }

 private:
  struct Handler {
    Action run;
    Condition offered;
  };

  std::map<PageId, Action> pages_;
  std::map<CommandId, Handler> commands_;
  std::vector<Condition> activities_;
  std::vector<Condition> recordings_;
  ShellQueries queries_;
  bool hasOpenedPage_ = false;
  bool asksToEnd_ = false;
  std::atomic<bool> restartRequested_ = false;
};

inline Shell& TheShell() { return Shell::Instance(); }

inline void RequestExit(ExitKind kind = ExitKind::Final) { TheShell().RequestExit(kind); }

/// For a change that needs a fresh start: saves the stores and restarts, straight to the start page. The program stays
/// when they cannot be saved, as the change would be lost with all the rest. Any thread.
void RestartWithoutStartUpScreens();

}  // namespace plotvista
