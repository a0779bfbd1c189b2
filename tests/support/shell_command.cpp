#include "tests/support/shell_command.h"

#include <sys/wait.h>

#include <cstdlib>

#include "tests/support/temp_folder.h"

namespace plotvista::test {
namespace {

std::string Quoted(const std::string& word) {
  std::string quoted = "'";
  for (const char c : word) quoted += c == '\'' ? std::string(R"('\'')") : std::string(1, c);
  return quoted + "'";
}

}  // namespace

CommandResult RunCommand(const std::vector<std::string>& command, const std::string& input) {
  const TempFolder folder;
  WriteText(folder / "in", input);
  std::string line;
  for (const std::string& word : command) line += Quoted(word) + ' ';
  line += '<' + Quoted(folder / "in") + " >" + Quoted(folder / "out") + " 2>" + Quoted(folder / "err");

  const int status = std::system(line.c_str());
  return {.exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status),
          .output = ReadText(folder / "out"),
          .errors = ReadText(folder / "err")};
}

}  // namespace plotvista::test
