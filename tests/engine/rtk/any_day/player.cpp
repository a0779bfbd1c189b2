#include "tests/engine/rtk/any_day/player.h"

#include <deque>
#include <iostream>

#include "base/text.h"
#include "engine/common/records/dynamics_model.h"
#include "tests/engine/rtk/any_day/field.h"
#include "tools/sky/receiver_encoder.h"
#include "tools/sky/seeded_noise.h"
#include "tools/solve/solver.h"

namespace plotvista::test {
namespace {

using engine::DynamicsModel;

/// The corrections' way to the rover.
class Radio {
 public:
  Radio(const Day& day, const Field& field) : day_(day), field_(field) {}

  void Send(int second, BaseMessage message) {
    if (message.bytes.empty() || field_.During(Action::RadioGone, second)) return;
    const Event* const thin = field_.During(Action::RadioThin, second);
    if (thin && sky::SeededNoise{day_.seed, second, 4}.Uniform(0, 1) < thin->size) return;
    const Event* const noisy = field_.During(Action::RadioNoisy, second);
    sky::SeededNoise noise{day_.seed, second, 5};
    if (noisy && noise.Uniform(0, 1) < noisy->size) {
      message.bytes[static_cast<std::size_t>(noise.Uniform(0, static_cast<double>(message.bytes.size())))] ^= 4;
      message.damaged = true;
    }
    const Event* const late = field_.During(Action::RadioLate, second);
    const double arrival = second + day_.delay + (late ? late->size : 0);
    waiting_.push_back({waiting_.empty() ? arrival : std::max(arrival, waiting_.back().arrival), std::move(message)});
  }

  Bytes Receive(double seconds) {
    Bytes received;
    for (; !waiting_.empty() && waiting_.front().arrival <= seconds; waiting_.pop_front()) {
      const auto& [bytes, claimError, damaged] = waiting_.front().message;
      received.insert(received.end(), bytes.begin(), bytes.end());
      if (!damaged && std::exchange(awaitsObservations_, false)) changedAt_ = seconds;
      if (!claimError) continue;
      const bool changed = *claimError != claimErrors_.back();
      if (changed) claimErrors_ = {claimErrors_.back(), *claimError};
      awaitsObservations_ |= changed || unsure_;
      unsure_ = damaged;
    }
    return received;
  }

  /// By how much the base's coordinates are wrong that the rover knows, or knew until just now.
  std::span<const sky::Ecef> ClaimErrors(double seconds) const {
    // New coordinates count from the base's next observations on, and the last fix is carried on until RTK has started
    // again.
    constexpr double kToTakeEffect = 10;
    const bool mayBeEither = unsure_ || awaitsObservations_ || seconds < changedAt_ + kToTakeEffect;
    return std::span(claimErrors_).last(mayBeEither ? 2 : 1);
  }

 private:
  struct Sent {
    double arrival;
    BaseMessage message;
  };

  const Day& day_;
  const Field& field_;
  std::deque<Sent> waiting_;
  std::array<sky::Ecef, 2> claimErrors_;
  double changedAt_ = 0;
  bool unsure_ = false;              // The last position may have been too damaged to be taken.
  bool awaitsObservations_ = false;  // to which new coordinates apply
};

/// What the application asks of the engine when its user initialises RTK.
class Initialisation {
 public:
  Initialisation(engine::PositioningEngine& engine, const Field& field, const Day& day)
      : engine_(engine), field_(field), day_(day) {}

  /// At the start of each rover epoch.
  void Act(double seconds) {
    for (const Event& event : day_.events) {
      if (event.at != seconds) continue;
      if (IsMotion(event.action) && open_ && open_->action != Action::OnTheFly) GiveUp();
      // The application would ask about a mark that does not go with the base's coordinates.
      const bool contradicted = event.action == Action::KnownPoint && field_.ClaimError(seconds) != sky::Ecef{};
      if (IsInitialisation(event.action) && !contradicted) Begin(event);
    }
    if (open_ && seconds >= open_->End()) GiveUp();
  }

  void Take(const engine::SolutionRecord& solution) {
    if (!open_ || solution.posSolIndicator != engine::SolutionIndicator::RtkFixed) return;
    // What was given up lives on in the solutions that are carried forward.
    done_ |= engine::GpsTime{solution.wn, solution.tow - solution.baseCorrAge} - requestedAt_ > 0;
  }

  void Finish() {
    if (open_ && done_) End();
  }

 private:
  void Begin(const Event& event) {
    if (open_) GiveUp();
    open_ = event;
    done_ = false;
    Release(event.action == Action::OnTheFly ? DynamicsModel::Adaptive : DynamicsModel::Static);
    if (event.action == Action::KnownPoint) {
      const auto [latitude, longitude, height] = sky::ToGeodetic(field_.RoverAt(event.at));
      engine_.SetKpi({latitude, longitude, height, {0.01, 0.01, 0.01}});
    } else {
      if (event.action == Action::Bar) engine_.SetBar(kBarLength, 0.01, 5);
      engine_.RequestReset();
    }
    requestedAt_ = engine_.GetLastRoverTime();
  }

  void End() {
    open_.reset();
    Release(DynamicsModel::Adaptive);
  }

  void GiveUp() {
    End();
    engine_.RequestReset();
  }

  void Release(DynamicsModel model) {
    engine_.SetBarOff();
    engine_.SetDynamic(static_cast<int>(DynamicsModel::Adaptive));
    engine_.SetDynamic(static_cast<int>(model));
  }

