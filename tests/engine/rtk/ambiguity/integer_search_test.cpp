#include "engine/rtk/ambiguity/integer_search.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "engine/common/numeric/constants.h"
#include "engine/rtk/ambiguity/decorrelation.h"
#include "engine/rtk/ambiguity/partial_fix.h"

namespace plotvista::engine {
namespace {

using Values = std::vector<double>;

class IntegerSearch : public testing::Test {
 protected:
  CandidateList Search(const PackedSymMatrix& information, Values floats, int capacity = kMaxCandidates) {
    PackedSymMatrix factors = information;
    Matrix transform(arena_, information.Dimension(), information.Dimension());
    EXPECT_TRUE(decorrelate(arena_, factors, transform, floats));
    EXPECT_TRUE(factors.Factorize());
    CandidateList candidates(capacity);
    ratio_ = searchIntegerCandidates(arena_, factors, floats, candidates);
    candidates.TransformBack(transform);
    return candidates;
  }

  /// Three large shared errors, as those of a float baseline, and a small one for each component.
  void FillCorrelated(PackedSymMatrix& covariance, double shared, double own) {
    Values column(covariance.Dimension());
    for (int axis = 0; axis < 3; ++axis) {
      for (double& value : column) value = Uniform(-1, 1);
      covariance.AddOuterProduct(Square(shared), column);
    }
    for (int i = 0; i < covariance.Dimension(); ++i) covariance(i, i) += Square(own);
  }

  double Uniform(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }

