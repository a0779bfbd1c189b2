#include <algorithm>

#include "base/measures.h"
#include "base/text.h"
#include "core/navigate/clear_memory.h"
#include "core/navigate/simulator.h"
#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "core/values/headings.h"
#include "core/values/units.h"
#include "jobs/logging/job_store.h"
#include "receiver/solution/base_output.h"
#include "setup/setup_pages.h"

namespace plotvista {
namespace {

/// Radians from true north, typed in the unit and from the north that the pages show headings in.
EntryFormat<float> HeadingFormat() {
  const std::optional<FixRecord> fix = GetCurrentFix();
  const float variation = fix ? GetMagneticVariation(fix->position) : 0;
  const auto build = [variation](float heading) {
    const std::string text = FormatHeading(heading, variation);
    return EntryField{text, std::string(std::ranges::count_if(text, IsDigit), 'n') + 's'};
  };
  return {build, [variation](std::string_view text) { return ParseHeadingEntry(text, variation); },
          TextId::HeadingInvalid};
}

bool IsCollecting() {
  const bool logsFeature =
      JobStore::Exists() && JobStore::Instance().IsJobOpen() && TheOpenJob().logger.GetCurrentFeature();
  return logsFeature || TheShell().Queries().isSurveyOpen();
}

class SimulatorScreen : public FormScreen {
 public:
  SimulatorScreen() : FormScreen(TextId::Simulate), options_(SimulatorState::Instance().options) {
    AddChoice<SimulatorMode>(TextId::Simulate, {PresentMode, [this](SimulatorMode mode) { SwitchTo(mode); }},
                             InOrder({TextId::Off, TextId::Auto, TextId::User}));
    AddSeparator();
    const double perMetrePerSecond = UnitOf(ReadSettings(setting::SpeedUnit)).perMetre * kSecondsPerHour;
    AddEntry(TextId::Speed, Steering<double>(options_.speed, perMetrePerSecond), NumberFormat(0, 999.9, 1));
    AddEntry(TextId::Heading, Steering<float>(options_.heading), HeadingFormat());
  }

 private:
  static SimulatorMode PresentMode() {
    return HasStatus(Status::SimulatorRunning) ? SimulatorState::Instance().options.mode : SimulatorMode::Off;
  }

  /// A change steers a simulator that is running in the user's mode.
  template <typename Shown>
  Binding<Shown> Steering(float& value, Shown factor = 1) {
    return {[&value, factor] { return value * factor; },
            [this, &value, factor](Shown shown) {
              value = static_cast<float>(shown / factor);
              if (PresentMode() == SimulatorMode::User) SwitchTo(SimulatorMode::User);
            }};
  }

  void SwitchTo(SimulatorMode mode) {
    const bool running = PresentMode() != SimulatorMode::Off;
    if (mode == SimulatorMode::Off) {
      if (running) Stop();
      return;
    }
    if (!running && !MayStart()) return;
    options_.mode = mode;
    options_.withoutRoute = mode == SimulatorMode::User;
    if (!StartSimulator(options_) && !AskQuestion(TextId::AskContinueWithoutRoute, TextId::Warning)) Stop();
  }

  static bool MayStart() {
    if (!GetCurrentFix()) {
      ShowError(TextId::SimulateNeedsPosition);
      return false;
    }
    if (IsCollecting() || TheBaseOutput().IsRunning()) {
      ShowError(TextId::NoSimulateDuringSurvey);
      return false;
    }
    if (!AskQuestion(TextId::AskActivateSimulate, TextId::Warning)) return false;
    ClearTrackLogAndRedraw();
    return true;
  }

  static void Stop() {
    StopSimulator();
    ClearTrackLogAndRedraw();
  }

  SimulatorOptions options_;
};

}  // namespace

void OpenSimulatorSetup() { TheDesktop().Add<SimulatorScreen>(); }

}  // namespace plotvista
