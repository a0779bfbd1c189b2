#include <gmock/gmock.h>

#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"

namespace plotvista {
namespace {

using ::testing::HasSubstr;

class TextGenerator : public ::testing::Test {
 protected:
  test::CommandResult Generate(std::string_view german) {
    test::WriteText(folder_ / "english.txt", "0 Open Open %s %d\n1 -\n2 MonthJun JUN\n3 MonthJul JUL\n4 Last Last\n");
    test::WriteText(folder_ / "german.txt", german);
    return test::RunCommand({test::SourcePath("tools/texts/generate_texts.py"), folder_.Path(), folder_ / "out"});
  }

  test::TempFolder folder_;
};

TEST_F(TextGenerator, EncodesATranslationAndFallsBackToEnglish) {
  const test::CommandResult result = Generate("# note\n0 \" Öffne\\n%s %d\"\n2 JUN\n3 JUL\n4 €\n");
  ASSERT_EQ(result.exitCode, 0) << result.errors;
  EXPECT_THAT(test::ReadText(folder_ / "out/message_table.cpp"),
              HasSubstr(R"({"Open %s %d", "Open %s %d", " \326ffne\012%s %d", "Open %s %d",)"));
}

TEST_F(TextGenerator, NamesEveryFaultyLine) {
  const test::CommandResult result = Generate("0 %d %s\n2 JUI\n3 JUI\n7 Ω\n7 again\nno number\n");
  EXPECT_NE(result.exitCode, 0);
  for (const char* fault : {":1: the conversions of message 0 must be: %s %d", ":3: \"JUI\" cannot be told",
                            ":3: message 4 (Last) is missing", ":4: U+03A9", ":4: there is no message 7",
                            ":5: message 7 is given twice", ":6: the line is not a message"}) {
    EXPECT_THAT(result.errors, HasSubstr("german.txt" + std::string(fault)));
  }
}

}  // namespace
}  // namespace plotvista
