#pragma once

#include <cstddef>
#include <optional>
#include <stop_token>

#include "base/bytes.h"
#include "platform/descriptor.h"
#include "platform/serial/line_settings.h"
#include "platform/time/clock.h"

// What serial ports and pseudo-terminals share. The descriptors are non-blocking.

namespace plotvista {

/// Whether a serial line can have them at all.
bool AreLineSettingsPossible(const LineSettings& settings);

/// The bytes that a line has taken and not sent. A pseudo-terminal never says that it has any.
std::size_t QueuedOutput(const Descriptor& terminal);

/// Waits until all that is queued has been sent: false when that takes longer than `timeout` of real time.
bool DrainTerminal(const Descriptor& terminal, Duration timeout, const std::stop_token& stop = {});

/// Gives queued output a moment to leave, and drops what has not: the system would wait for a line that stands still,
/// and closing it as well. False when there was something to drop.
bool EndOutput(const Descriptor& terminal);

/// Raw mode without flow control, after `EndOutput` unless the terminal has these settings already. False for settings
/// that the device cannot have. A pseudo-terminal has only a speed, and accepts any parity and size of character.
bool ApplyLineSettings(const Descriptor& terminal, const LineSettings& settings);

/// Nothing for a speed that is not one of the standard rates from 300 to 921600.
std::optional<int> ReadBaudRate(const Descriptor& terminal);

/// Waits for input and returns what there is: 0 bytes at the deadline or on a stop, nothing when the line has hung up.
std::optional<std::size_t> ReadTerminal(const Descriptor& terminal, MutableByteSpan buffer, const Clock& clock,
                                        Duration deadline, const std::stop_token& stop);

/// The number of bytes that the line took before none left for as long as `patience`; nothing when it has hung up.
std::optional<std::size_t> WriteTerminal(const Descriptor& terminal, ByteSpan bytes, const Clock& clock,
                                         Duration patience, const std::stop_token& stop);

}  // namespace plotvista
