#include <gmock/gmock.h>

#include <random>

#include "engine/common/numeric/lsm_solver.h"
#include "engine/common/numeric/packed_sym_matrix.h"
#include "tests/support/engine_log/captured_log.h"

namespace plotvista::engine {
namespace {

using testing::ElementsAre;

/// The in-place operations on a covariance are checked against T P T', multiplied out in full.
class Covariance : public testing::Test {
 protected:
  static constexpr int kStates = 6;

  Covariance() {
    std::mt19937 random(1);
    Matrix root(arena, kStates, kStates + 2);
    for (int r = 0; r < kStates; ++r) {
      for (double& x : root[r]) x = std::uniform_real_distribution(-1.0, 1.0)(random);
    }
    original.AssignOuterProduct(root, root);
    p = original;
  }

  /// `p` should be the covariance of the original states in this order; -1 is a new state with a variance of 0.
  void ExpectStates(const std::vector<int>& order) {
    Matrix t(arena, std::ssize(order), kStates);
    for (int r = 0; r < t.Rows(); ++r) {
      if (order[r] >= 0) t(r, order[r]) = 1;
    }
    ExpectTransformed(t);
  }

  void ExpectTransformed(const Matrix& t) {
    Matrix tp(arena, t.Rows(), kStates);
    tp.rightMultiplySymmetric(t, original);
    PackedSymMatrix expected(arena, t.Rows());
    expected.AssignOuterProduct(tp, t);
    ExpectEqual(expected);
  }

  void ExpectEqual(const PackedSymMatrix& expected) {
    ASSERT_EQ(p.Dimension(), expected.Dimension());
    for (int r = 0; r < p.Dimension(); ++r) {
      for (int c = 0; c <= r; ++c) EXPECT_NEAR(p(r, c), expected(c, r), 1e-10) << r << "," << c;
    }
    p = original;
  }

