#include "setup/register_setup.h"

#include "setup/initialise_screens.h"
#include "setup/language_screen.h"
#include "setup/receiver_mode_screen.h"
#include "setup/setup_menu_screen.h"

namespace plotvista {

void RegisterSetup(Shell& shell) {
  shell.RegisterScreen<SetupMenuScreen>(CommandId::Setup);
  shell.RegisterScreen<ReceiverModeScreen>(CommandId::ReceiverMode);
  shell.RegisterScreen<RegionScreen>(CommandId::ChooseRegion);
  shell.RegisterCommand(CommandId::FirstLanguage,
                        [] { TheDesktop().Add<LanguageScreen>(LanguageScreen::Occasion::FirstStart); });
}

}  // namespace plotvista
