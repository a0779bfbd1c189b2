#pragma once

#include "core/store/settings.h"
#include "kit/desktop.h"

namespace plotvista {

/// Puts the Contrast setting in use.
inline void ApplyDisplayContrast() { TheDesktop().TheScreenDriver().SetContrast(ReadSettings(setting::Contrast)); }

}  // namespace plotvista
