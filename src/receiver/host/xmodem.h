#pragma once

#include <stop_token>

#include "platform/files/file.h"
#include "receiver/ports/data_port.h"

// XMODEM with blocks of 128 and 1024 bytes, checked by CRC-16 or by an 8-bit sum as the receiver asks.
//
// Both functions are false when the file did not get across: the peer cancelled or never started, ten attempts in a
// row failed, the file could not be read or written, or `stop` was requested. The peer has then been told.

namespace plotvista {

/// Sends as much as the file holds at the start, and fills the last block with zeros. An empty file fails.
bool XmodemSendFile(const File& file, DataPort& port, const std::stop_token& stop);

/// The protocol does not tell a file's size, so the padding of the last block is written too.
bool XmodemReceiveFile(File& file, DataPort& port, const std::stop_token& stop);

}  // namespace plotvista
