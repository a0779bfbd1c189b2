#pragma once

#include <functional>
#include <string_view>

#include "receiver/host/host_channel.h"

// Software that knows only the receiver's command language can drive the unit as if it were a bare receiver. `fields`
// starts with the command word. A command is answered with "$DUROV,ACK", or with "$DUROV,NAK" and no change; an unknown
// one is not answered.

namespace plotvista {

/// "$DIRAD": antenna, recording, the engine's modes and the base station.
void HandleReceiverSetCommand(HostChannel& channel, std::string_view fields, const std::function<void()>& requestExit);

/// "$PQZXB,DSE": a note for the raw-data file.
void HandleReceiverBinaryCommand(HostChannel& channel, std::string_view fields);

}  // namespace plotvista
