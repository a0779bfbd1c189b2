#pragma once

#include <filesystem>
#include <string_view>

namespace plotvista::test {

std::filesystem::path SourcePath(std::string_view relative);

/// `BuildPath("bin/plotvista")`
std::filesystem::path BuildPath(std::string_view relative);

/// A file of the recordings and maps that are kept outside the project: in $PLOTVISTA_FIELD_DATA, else in
/// ../shared/data beside the checkout.
std::filesystem::path FieldDataPath(std::string_view relative);

}  // namespace plotvista::test

/// Skips the running test where the field data is absent. CI fails on skipped tests.
#define REQUIRE_FIELD_DATA()                                           \
  if (std::filesystem::exists(::plotvista::test::FieldDataPath(""))) { \
  } else                                                               \
    GTEST_SKIP() << "no field data in " << ::plotvista::test::FieldDataPath("")
