#pragma once

#include "engine/common/log/engine_log.h"
#include "engine/common/records/rtk_epoch.h"
#include "engine/corrections/network/iono_model.h"
#include "engine/corrections/network/network_rtk_store.h"

namespace plotvista::engine {

/// Fills the pair's network block with corrections of less than 16 s: those of a master-auxiliary network or, when they
/// cover fewer than five satellites, the area corrections.
void AttachNetworkCorrections(RtkEpoch& pair, const NetworkRtkStore& network, const IonoModel& area,
                              EngineLog log = {});

}  // namespace plotvista::engine
