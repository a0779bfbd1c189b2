#include "shell/menu/sibling_program.h"

#include "kit/controls/label.h"
#include "platform/process.h"
#include "shell/screens/message_boxes.h"

namespace plotvista {
namespace {

/// Names the program that is being waited for, and keeps all input from the screens below.
class SiblingNotice : public KitWindow {
 public:
  explicit SiblingNotice(std::string_view name) : KitWindow(kScreenRect.Centred(210, 50), Frame::Thick) {
    Add<KitLabel>(Client(), name, TextStyle{.align = Align::Centre});
  }
};

void TellCannotRun(std::string_view name) { ShowError(FormatPattern("%s$%s", {Text(TextId::CannotRun), name})); }

void AwaitEnd(ChildProcess& program, std::string_view name) {
  auto& notice = TheDesktop().Add<SiblingNotice>(name);
  TheDesktop().RunUntil([&program] { return program.Wait(Duration::zero()).has_value(); });
  notice.Destroy();
}

}  // namespace

void RunSiblingProgram(std::string_view name) {
  if (Result<ChildProcess> program = StartSiblingProgram(name)) {
    AwaitEnd(*program, name);
  } else {
    TellCannotRun(name);
  }
}

bool IsSiblingProgramRunning() { return TheDesktop().FindWindow<SiblingNotice>() != nullptr; }

void RegisterDgpsConfiguration(Shell& shell, std::function<void()> releasePorts, std::function<void()> reopenPorts) {
  shell.RegisterCommand(CommandId::DgpsConfiguration,
                        [release = std::move(releasePorts), reopen = std::move(reopenPorts)] {
                          constexpr std::string_view kProgram = "DGPSConfiguration.exe";
                          if (!FindSiblingProgram(kProgram)) return TellCannotRun(kProgram);
                          release();
                          Result<ChildProcess> program = StartSiblingProgram(kProgram);
                          if (program) AwaitEnd(*program, kProgram);
                          reopen();
                          if (!program) TellCannotRun(kProgram);
                        });
}

}  // namespace plotvista
