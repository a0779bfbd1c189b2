#pragma once

#include <string_view>

#include "engine/common/settings/auxiliary_settings.h"
#include "engine/common/settings/extra_params.h"
#include "engine/common/settings/param_file.h"
#include "engine/common/settings/rtk_settings.h"

namespace plotvista::engine {

// The keys of each parameter file. The argument only selects the table.
ParamTable<DataInSettings> KeysOf(const DataInSettings&);
ParamTable<MainSettings> KeysOf(const MainSettings&);
ParamTable<SuppSettings> KeysOf(const SuppSettings&);
ParamTable<ArrowSettings> KeysOf(const ArrowSettings&);
ParamTable<PpTstSettings> KeysOf(const PpTstSettings&);
ParamTable<FstSettings> KeysOf(const FstSettings&);
ParamTable<KfpSettings> KeysOf(const KfpSettings&);

/// Applies the text of one parameter file. Unknown keys and bad values change nothing.
template <typename Settings>
void ReadParameters(std::string_view text, Settings& settings) {
  ApplyParamFile(text, KeysOf(settings), settings);
}
/// These share "supp.ini".
void ReadParameters(std::string_view text, ExtraParams& extra);

}  // namespace plotvista::engine
