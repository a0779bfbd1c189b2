#pragma once

namespace plotvista {

/// Gives the GPS time base the UTC model that MEMORY.DAT holds, if it holds a valid one. The program only ever carries
/// that block along; a damaged one is replaced by one that says "no model".
void LoadUtcModelBlock();

}  // namespace plotvista
