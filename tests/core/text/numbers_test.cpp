#include <gtest/gtest.h>

#include <cmath>

#include "core/text/number_format.h"
#include "core/text/number_parse.h"

namespace plotvista {
namespace {

TEST(FormatNumber, FillsExactlyItsField) {
  const struct {
    double value;
    const char* pattern;
    const char* text;
  } cases[] = {
      {3.14159, "10.3", "     3.142"},
      {-3.14, "6.2", " -3.14"},
      {-0.5, "5.2", "-0.50"},
      {5.5, "+010.3", "+00005.500"},
      {5, "%+4", "  +5"},
      {-5, "03", "-05"},
      {0, "03", "000"},
      {0, "3", "  0"},
      {-0.4, "3", "  0"},
      {-123, "3", "123"},
      {12345, "3", "*45"},
      {9.9996, "6.3", "10.000"},
      {9.9996, "5.3", "*.000"},
      {1.5, "0:.7", "01.5000000"},
      {NAN, "6.2", "*00.00"},
      {-INFINITY, "+04", "*000"},
      {5e9, "12", "*00000000000"},
      {-12345, "04", "*345"},
  };
  for (const auto& c : cases) EXPECT_EQ(FormatNumber(c.value, c.pattern), c.text) << c.value << " as " << c.pattern;
}

TEST(ParseDigits, ReadsTheFirstRun) {
  EXPECT_EQ(ParseDigits("  42"), 42u);
  EXPECT_EQ(ParseDigits("4 2"), 4u);
  EXPECT_EQ(ParseDigits("N-12E"), 12u);
  EXPECT_EQ(ParseDigits("ab\xB2"), 0u);
  EXPECT_EQ(ParseDigits(TextField("12", 5, 3)), 0u);
  EXPECT_EQ(ParseHexDigits("*1aF,2"), 0x1AFu);
}

TEST(ParseDecimals, TakeWhatTheyCan) {
  EXPECT_FLOAT_EQ(ParseDecimalText("12.50km"), 12.5f);
  EXPECT_FLOAT_EQ(ParseDecimalText(".05"), 0.05f);
  EXPECT_FLOAT_EQ(ParseDecimalText("7. 5"), 7);
  EXPECT_FLOAT_EQ(ParseDecimalText("0.999999999999"), 1);
  EXPECT_EQ(ParseLeadingNumber("  -12.5E3"), -12.5);
  EXPECT_EQ(ParseLeadingNumber("+0012.5 7"), 12.5);
  EXPECT_EQ(ParseLeadingNumber("nan"), 0);
}

TEST(AngleFields, AreReducedAndUnsigned) {
  EXPECT_NEAR(RadiansToDegrees360(-0.5f), 331.352, 1e-3);
  EXPECT_NEAR(RadiansToDegrees360(7), 41.070, 1e-3);
  EXPECT_LT(RadiansToDegrees360(-1e-30f), 360);
  EXPECT_EQ(RadiansToDegreesMinutes(-0.5).degrees, 28);
  EXPECT_NEAR(RadiansToDegreesMinutes(-0.5).minutes, 38.873, 1e-3);
}

}  // namespace
}  // namespace plotvista
