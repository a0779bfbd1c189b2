#pragma once

#include "engine/common/log/engine_log.h"
#include "engine/corrections/sbas/sbas_request.h"
#include "engine/filter/satellite_table.h"

namespace plotvista::engine {

/// Writes "$DUROV,ZZ3," (the corrections) and "$DUROV,ZY3," (inter-GEO biases and issues) on the raw-output channel,
/// for the 12 lowest PRNs with a fast or long-term correction. `applied` is in the order of the table's records.
void LogSbasDebugRecords(const KfpSvTable& table, const SbasCorrections& applied, EngineLog log);

}  // namespace plotvista::engine
