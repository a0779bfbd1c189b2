#include "tests/support/screen/virtual_desktop.h"

#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "base/text.h"
#include "tests/support/shell_command.h"

namespace plotvista::test {

VirtualDesktop::VirtualDesktop(int width, int height) {
  int ends[2];
  if (pipe(ends) != 0) return;
  const std::string reportTo = std::to_string(ends[1]);
  const std::string size = Format("%dx%dx24", width, height);
  server_ = fork();
  if (server_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);  // A test that crashes must not leave the server behind.
    execlp("Xvfb", "Xvfb", "-displayfd", reportTo.c_str(), "-screen", "0", size.c_str(), "-fbdir",
           folder_.Path().c_str(), "-noreset", "-nocursor", nullptr);
    _exit(EXIT_FAILURE);
  }
  close(ends[1]);
  // The server picks a free display number, and writes it when it is ready.
  std::string name = ":";
  for (char digit = 0; read(ends[0], &digit, 1) == 1 && digit != '\n';) name += digit;
  close(ends[0]);
  running_ = name.size() > 1;
  setenv("DISPLAY", name.c_str(), 1);
  unsetenv("SDL_VIDEODRIVER");
}

VirtualDesktop::~VirtualDesktop() {
  unsetenv("DISPLAY");
  if (server_ <= 0) return;
  kill(server_, SIGTERM);
  kill(server_, SIGCONT);
  waitpid(server_, nullptr, 0);
}

void VirtualDesktop::Freeze() const { kill(server_, SIGSTOP); }

std::string VirtualDesktop::Xdotool(std::vector<std::string> arguments) const {
  arguments.insert(arguments.begin(), "xdotool");
  const CommandResult result = RunCommand(arguments);
  EXPECT_EQ(result.exitCode, 0) << result.errors;
  return result.output;
}

Surface VirtualDesktop::Capture() const {
  // The server keeps its screen in an X window dump: a header, a colour table, then blue, green, red and a spare byte
  // for each pixel.
  constexpr std::size_t kWidthOffset = 16;
  constexpr std::size_t kColourCountOffset = 76;
  constexpr std::size_t kColourEntrySize = 12;
  const Bytes dump = ReadBytes(folder_ / "Xvfb_screen0");
  ByteReader reader(dump, ByteOrder::Big);
  const std::size_t headerSize = reader.U32();
  reader.Seek(kWidthOffset);
  const int width = reader.I32();
  const int height = reader.I32();
  reader.Seek(kColourCountOffset);
  reader.Seek(headerSize + reader.U32() * kColourEntrySize);

  Surface picture(width, height);
  for (int y = 0; y < height; ++y) {
    for (Colour& pixel : picture.Row(y)) {
      if (const ByteSpan parts = reader.Take(4); reader.Ok()) pixel = Colour::Rgb(parts[2], parts[1], parts[0]);
    }
  }
  return picture;
}

}  // namespace plotvista::test

/// For the leak sanitizer: SDL never shuts down the D-Bus library that it loads.
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus-1"; }
