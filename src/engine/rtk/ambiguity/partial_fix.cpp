#include "engine/rtk/ambiguity/partial_fix.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

/// Candidates whose chi-squares agree so closely without a component differ in nothing else.
constexpr double kTwinTolerance = 1e-5;
constexpr double kTwinRatio = 1.1;

bool candidatesDiffer(const CandidateRecord& a, const CandidateRecord& b, ComponentMask ignored) {
  for (std::size_t i = 0; i < ignored.size(); ++i) {
    if (!ignored[i] && a.integers[i] != b.integers[i]) return true;
  }
  return false;
}

/// How the candidates compare without one component.
struct Contest {
  int component = 0;
  int first = 0;
  int second = 0;
  double ratio = 0;
};

/// The problem as it shrinks from pass to pass.
class Deselection {
 public:
  Deselection(StackAllocator& allocator, const PackedSymMatrix& information, Doubles floats,
              const CandidateList& candidates, EngineLog log)
      : allocator_(allocator),
        floats_(floats),
        candidates_(candidates),
        log_(log),
        information_(information),
        totals_(allocator, candidates.Count()),
        without_(allocator, candidates.Count(), information.Dimension()) {
    for (int j = 0; j < information.Dimension(); ++j) kept_.push_back(j);
    for (int k = 0; k < candidates.Count(); ++k) totals_[k] = candidates[k].chiSquare;
  }

  /// Works out each candidate's chi-square without each of the kept components.
  void Evaluate() {
    DoubleVector errors(allocator_, KeptCount());
    for (int k = 0; k < candidates_.Count(); ++k) {
      for (int p = 0; p < KeptCount(); ++p) errors[p] = candidates_[k].integers[kept_[p]] - floats_[kept_[p]];
      for (int p = 0; p < KeptCount(); ++p) {
        without_(k, kept_[p]) = totals_[k] - Square(information_.RowDot(p, errors)) / information_(p, p);
      }
      log_.Print("#%d initial Chi2: %.2f ", k, totals_[k]);
      for (const int j : kept_) log_.Print(" %.2f", without_(k, j));
      log_.Print("\n");
    }
  }

  /// A component without which all candidates are the same.
  std::optional<int> FindTwins() const {
    for (const int j : kept_) {
      int k = 1;
      while (k < candidates_.Count() && std::abs(without_(k, j) - without_(0, j)) < kTwinTolerance) ++k;
      if (k < candidates_.Count()) continue;
      log_.Print("Twins found: #%d %.4f \n", j, without_(0, j));
      return j;
    }
    return std::nullopt;
  }

  /// The component without which the ratio is highest.
  std::optional<Contest> partialRatioTest() const {
    std::optional<Contest> best;
    for (const int j : kept_) {
      const std::optional<Contest> contest = CompareWithout(j);
      if (contest && contest->ratio > (best ? best->ratio : 0)) best = contest;
    }
    if (!best) return best;
    log_.Print("\nBest vector #%d, Next Vector #%d, excluded #%d\n", best->first, best->second, best->component);
    log_.Print("\nRaw ratio %.2f = %.2f/%.2f\n", best->ratio, without_(best->second, best->component),
               without_(best->first, best->component));
    return best;
  }

  void Deselect(int component) {
    int* const place = std::ranges::find(kept_, component);
    const int position = static_cast<int>(place - kept_.begin());
    log_.Print("j_exclude: %d\n", component);
    log_.Print("d_ind: %d\n", position);
    kept_.erase(place);
    deselected_.set(component);
    information_.EliminateState(position);
    for (int k = 0; k < candidates_.Count(); ++k) totals_[k] = without_(k, component);
  }

  int KeptCount() const { return static_cast<int>(kept_.size()); }
  ComponentMask Deselected() const { return deselected_; }

 private:
  std::optional<Contest> CompareWithout(int j) const {
    const ComponentMask ignored = ComponentMask(deselected_).set(j);
    const auto differ = [&](int a, int b) { return candidatesDiffer(candidates_[a], candidates_[b], ignored); };
    int first = 0;
    int second = 1;
    while (second < candidates_.Count() && !differ(first, second)) ++second;
    if (second == candidates_.Count()) return std::nullopt;
    if (without_(second, j) < without_(first, j)) std::swap(first, second);

    for (int k = 0; k < candidates_.Count(); ++k) {
      if (k == second || !differ(k, first)) continue;
      if (without_(k, j) < without_(first, j)) {
        second = std::exchange(first, k);
      } else if (without_(k, j) < without_(second, j)) {
        second = k;
      }
    }
    return Contest{j, first, second, chiSquareRatio(without_(second, j), without_(first, j))};
  }

  StackAllocator& allocator_;
  Doubles floats_;
  const CandidateList& candidates_;
  EngineLog log_;
  BoundedVector<int, kMaxSearchedAmbiguities> kept_;
  ComponentMask deselected_;
  PackedSymMatrix information_;  ///< Of the kept components, with the others float.
  DoubleVector totals_;          ///< Each candidate's chi-square over the kept components.
  Matrix without_;               ///< The same by candidate and component, with that component float as well.
};

}  // namespace

PartialFix partialFix(StackAllocator& allocator, const PartialFixRule& rule, const PackedSymMatrix& information,
                      Doubles floats, const CandidateList& candidates, EngineLog debugLog) {
  Deselection problem(allocator, information, floats, candidates, debugLog);
  PartialFix fix;
  double inflation = 1;
  for (int pass = 0; pass < rule.maxPasses && fix.ratio.value_or(0) <= 1; ++pass) {
    problem.Evaluate();
    if (const std::optional<int> twins = problem.FindTwins()) {
      problem.Deselect(*twins);
      return {kTwinRatio, &candidates[0], problem.Deselected()};
    }
    const std::optional<Contest> contest = problem.partialRatioTest();
    if (!contest) return {fix.ratio, nullptr, {}};

    problem.Deselect(contest->component);
    inflation *= rule.thresholdFactor;
    const double critical = ratioCriticalValue(problem.KeptCount(), rule.level) * inflation;
    fix = {contest->ratio / critical, &candidates[contest->first], problem.Deselected()};
  }
  return fix;
}

}  // namespace plotvista::engine
