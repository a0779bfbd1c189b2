#include "tests/support/shell/test_shell.h"

namespace plotvista::test {

RecordingPage::RecordingPage(PageId page, ScreenKind kind) : NavigationPage(kind) {
  AddTitle("Page " + std::to_string(static_cast<int>(page)));
}

void RecordingPage::FillIn(Shell& shell) {
  for (int number = 0; number <= static_cast<int>(PageId::Speed); ++number) {
    const PageId page{number};
    if (!shell.HasPage(page)) shell.RegisterPage(page, [page] { TheDesktop().Add<RecordingPage>(page); });
  }
}

bool RecordingPage::OnKey(Key key) {
  keys.push_back(key);
  return NavigationPage::OnKey(key);
}

bool RecordingPage::OnNotice(const KitNotice& notice) {
  const auto* const command = notice.As<CommandId>();
  if (command) commands.push_back(*command);
  return command != nullptr;
}

}  // namespace plotvista::test
