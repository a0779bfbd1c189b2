#include "setup/register_setup.h"

#include "setup/language_screen.h"

namespace plotvista {

void RegisterSetup(Shell& shell) {
  shell.RegisterCommand(CommandId::FirstLanguage,
                        [] { TheDesktop().Add<LanguageScreen>(LanguageScreen::Occasion::FirstStart); });
}

}  // namespace plotvista
