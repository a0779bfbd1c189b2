#include "mapstore/memory/mem_budget.h"

#include <gmock/gmock.h>

namespace plotvista {
namespace {

struct OneBlockCache final : PurgeableCache {
  void PurgeCaches(std::size_t wanted) override {
    requests.push_back(wanted);
    block = {};
  }

  BudgetArray<std::uint8_t> block = MemBudgetAlloc<std::uint8_t>(100);
  std::vector<std::size_t> requests;
};

TEST(MemBudget, CountsArraysWhileTheyLive) {
  MemBudget budget;
  {
    auto array = MemBudgetAlloc<std::int32_t>(10);
    EXPECT_THAT(std::vector(array.begin(), array.end()), testing::Each(0));
    const auto moved = std::move(array);
    array = MemBudgetAlloc<std::int32_t>(5);
    array = MemBudgetAlloc<std::int32_t>(1);
    EXPECT_EQ(budget.InUse(), 44u);
    EXPECT_TRUE(MemBudgetAlloc<int>(0));
    EXPECT_FALSE(MemBudgetAlloc<int>(MemBudget::kUnlimited / 2));
  }
  EXPECT_EQ(budget.InUse(), 0u);
}

TEST(MemBudget, PurgesTheNewestCacheFirstAndOnlyAsFarAsNeeded) {
  MemBudget budget;
  OneBlockCache older;
  OneBlockCache newer;
  budget.RegisterPurgeCallback(older);
  budget.RegisterPurgeCallback(newer);
  budget.SetLimit(250);

  const auto fits = MemBudgetAlloc<std::uint8_t>(50);
  EXPECT_TRUE(newer.requests.empty());
  const auto passes = MemBudgetAlloc<std::uint8_t>(30);
  EXPECT_THAT(newer.requests, testing::ElementsAre(30));
  EXPECT_TRUE(older.requests.empty());

  budget.UnregisterPurgeCallbacks(newer);
  budget.SetLimit(0);
  EXPECT_TRUE(MemBudgetAlloc<std::uint8_t>(1)) << "the limit is soft";
  EXPECT_THAT(older.requests, testing::ElementsAre(181));
  EXPECT_EQ(newer.requests.size(), 1u);
}

}  // namespace
}  // namespace plotvista
