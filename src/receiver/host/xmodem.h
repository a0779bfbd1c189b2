#pragma once

#include <stop_token>

#include "platform/files/file.h"
#include "receiver/ports/data_port.h"

// XMODEM with blocks of 128 and 1024 bytes, checked by CRC-16 or by an 8-bit sum as the receiver asks.
//
// A transfer fails when the peer cancels or never starts, ten attempts in a row fail, the file cannot be read or
// written, or `stop` is requested. The peer is then told.

namespace plotvista {

enum class XmodemResult {
  Complete,
  Failed,
  /// The host has given the transfer up without a word and sent its next command, which is still to be read as a line.
  Abandoned,
};

/// Sends as much as the file holds at the start, and fills the last block with zeros. An empty file fails.
XmodemResult XmodemSendFile(const File& file, DataPort& port, const std::stop_token& stop);

/// The protocol does not tell a file's size, so the padding of the last block is written too.
XmodemResult XmodemReceiveFile(File& file, DataPort& port, const std::stop_token& stop);

}  // namespace plotvista
