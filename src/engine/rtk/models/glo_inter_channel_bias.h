#pragma once

#include <array>
#include <optional>

#include "engine/rtk/filter/rtk_filter.h"

// Unlike receivers delay the GLONASS channels unlike, which leaves a fraction in every GLONASS ambiguity. It is learnt
// while the solution is fixed, and a channel is not searched until its fraction has settled.

namespace plotvista::engine {

/// Adds the GLONASS satellites whose channel bias has not settled to each band's `warnings`, and logs the tables.
void UpdateGloBiasStatus(const RtkFilter& filter, PerBand<SvSet>& warnings);

/// After a fixed solution at `time`: takes a sample of the biases, and moves the GLONASS ambiguity states by the
/// change.
void UpdateGloInterChannelBias(RtkFilter& filter, WeekMs time);

/// A figure in cycles for some of a band's channels, from `GloChannelBiasTable::kFirstChannel` up.
using ChannelValues = std::array<std::optional<double>, GloChannelBiasTable::kChannelCount>;

/// Samples the fractions of `ambiguities`, from which the known biases have been taken out already, against
/// `reference`; without one, against the channel that agrees best with the table. Returns the changes of the biases.
ChannelValues UpdateChannelBiasTable(GloChannelBiasTable& table, ChannelValues ambiguities,
                                     std::optional<double> reference);

}  // namespace plotvista::engine
