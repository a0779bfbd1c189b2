#pragma once

#include <array>
#include <optional>

namespace plotvista::engine {

/// The signals of one satellite: C/A and P code on L1, P code on L2.
enum class SmoothedSignal { Ca, P1, P2 };
inline constexpr SmoothedSignal kSmoothedSignals[] = {SmoothedSignal::Ca, SmoothedSignal::P1, SmoothedSignal::P2};

template <typename T>
struct PerSignal {
  std::array<T, std::size(kSmoothedSignals)> values{};

  constexpr T& operator[](SmoothedSignal signal) { return values[static_cast<int>(signal)]; }
  constexpr const T& operator[](SmoothedSignal signal) const { return values[static_cast<int>(signal)]; }
};

/// Time constants in seconds.
struct SmoothingIntervals {
  double secondOrder = 600;
  double firstOrder = 3600;
};

/// A Kalman filter that carries one code forward by the change of a carrier. On one carrier it is of second order: its
/// rate state follows the ionosphere, which drives code and carrier apart. Two carriers measure that drift, and first
/// order is enough. Lengths are metres, and 0 stands for a missing code or carrier.
class SignalFilter {
 public:
  /// `bandRatioSquared` is the ionospheric delay on L2 over that on L1.
  void Update(double secondsOfWeek, double code, const PerSignal<double>& carriers, SmoothedSignal signal,
              double bandRatioSquared, const SmoothingIntervals& intervals);
  /// Starts from `code`; the next update starts afresh too.
  void Restart(double code);
  /// The next update takes no change from this carrier.
  void ForgetCarrier(SmoothedSignal carrier) { lastCarriers_[carrier] = 0; }

  double Code() const { return code_; }
  /// Whole seconds since the last start, up to 255.
  int SmoothingTime() const;

 private:
  enum class Order { First, Second };

  std::optional<double> CarrierChange(const PerSignal<double>& carriers, SmoothedSignal carrier) const;
  std::optional<double> PredictCodeChange(const PerSignal<double>& carriers, SmoothedSignal signal,
                                          double bandRatioSquared);
  void FilterFirstOrder(double dt, double code, double change, double interval);
  void FilterSecondOrder(double dt, double code, double change, double interval);
  void ResetRate();

  Order order_ = Order::Second;
  double code_ = 0;
  double rate_ = 0;  ///< Of code minus carrier, m/s.
  double codeVariance_ = 0;
  double covariance_ = 0;
  double rateVariance_ = 0;
  std::optional<double> lastTime_;
  PerSignal<double> lastCarriers_;
  double smoothingTime_ = 0;
};

}  // namespace plotvista::engine
