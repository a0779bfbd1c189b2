#include "tests/support/receiver/xmodem_peer.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include "tests/support/temp_folder.h"

namespace plotvista::test {
namespace {

Descriptor OpenPipe(const std::filesystem::path& path) {
  mkfifo(path.c_str(), 0600);
  return Descriptor(open(path.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC));
}

}  // namespace

XmodemPeer::XmodemPeer(PseudoTerminal& cable, const std::filesystem::path& folder, const std::string& command,
                       std::size_t damageAt)
    : cable_(cable),
      folder_(folder),
      damageAt_(damageAt),
      input_(OpenPipe(folder / "in")),
      output_(OpenPipe(folder / "out")),
      downward_("down", [this](const std::stop_token& stop) { CarryDown(stop); }),
      upward_("up", [this](const std::stop_token& stop) { CarryUp(stop); }),
      program_(ChildProcess::Start("/bin/sh", {"-c", "cd \"$0\" && exec " + command + " <in >out 2>log", folder})) {
  EXPECT_TRUE(program_) << command;
}

bool XmodemPeer::HasEnded(Duration patience) {
  if (!program_) return true;
  const std::optional<int> exitCode = program_->Wait(patience);
  EXPECT_EQ(exitCode.value_or(0), 0) << ReadText(folder_ / "log");
  return exitCode.has_value();
}

void XmodemPeer::CarryDown(const std::stop_token& stop) {
  std::uint8_t buffer[2048];
  std::size_t carried = 0;
  while (const std::size_t count = cable_.Read(buffer, std::chrono::hours(1), stop)) {
    EXPECT_GT(write(input_.Get(), Damage({buffer, count}, carried).data(), count), 0);
  }
}

/// Also the last byte of a program that has ended.
void XmodemPeer::CarryUp(const std::stop_token& stop) {
  std::uint8_t buffer[2048];
  std::size_t carried = 0;
  pollfd waiting{output_.Get(), POLLIN, 0};
  while (!stop.stop_requested() || poll(&waiting, 1, 0) > 0) {
    poll(&waiting, 1, 5);
    const ssize_t count = read(output_.Get(), buffer, sizeof buffer);
    if (count > 0) cable_.Write(Damage({buffer, static_cast<std::size_t>(count)}, carried));
  }
}

ByteSpan XmodemPeer::Damage(MutableByteSpan bytes, std::size_t& count) const {
  if (damageAt_ >= count && damageAt_ - count < bytes.size()) bytes[damageAt_ - count] ^= 0x55;
  count += bytes.size();
  return bytes;
}

}  // namespace plotvista::test
