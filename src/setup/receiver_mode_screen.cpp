#include "setup/receiver_mode_screen.h"

#include "core/alarms/alarm_monitor.h"
#include "core/store/status_word.h"
#include "setup/setup_pages.h"

namespace plotvista {

ReceiverModeScreen::ReceiverModeScreen() : FormScreen(TextId::ReceiverMode) {
  AddChoice(TextId::ReceiverMode,
            Bind(setting::ReceiverMode,
                 [] {
                   ApplyReceiverMode();
                   SaveOrReport();
                 }),
            InOrder({TextId::Navigate, TextId::RealTime, TextId::PostProcessing}));
  AddSwitch(TextId::RealTimeFastMode, Bind(setting::RealTimeFastMode, SaveOrReport));
}

void ApplyReceiverMode() {
  const bool surveying = ReadSettings(setting::ReceiverMode) != ReceiverMode::Navigation;
  if (surveying) {
    SetStatus(Status::SurveyMode);
  } else {
    ClearStatus(Status::SurveyMode);
  }
  SetDataCollectionActive(surveying);
}

}  // namespace plotvista