  engine::PositioningEngine& engine_;
  const Field& field_;
  const Day& day_;
  std::optional<Event> open_;
  engine::GpsTime requestedAt_;
  bool done_ = false;
};

/// Holds each solution against the truth.
class Judge {
 public:
  Judge(const Day& day, const Field& field, const Radio& radio, bool trace)
      : day_(day), field_(field), radio_(radio), trace_(trace) {}

  /// Before the engine gets the epoch.
  void Expect(double seconds, int satellites, bool corrections) {
    satellites_ = satellites;
    if (corrections) lastCorrections_ = seconds;
    const auto disturbs = [&](const Event& event) {
      return Disturbs(event.action) && seconds >= event.at && seconds <= event.End() + day_.delay;
    };
    constexpr double kLongestGap = 5;
    const bool good = satellites >= 7 && seconds - lastCorrections_ < kLongestGap + 0.01 &&
                      std::ranges::none_of(day_.events, disturbs);
    if (!good) goodSince_ = seconds;
    isGood_ = seconds - goodSince_ >= kGoodSeconds;
    judgement_.goodEpochs += isGood_;
  }

  void Take(const engine::SolutionRecord& solution) {
    if (!solve::IsSolved(solution)) return;
    const sky::Instant time = sky::AtWeek(solution.wn, sky::Millis(std::lround(1000 * solution.tow)));
    const double seconds = field_.SecondsAt(time);
    const sky::Ecef truth = field_.RoverAt(seconds);
    const sky::Horizon horizon(truth);
    const sky::Ecef off = sky::Ecef{solution.position[0], solution.position[1], solution.position[2]} - truth;
    // While the base takes itself to be elsewhere, so does the rover.
    sky::Enu error = horizon.ToLocal(off);
    for (const sky::Ecef claimError : radio_.ClaimErrors(seconds)) {
      const sky::Enu shifted = horizon.ToLocal(off - claimError);
      if (sky::Length({shifted.east, shifted.north, shifted.up}) < sky::Length({error.east, error.north, error.up}))
        error = shifted;
    }
    const double horizontal = std::hypot(error.east, error.north);
    const double vertical = std::abs(error.up);
    const double metres = std::hypot(horizontal, vertical);
    const bool fixed = solution.posSolIndicator == engine::SolutionIndicator::RtkFixed;
    const bool wrong = fixed && (horizontal > 0.10 || vertical > 0.20);
    const bool beyondRms = horizontal > 4 * solution.posRmsH || vertical > 4 * solution.posRmsV;
    if (wrong) Note(Fault::WrongFix, seconds, metres);
    if (metres > 10 && satellites_ >= 6) Note(Fault::FarOff, seconds, metres);
    if (beyondRms && !wrong) Note(Fault::BeyondRms, seconds, metres);

    if (isGood_) {
      judgement_.rightlyFixed += fixed && !wrong;
      if (!fixed || wrong) Note(Fault::NotFixed, seconds, metres);
    }
    if (trace_) {
      std::cout << Format("%7.1f %d  E %8.3f N %8.3f U %8.3f  rms %7.3f %7.3f  age %4.1f  sat %d/%d good %4.0f%s\n",
                          seconds, static_cast<int>(solution.posSolIndicator), error.east, error.north, error.up,
                          solution.posRmsH, solution.posRmsV, solution.baseCorrAge, solution.numSvUsed, satellites_,
                          seconds - goodSince_, wrong ? " WRONG" : "");
    }
  }

  const Judgement& Result() const { return judgement_; }

 private:
  static constexpr double kGoodSeconds = 180;

  /// RTK has to start again, or cannot go on.
  static bool Disturbs(Action action) {
    return !IsMotion(action) && action != Action::Shade && action != Action::Slip && action != Action::Unhealthy &&
           action != Action::Manoeuvre && action != Action::NewEphemeris;
  }

  void Note(Fault fault, double seconds, double metres) {
    FaultRecord& record = judgement_.faults[static_cast<std::size_t>(fault)];
    if (record.epochs++ == 0) record.first = seconds;
    record.worst = std::max(record.worst, metres);
  }

  const Day& day_;
  const Field& field_;
  const Radio& radio_;
  const bool trace_;
  int satellites_ = 0;
  double lastCorrections_ = 0;
  double goodSince_ = 0;
  bool isGood_ = false;
  Judgement judgement_;
};

}  // namespace

Judgement Play(const Day& day, bool trace) {
  Field field(day);
  Radio radio(day, field);
  Judge judge(day, field, radio, trace);
  sky::ReceiverEncoder receiver;

  const ManualClock clock;
  engine::PositioningEngine engine(clock, {}, engine::Scheduling::LockStep);
  Initialisation initialisation(engine, field, day);
  engine.SetSolutionCallback([&](const engine::SolutionRecord& solution) {
    judge.Take(solution);
    initialisation.Take(solution);
  });
  engine.Start();

  const int rate = static_cast<int>(day.rate);
  for (int number = 0; number < day.Length() * rate; ++number) {
    const double seconds = static_cast<double>(number) / rate;
    if (number % rate == 0) radio.Send(number / rate, field.Send(number / rate));
    const Bytes corrections = radio.Receive(seconds);
    if (field.During(Action::ReceiverRestart, seconds)) {
      receiver.RepeatNavigation();
      engine.WriteBaseData(corrections);
      engine.RunUntilIdle();
      continue;
    }
    const sky::Epoch epoch = field.ObserveRover(seconds);
    sky::EpochMessages messages = receiver.Compose(epoch, field.NavigationAt(seconds));
    messages.zda.reset();
    messages.pos.reset();
    initialisation.Act(seconds);
    judge.Expect(seconds, field.CountUsable(epoch), !corrections.empty());
    solve::Feed(engine, messages.Encode(), corrections);
    initialisation.Finish();
  }
  return judge.Result();
}

}  // namespace plotvista::test
