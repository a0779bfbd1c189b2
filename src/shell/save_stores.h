#pragma once

namespace plotvista {

/// Writes the stores to "MEMORY.DAT", and tells the user when that fails.
bool SaveStoresOrWarn();

}  // namespace plotvista
