#include "survey/rtk_init_popup.h"

#include <algorithm>
#include <cmath>

#include "platform/time/sleep_watch.h"
#include "platform/time/week_time.h"
#include "receiver/internal/receiver_requests.h"
#include "receiver/solution/engine_interface.h"
#include "receiver/solution/rtk_initialisation.h"
#include "receiver/solution/solution_intake.h"
#include "survey/control_point_screens.h"
#include "survey/survey_fields.h"
#include "survey/survey_rows.h"
#include "surveydata/antenna.h"

namespace plotvista {
namespace {

WeekTime NewestEpoch() {
  const engine::GpsTime time = TheEngine().GetLastRoverTime();
  return {time.week, time.seconds};
}

/// The engine is held to the chosen method for as long as this screen is open.
class RtkProgressScreen : public FormScreen {
 public:
  explicit RtkProgressScreen(TextId method) : FormScreen(TextId::Initialization) {
    AddStatusPanel(
        {{{TextId::InitMode, method}}, SolutionFields(), AccuracyFields(), {BaselineField(), ElapsedField()}});
    AddAction(TextId::Cancel, [this] { AskToGiveUp(); });
  }

  void OnRefresh() override {
    const engine::SolutionRecord solution = GetSolutionCopy();
    if (!solution.valid || solution.posSolIndicator != engine::SolutionIndicator::RtkFixed) return;
    // Ambiguities that have been given up live on in the solutions that are carried forward or still to come.
    if (WeekTime{solution.wn, solution.tow - solution.baseCorrAge} - requestedAt_ <= 0) return;
    Destroy();
    ShowMessage(TextId::InitializationCompleted, TextId::Information);
  }

  bool OnKey(Key key) override {
    if (key != Key::Escape && !IsFunctionKey(key)) return FormScreen::OnKey(key);
    AskToGiveUp();
    return true;
  }

  void OnDestroy() override { EndRtkInitialisation(); }

  void GiveUp() {
    Destroy();
    GiveUpRtkInitialisation();
  }

 private:
  void AskToGiveUp() {
    if (AskQuestion(TextId::AskCancelInitialization, TextId::Warning)) GiveUp();
  }

  const WeekTime requestedAt_ = NewestEpoch();
};

/// The engine believes the mark to the centimetre, and may fix wrong ambiguities on one that is metres off. However
/// poor the present position is, a question costs only a key.
bool ConfirmMark(const GeodeticPosition& mark) {
  constexpr double kSigmas = 3;
  constexpr double kSetUp = 0.2, kNeverUnasked = 1.5;  // Metres
  const engine::SolutionRecord now = GetSolutionCopy();
  return !now.valid ||
         ConfirmDistance(AntennaPositionOver(mark), {{now.latitude, now.longitude}, static_cast<float>(now.altitude)},
                         std::min(kSetUp + kSigmas * std::hypot(now.posRmsH, now.posRmsV), kNeverUnasked));
}

/// For trials of how long RTK takes to fix at a site. It is not saved.
void AddRepetitionRow(FormScreen& form) {
  std::atomic<int>& interval = ReceiverRequests::Instance().engineResetInterval;
  Options options = Seconds({60, 120, 300, 600});
  options.insert(options.begin(), {TextId::Off, 0});
  form.AddChoice<int>(TextId::Interval,
                      {[&interval] { return interval.load(); }, [&interval](int seconds) { interval = seconds; }},
                      options);
}

}  // namespace

RtkInitPopup::RtkInitPopup() : FormScreen(TextId::Initialize) {
  AddAction(TextId::Bar, [this] { Initialise(TextId::UsingBar, InitialiseRtkOnBar); });
  AddAction(TextId::KnownPoint, [this] { InitialiseAtKnownPoint(); });
  AddAction(TextId::OnTheFly, [this] { Initialise(TextId::OnTheFly, InitialiseRtkOnTheFly); });
  AddAction(TextId::Static, [this] { Initialise(TextId::Static, InitialiseRtkStatic); });
  AddSeparator();
  AddRepetitionRow(*this);
}

bool AbandonRtkInitialisation() {
  auto* const progress = TheDesktop().FindWindow<RtkProgressScreen>();
  if (progress) progress->GiveUp();
  return progress != nullptr;
}

void RtkInitPopup::Initialise(TextId method, const std::function<void()>& request) {
  request();
  TheDesktop().Add<RtkProgressScreen>(method);
  Destroy();
}

/// A wrong antenna height would fix wrong ambiguities, so the user sees it first.
void RtkInitPopup::InitialiseAtKnownPoint() {
  ChooseControlPoint(PointsOffered::WithPosition, [this](const ControlPointRecord& point) {
    auto& form = TheDesktop().Add<FormScreen>(TextId::KnownPoint);
    const auto start = [this, &form, mark = *point.mark] {
      const Duration asleep = TheClock().TimeAsleep();
      if (!ConfirmMark(mark) || HasSleptSince(asleep)) return;
      form.Destroy();
      Initialise(TextId::UsingKnownPoint, [mark] { InitialiseRtkAtKnownPoint(mark); });
    };
    form.AddAction(TextId::Start, start, point.id.c_str());
    form.AddSeparator();
    AddAntennaRows(form);
  });
}

}  // namespace plotvista
