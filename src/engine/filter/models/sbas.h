#pragma once

#include "engine/common/log/engine_log.h"
#include "engine/filter/satellite_table.h"
#include "engine/source/raw_data_source.h"

namespace plotvista::engine {

/// Applies what SBAS has for each satellite: its ionosphere in place of the model's and, with `useFastAndLong`, its
/// corrections of clock and orbit. What was applied goes to the log as two binary records. Satellites that SBAS warns
/// of leave the table while at least five others remain.
void KfpSbas(KfpSvTable& table, RawDataSource& source, bool useFastAndLong, EngineLog log);

}  // namespace plotvista::engine
