#include "setup/receiver_mode_screen.h"

#include "core/alarms/alarm_monitor.h"
#include "core/store/status_word.h"
#include "jobs/screens/job_screen.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "receiver/solution/engine_interface.h"
#include "setup/setup_pages.h"
#include "shell/save_stores.h"

namespace plotvista {
namespace {

/// The raw-data file of a job and the base station end with the mode.
bool AskToEndDataCollection() {
  const std::string endOfBase = FormatText(TextId::AskClose, Text(TextId::BaseStation));
  if (TheBaseOutput().IsRunning() && !AskQuestion(endOfBase, TextId::Warning)) return false;
  if (!JobStore::Exists() || !JobStore::Instance().IsRecordingRawData()) return true;
  const bool mayClose = TheOpenJob().logger.AwaitsRawData()
                            ? AskToEndFeature()
                            : AskQuestion(FormatPattern("%s?", {Text(TextId::CloseJob)}), TextId::Warning);
  if (!mayClose) return false;
  CloseOpenJob();
  return true;
}

void StartRecording() {
  RenewDataCollectionAlarms();
  TheRawDataRecorder().StartWithNextEpoch();
}

void ChooseMode(ReceiverMode mode) {
  if (mode == ReadSettings(setting::ReceiverMode)) {
    // A full volume has ended the recording, and the user has made room.
    if (mode == ReceiverMode::PostProcessing) StartRecording();
    return;
  }
  if (!AskToEndDataCollection()) return;
  WriteSettings(setting::ReceiverMode, mode);
  SwitchReceiverMode();
  SaveStoresOrWarn();
}

void ApplyFastMode() { TheEngine().SetTtFstMode(ReadSettings(setting::RealTimeFastMode)); }

}  // namespace

ReceiverModeScreen::ReceiverModeScreen() : FormScreen(TextId::ReceiverMode) {
  AddChoice<ReceiverMode>(TextId::ReceiverMode, {Bind(setting::ReceiverMode).get, ChooseMode},
                          InOrder({TextId::Navigate, TextId::RealTime, TextId::PostProcessing}));
  AddSwitch(TextId::RealTimeFastMode, Bind(setting::RealTimeFastMode, [] {
              ApplyFastMode();
              SaveStoresOrWarn();
            }));
}

void ApplyReceiverMode() {
  const ReceiverMode mode = ReadSettings(setting::ReceiverMode);
  const bool surveying = mode != ReceiverMode::Navigation;
  if (surveying) {
    SetStatus(Status::SurveyModeFlag);
  } else {
    ClearStatus(Status::SurveyModeFlag);
  }
  SetDataCollectionActive(surveying);
  if (mode == ReceiverMode::PostProcessing) {
    WriteSettings(setting::RawDataInterval, 1);
    StartRecording();
  }
}

void SwitchReceiverMode() {
  if (TheBaseOutput().IsRunning()) TheBaseOutput().StopBaseCorrectionOutput();
  TheRawDataRecorder().StopRawDataSession();
  ApplyFastMode();
  ApplyReceiverMode();
}

}  // namespace plotvista