  Arena<1000> arena;
  PackedSymMatrix original{arena, kStates};
  PackedSymMatrix p{arena, 0, kStates + 1};
};

TEST_F(Covariance, StatesAreInsertedRemovedAndMovedAnywhere) {
  for (int k = 0; k < kStates; ++k) {
    std::vector order{0, 1, 2, 3, 4, 5};
    order.insert(order.begin() + k, -1);
    ASSERT_TRUE(p.InsertState(k, 0));
    ExpectStates(order);

    std::erase_if(order, [&](int state) { return state == k || state < 0; });
    p.RemoveState(k);
    ExpectStates(order);

    for (int to = 0; to < kStates; ++to) {
      std::vector moved = order;
      moved.insert(moved.begin() + to, k);
      p.MoveState(k, to);
      ExpectStates(moved);
    }
  }
}

TEST_F(Covariance, AFullMatrixRefusesAState) {
  ASSERT_TRUE(p.InsertState(99, 7));
  EXPECT_FALSE(p.InsertState(0, 1));
  EXPECT_THAT(std::vector(p[kStates].begin(), p[kStates].end()), ElementsAre(0, 0, 0, 0, 0, 0, 7));
}

TEST_F(Covariance, StatesAreDifferencedAndSummed) {
  Matrix t(arena, kStates, kStates);
  t.SetIdentity();
  t(1, kStates - 1) = -1;
  t(4, 2) = 1;
  p.DifferenceStates(1, -1);
  p.SumStates(4, 2);
  ExpectTransformed(t);
}

TEST_F(Covariance, EliminatingAStateRemovesItFromTheInverse) {
  PackedSymMatrix expected = original;
  ASSERT_TRUE(expected.Invert());
  expected.RemoveState(2);
  ASSERT_TRUE(expected.Invert());
  p.EliminateState(2);
  ExpectEqual(expected);
}

TEST_F(Covariance, TheInverseTimesTheMatrixIsTheIdentity) {
  Matrix identity(arena, kStates, kStates), full = identity, inverse = identity;
  identity.SetIdentity();
  ASSERT_TRUE(p.Invert());
  inverse.rightMultiplySymmetric(identity, p);
  full.rightMultiplySymmetric(identity, original);
  p.AssignCongruence(inverse, full);
  PackedSymMatrix expected(arena, kStates);
  expected.AssignKernelProduct(identity, [](int row, Doubles v) { return v[row]; });
  ExpectEqual(expected);
}

TEST_F(Covariance, OnlyASingleElementMayBeNegativeWhenInverted) {
  const auto inverts = [&](int dimension, double diagonal, double others) {
    p.Assign(dimension, [&](int r, int c) { return r == c ? diagonal : others; });
    return p.Invert();
  };
  EXPECT_FALSE(inverts(0, 1, 0));
  EXPECT_FALSE(inverts(1, 1e-16, 0));
  EXPECT_FALSE(inverts(2, -1, 0));
  EXPECT_FALSE(inverts(2, 1, 1));
  EXPECT_FALSE(inverts(2, 1, NAN));
  EXPECT_TRUE(inverts(1, -2, 0));
  EXPECT_EQ(p(0, 0), -0.5);
}

TEST(DoubleVector, KeepsItsOrderWithinItsCapacity) {
  Arena<4> arena;
  DoubleVector v(arena, 0, 4);
  EXPECT_EQ(v.Mean(), 0);
  for (const double x : {1, 2, 3}) v.Insert(9, x);
  EXPECT_TRUE(v.Insert(1, 4));
  EXPECT_FALSE(v.Insert(0, 5));
  v.Move(0, 2);
  v.Erase(1);
  EXPECT_THAT(std::vector(v.begin(), v.end()), ElementsAre(4, 1, 3));
}

TEST(DoubleVector, MultipliesAndCentres) {
  Arena<8> arena;
  Matrix m(arena, 2, 3);
  m(0, 0) = 1;
  m(0, 2) = 2;
  m(1, 1) = -1;
  DoubleVector v(arena, 0, 2);
  v.AssignProduct(m, std::array{1.0, 3.0, 5.0});
  v.SubtractScalar(v.Mean());
  EXPECT_THAT(std::vector(v.begin(), v.end()), ElementsAre(7, -7));
}

TEST(StackAllocator, AnOverflowIsLoggedAndStillGetsStorageOfItsOwn) {
  test::CapturedLog log;
  Arena<10> arena(log.Log(), 3);
  {
    DoubleVector first(arena, 8), tooLarge(arena, 70000), last(arena, 2);
    tooLarge.Fill(1);
    EXPECT_EQ(first.Mean() + last.Mean(), 0);
    EXPECT_EQ(arena.Used(), 10);
  }
  EXPECT_EQ(arena.Used(), 0);
  EXPECT_EQ(log.Text(), "\n>>!!<< Allocator[3] overflow: 70008 used 10 available\n");
}

TEST(StackAllocator, AReleaseOutOfOrderIsLogged) {
  test::CapturedLog log;
  Arena<10> arena(log.Log());
  std::optional<DoubleVector> older(std::in_place, arena, 3);
  const DoubleVector newer(arena, 4);
  older.reset();
  EXPECT_EQ(log.Text(), "\n>>!!<< Allocator[0] orderError: 3 used 7 freed\n");
}

TEST(LsmSolver, FitsALineAndNamesTheOutlier) {
  LsmSolver solver(2);
  EXPECT_FALSE(solver.Solve());
  for (int x = 0; x < 30; ++x) solver.AddObservation({1, 1.0 * x}, 3 + 2 * x + (x == 7 ? 1000 : 0), x == 7 ? 1e-4 : 1);
  EXPECT_EQ(solver.Count(), 26);
  const auto fit = solver.Solve().value();
  EXPECT_NEAR(fit.solution[0], 3, 1e-5);
  EXPECT_NEAR(fit.solution[1], 2, 1e-5);
  EXPECT_EQ(fit.worstObservation, 7);
  EXPECT_NEAR(fit.largestResidual, 0.1, 1e-6);
}

TEST(LsmSolver, AnExactFitIsASuccess) {
  LsmSolver solver(2);
  solver.AddObservation({1, 0}, 4);
  solver.AddObservation({0, 1}, 5);
  EXPECT_EQ(solver.Solve().value().largestResidual, 0);
}

TEST(Matrix3, RotatesACovariance) {
  const Matrix3 rotation = Matrix3::FromColumns({0, 1, 0}, {0, 0, 1}, {1, 0, 0});
  EXPECT_EQ((rotation * Vector3{1, 2, 3}), (Vector3{3, 1, 2}));
  EXPECT_EQ(TransformCovariance(rotation, Matrix3::FromDiagonal({1, 2, 3})), Matrix3::FromDiagonal({3, 1, 2}));
}

}  // namespace
}  // namespace plotvista::engine