  Arena<20000> arena_;
  std::mt19937 random_{7};
  double ratio_ = 0;
};

double ChiSquare(const PackedSymMatrix& information, Doubles integers, Values errors) {
  AddScaled(errors, -1, integers);
  double sum = 0;
  for (int i = 0; i < information.Dimension(); ++i) sum += errors[i] * information.RowDot(i, errors);
  return sum;
}

/// The sorted chi-squares of all whole vectors in the box that holds the ellipsoid of `bound`.
Values BruteForce(const PackedSymMatrix& covariance, const PackedSymMatrix& information, const Values& floats,
                  double bound) {
  Values found;
  Values integers(floats.size());
  const auto visit = [&](auto& self, int level) -> void {
    if (level == covariance.Dimension()) return found.push_back(ChiSquare(information, integers, floats));
    const double reach = std::sqrt(bound * covariance(level, level)) + 1e-6;
    for (integers[level] = std::ceil(floats[level] - reach); integers[level] <= floats[level] + reach;
         ++integers[level]) {
      self(self, level + 1);
    }
  };
  visit(visit, 0);
  std::ranges::sort(found);
  return found;
}

// The example of de Jonge and Tiberius (1996).
TEST_F(IntegerSearch, SolvesThePublishedExample) {
  const double q[3][3] = {{6.290, 5.978, 0.544}, {5.978, 6.292, 2.340}, {0.544, 2.340, 6.288}};
  PackedSymMatrix information(arena_, 3);
  information.Assign(3, [&](int i, int j) { return q[i][j]; });
  ASSERT_TRUE(information.Invert());

  const CandidateList candidates = Search(information, {5.45, 3.10, 2.97}, 2);
  const CandidateRecord expected[] = {{{5, 3, 4}, 0.21833}, {{6, 4, 4}, 0.30727}};
  EXPECT_EQ(candidates.Best().integers, expected[0].integers);
  EXPECT_NEAR(candidates.Best().chiSquare, expected[0].chiSquare, 1e-5);
  EXPECT_EQ(candidates.Worst().integers, expected[1].integers);
  EXPECT_NEAR(ratio_, expected[1].chiSquare / expected[0].chiSquare, 1e-4);
}

TEST_F(IntegerSearch, FindsTheSameTenAsBruteForce) {
  for (int trial = 0; trial < 60; ++trial) {
    const int n = 1 + trial % 6;
    PackedSymMatrix covariance(arena_, n);
    FillCorrelated(covariance, 0.6, 0.2);
    PackedSymMatrix information = covariance;
    ASSERT_TRUE(information.Invert());
    Values floats(n);
    for (double& value : floats) value = Uniform(-20, 20);

    const CandidateList candidates = Search(information, floats);
    ASSERT_TRUE(candidates.Full());
    Values found;
    for (const CandidateRecord& candidate : candidates) {
      EXPECT_NEAR(candidate.chiSquare, ChiSquare(information, candidate.integers, floats), 1e-8);
      found.push_back(candidate.chiSquare);
    }
    std::ranges::sort(found);
    const Values all = BruteForce(covariance, information, floats, found.back());
    ASSERT_GE(all.size(), found.size());
    for (std::size_t k = 0; k < found.size(); ++k) EXPECT_NEAR(found[k], all[k], 1e-8) << "trial " << trial;
    EXPECT_NEAR(ratio_, all[1] / all[0], 1e-6 * ratio_);
  }
}

TEST_F(IntegerSearch, DecorrelationEvensOutAnElongatedProblem) {
  constexpr int kSize = 16;
  PackedSymMatrix information(arena_, kSize);
  FillCorrelated(information, 10, 0.02);
  ASSERT_TRUE(information.Invert());
  Matrix transform(arena_, kSize, kSize);
  Values floats(kSize, 0.3);
  ASSERT_TRUE(decorrelate(arena_, information, transform, floats));

  ASSERT_TRUE(information.Factorize());
  for (int k = 1; k < kSize; ++k) {
    EXPECT_GE(information(k, k), 0.499 * information(k - 1, k - 1));
    for (int j = 0; j < k; ++j) EXPECT_LE(std::abs(information(k, j)), 0.5001);
  }
}

TEST_F(IntegerSearch, CopesWithDegenerateProblems) {
  PackedSymMatrix one(arena_, 1);
  one(0, 0) = 100;
  Search(one, {0.5});
  EXPECT_EQ(ratio_, 1);
  Search(one, {3});
  EXPECT_EQ(ratio_, 1e6);
  EXPECT_EQ(Search(one, {std::nan("")}).Count(), 0);
  one(0, 0) = 1e9;
  EXPECT_EQ(Search(one, {0.25}).Count(), 2);

  PackedSymMatrix tooLarge(arena_, 0, kMaxSearchedAmbiguities + 1);
  tooLarge.Assign(kMaxSearchedAmbiguities + 1, [](int i, int j) { return i == j; });
  EXPECT_EQ(Search(tooLarge, Values(kMaxSearchedAmbiguities + 1)).Count(), 0);
}

TEST_F(IntegerSearch, CriticalValuesFollowCountAndLevel) {
  EXPECT_EQ(ratioCriticalValue(6, 2), 2.83F);
  EXPECT_EQ(ratioCriticalValue(20, 2), 1.44F);
  EXPECT_EQ(ratioCriticalValue(0, 0), 1.88F);
}

TEST_F(IntegerSearch, PartialFixingDeselectsTheDoubtfulComponents) {
  const Values floats = {0.01, 0.5, 0.98, 0.02, 0.48, 0.01, 0.99, 0.0};
  PackedSymMatrix information(arena_, 8);
  FillCorrelated(information, 0.01, 0.1);
  ASSERT_TRUE(information.Invert());
  const CandidateList candidates = Search(information, floats);

  EXPECT_LT(partialFix(arena_, {1, 2, 1.5}, information, floats, candidates, {}).ratio.value(), 1);
  EXPECT_EQ(partialFix(arena_, {0, 2, 1.5}, information, floats, candidates, {}).best, nullptr);

  const PartialFix fix = partialFix(arena_, {5, 2, 1.5}, information, floats, candidates, {});
  ASSERT_EQ(fix.deselected, ComponentMask().set(1).set(4));

  // The ratio is that of the problem without the two, as far as the candidates tell it.
  information.EliminateState(4);
  information.EliminateState(1);
  const auto kept = [](Doubles v) { return Values{v[0], v[2], v[3], v[5], v[6], v[7]}; };
  const Values best = kept(fix.best->integers);
  EXPECT_EQ(best, (Values{0, 1, 0, 0, 1, 0}));
  double second = 1e9;
  for (const CandidateRecord& candidate : candidates) {
    const Values integers = kept(candidate.integers);
    if (integers != best) second = std::min(second, ChiSquare(information, integers, kept(floats)));
  }
  const double critical = ratioCriticalValue(6, 2) * 1.5 * 1.5;
  EXPECT_NEAR(fix.ratio.value(), second / ChiSquare(information, best, kept(floats)) / critical, 1e-6);
}

TEST_F(IntegerSearch, CandidatesThatDifferInOneComponentAreTwins) {
  const Values floats = {0.01, 0.5, 0.02};
  PackedSymMatrix information(arena_, 3);
  information.Assign(3, [](int i, int j) { return i != j ? 0 : i == 1 ? 0.1 : 1000; });
  const PartialFix fix = partialFix(arena_, {2, 2, 1.5}, information, floats, Search(information, floats), {});
  EXPECT_EQ(fix.ratio, 1.1);
  EXPECT_EQ(fix.deselected, ComponentMask().set(1));
}

}  // namespace
}  // namespace plotvista::engine
