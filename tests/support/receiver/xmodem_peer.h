#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "platform/process.h"
#include "platform/serial/pseudo_terminal.h"
#include "platform/threads/thread.h"

namespace plotvista::test {

/// One of lrzsz's programs, with its input and output joined to a cable for as long as this object lives.
class XmodemPeer {
 public:
  /// Starts `command` in `folder`. The byte at `damageAt` of each direction arrives wrong.
  XmodemPeer(PseudoTerminal& cable, const std::filesystem::path& folder, const std::string& command,
             std::size_t damageAt = std::string::npos);

  /// Waits for that long in real time. An end with an error fails the running test.
  bool HasEnded(Duration patience = {});

 private:
  void CarryDown(const std::stop_token& stop);
  void CarryUp(const std::stop_token& stop);
  /// `count` bytes have gone that way before.
  ByteSpan Damage(MutableByteSpan bytes, std::size_t& count) const;

  PseudoTerminal& cable_;
  const std::filesystem::path folder_;
  const std::size_t damageAt_;
  const Descriptor input_;
  const Descriptor output_;
  Thread downward_;
  Thread upward_;
  Result<ChildProcess> program_;
};

}  // namespace plotvista::test
