#include "setup/setup_menu_screen.h"

#include <array>
#include <numeric>

#include "setup/initialise_screens.h"
#include "setup/language_screen.h"
#include "setup/setup_pages.h"
#include "shell/contrast.h"
#include "shell/menu/sibling_program.h"
#include "shell/save_stores.h"

namespace plotvista {
namespace {

Options ContrastSteps() {
  std::array<int, kHighestContrast + 1> steps{};
  std::iota(steps.begin(), steps.end(), 0);
  return Numbers(steps);
}

/// The keys make no sound in any mode, so only the alarms' half of the setting is offered.
BeeperMode AudibleBeeperMode() {
  return BeepsForAlarms(ReadSettings(setting::BeeperMode)) ? BeeperMode::Alarms : BeeperMode::Off;
}

void OpenCoordinateMenu() {
  FormScreen& form = OpenForm(TextId::CoordSystem);
  form.AddAction(TextId::Primary, [] { OpenCoordinateSetup(PositionDisplay::Primary); });
  form.AddAction(TextId::Secondary, [] { OpenCoordinateSetup(PositionDisplay::Secondary); });
}

}  // namespace

SetupMenuScreen::SetupMenuScreen() : FormScreen(TextId::SetupMenu) {
  AddAction(TextId::Initialize, [] { TheDesktop().Add<RegionScreen>(); });
  AddAction(TextId::MapSetup, OpenMapSetup);
  AddAction(TextId::SelectMap, OpenMapSelection);
  AddAction(TextId::NavScreens, OpenNavScreensSetup);
  AddAction(TextId::CoordSystem, OpenCoordinateMenu);
  AddChoice(TextId::ElevMode, Bind(setting::ElevationMode), InOrder({TextId::Fix3d, TextId::Fix2d}));
  AddAction(TextId::NavUnits, OpenUnitsSetup);
  AddChoice(TextId::TimeFormat, Bind(setting::TimeFormat),
            InOrder({TextId::Local24Hours, TextId::LocalAmPm, TextId::Utc}));
  AddChoice(TextId::NorthReference, Bind(setting::NorthReference), InOrder({TextId::True, TextId::Magnetic}));
  if (TheShell().IsOffered(CommandId::Alarms)) AddAction(TextId::Alarms, [] { TheShell().Run(CommandId::Alarms); });
  AddChoice<BeeperMode>(TextId::Beeper, {AudibleBeeperMode, Bind(setting::BeeperMode).set},
                        {{TextId::Off, BeeperMode::Off}, {TextId::AlarmsOnly, BeeperMode::Alarms}});
  AddAction(TextId::Simulate, OpenSimulatorSetup);
  AddAction(TextId::NmeaOutput, OpenNmeaSetup);
  AddAction(TextId::Storage, ChooseStorage, [] {
    return Text(ReadSettings(setting::DataVolume) == DataVolume::Card ? TextId::SdCard : TextId::InternalMemory);
  });
  AddAction(TextId::ClearMemory, OpenClearMemoryMenu);
  AddChoice(TextId::Contrast, Bind(setting::Contrast, ApplyDisplayContrast), ContrastSteps());
  AddAction(TextId::Language, [] { TheDesktop().Add<LanguageScreen>(); });
  AddSeparator();
  AddAction(TextId::Display, [] { RunSiblingProgram("lcdcontrol.exe"); });
  AddAction("Bluetooth", [] { RunSiblingProgram("btmanager.exe"); });
}

void SetupMenuScreen::OnDestroy() { TheDesktop().Post(SaveStoresOrWarn); }

}  // namespace plotvista
