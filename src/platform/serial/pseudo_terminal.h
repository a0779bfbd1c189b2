#pragma once

#include <cstddef>
#include <filesystem>
#include <stop_token>

#include "base/bytes.h"
#include "base/result.h"
#include "platform/descriptor.h"
#include "platform/time/clock.h"

namespace plotvista {

/// The far end of a serial cable: a program opens `Path()` as its port, and may close and open it again at will. One
/// thread may read while another writes. Times are real.
class PseudoTerminal {
 public:
  /// With a `link`, the terminal can also be opened under that path, which stays the same from run to run. A symbolic
  /// link that is already there is replaced.
  static Result<PseudoTerminal> Create(const std::filesystem::path& link = {});

  PseudoTerminal(PseudoTerminal&&) noexcept = default;
  ~PseudoTerminal();

  /// The link if there is one, else the device.
  const std::filesystem::path& Path() const { return link_.empty() ? device_ : link_; }

  /// Returns as soon as there is input: the number of bytes, 0 after the time-out or on a stop.
  std::size_t Read(MutableByteSpan buffer, Duration timeout, const std::stop_token& stop = {});
  /// False when the terminal's queue of a few kilobytes stayed full, because nobody reads: the rest is dropped.
  bool Write(ByteSpan bytes, Duration timeout = Milliseconds(1000), const std::stop_token& stop = {});

  /// The speed that the program has set; 9600 at first, and 0 for one that is not standard.
  int BaudRate() const;

 private:
  PseudoTerminal() = default;

  Result<void> Link(const std::filesystem::path& link);

  Descriptor master_;
  Descriptor slave_;  ///< held open so that the master sees no hang-up while no program has the port
  std::filesystem::path device_;
  std::filesystem::path link_;
};

}  // namespace plotvista
