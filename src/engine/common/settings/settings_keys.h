#pragma once

#include <string_view>

#include "engine/common/settings/auxiliary_settings.h"
#include "engine/common/settings/extra_parameters.h"
#include "engine/common/settings/rtk_settings.h"

namespace plotvista::engine {

// Each applies the text of one parameter file. Unknown keys and bad values change nothing.
void ReadParameters(std::string_view text, DataInSettings& settings);
void ReadParameters(std::string_view text, MainSettings& settings);
void ReadParameters(std::string_view text, SuppSettings& settings);
void ReadParameters(std::string_view text, ArrowSettings& settings);
void ReadParameters(std::string_view text, PpTstSettings& settings);
void ReadParameters(std::string_view text, FstSettings& settings);
void ReadParameters(std::string_view text, KfpSettings& settings);
/// These share "supp.ini".
void ReadParameters(std::string_view text, ExtraParameters& extra);

}  // namespace plotvista::engine
