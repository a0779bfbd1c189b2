#include <gtest/gtest.h>

#include "fuzz/targets/targets.h"
#include "tests/support/temp_folder.h"

namespace plotvista::fuzz {
namespace {

class FuzzTarget : public testing::TestWithParam<Target> {};

/// A seed that is turned away at a checksum would leave the fuzzer outside, and nobody would notice.
TEST_P(FuzzTarget, TakesItsSeedsAndSurvivesItsCases) {
  const std::vector<Bytes> seeds = GetParam().makeSeeds();
  EXPECT_FALSE(seeds.empty());
  for (std::size_t i = 0; i < seeds.size(); ++i) EXPECT_TRUE(GetParam().read(seeds[i])) << "seed " << i;
  for (const auto& file : CaseFiles(GetParam())) GetParam().read(test::ReadBytes(file));
}

INSTANTIATE_TEST_SUITE_P(All, FuzzTarget, testing::ValuesIn(AllTargets().begin(), AllTargets().end()),
                         [](const auto& test) {
                           std::string name(test.param.name);
                           std::ranges::replace(name, '-', '_');
                           return name;
                         });

}  // namespace
}  // namespace plotvista::fuzz
