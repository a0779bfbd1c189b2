#pragma once

#include <filesystem>
#include <initializer_list>
#include <string>
#include <string_view>

namespace plotvista::test {

std::filesystem::path SourcePath(std::string_view relative);

/// `BuildPath("bin/plotvista")`
std::filesystem::path BuildPath(std::string_view relative);

/// A file of the recordings and maps that are kept outside the project: in $PLOTVISTA_FIELD_DATA, else in
/// ../shared/data beside the checkout.
std::filesystem::path FieldDataPath(std::string_view relative);

/// The first of these folders of the field data that is absent, or nothing.
std::string MissingFieldData(std::initializer_list<std::string> folders);

}  // namespace plotvista::test

/// `REQUIRE_FIELD_DATA("gnss/sbas", "maps")` skips the running test unless these folders of the field data are there.
/// CI reads the message: it takes no other reason for a skipped test.
#define REQUIRE_FIELD_DATA(...)                                                                          \
  if (const std::string missing = ::plotvista::test::MissingFieldData({__VA_ARGS__}); missing.empty()) { \
  } else                                                                                                 \
    GTEST_SKIP() << "no field data: " << missing
