#pragma once

#include <string_view>

#include "receiver/host/host_channel.h"

namespace plotvista {

/// Answers "$PQZXQ" as the receiver would, but from the unit's own fix and solution: "A2D", "GGA", "POS", "SAT", "GST"
/// and "CPD,POS". `fields` starts with the query word. Any other query goes unanswered.
void HandleReceiverQueryCommand(HostChannel& channel, std::string_view fields);

}  // namespace plotvista
