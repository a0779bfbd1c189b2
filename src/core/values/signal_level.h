#pragma once

namespace plotvista {

/// The height of a satellite's bar for the receiver's signal value: 0, or 2 to 20; two more when `shifted`.
int SignalLevelIndex(int signal, bool shifted = false);

}  // namespace plotvista
