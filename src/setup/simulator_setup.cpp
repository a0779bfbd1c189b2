#include "base/angles.h"
#include "core/navigate/simulator.h"
#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "core/store/track_log.h"
#include "core/values/units.h"
#include "setup/setup_pages.h"

namespace plotvista {
namespace {

constexpr double kSecondsPerHour = 3600;

class SimulatorScreen : public FormScreen {
 public:
  SimulatorScreen() : FormScreen(TextId::Simulate), options_(Simulator::Instance().options) {
    AddChoice<SimulatorMode>(TextId::Simulate, {PresentMode, [this](SimulatorMode mode) { SwitchTo(mode); }},
                             InOrder({TextId::Off, TextId::Auto, TextId::User}));
    AddSeparator();
    const double perMetrePerSecond = UnitOf(ReadSettings(setting::SpeedUnit)).perMetre * kSecondsPerHour;
    AddEntry(TextId::Speed, InUnits(options_.speed, perMetrePerSecond), NumberFormat(0, 999.9, 1));
    AddEntry(TextId::Heading, InUnits(options_.heading, ToDegrees(1)), NumberFormat(0, 359, 0));
  }

 private:
  static SimulatorMode PresentMode() {
    return HasStatus(Status::SimulatorRunning) ? Simulator::Instance().options.mode : SimulatorMode::Off;
  }

  /// A change steers a simulator that is running in the user's mode.
  Binding<double> InUnits(float& value, double factor) {
    return {[&value, factor] { return value * factor; },
            [this, &value, factor](double shown) {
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
