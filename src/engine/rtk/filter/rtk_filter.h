#pragma once

#include <cstdint>
#include <optional>

#include "engine/common/records/glonass_channels.h"
#include "engine/common/settings/extra_params.h"
#include "engine/common/settings/model_tables.h"
#include "engine/common/settings/rtk_settings.h"
#include "engine/rtk/filter/ages.h"
#include "engine/rtk/filter/filter_tuning.h"
#include "engine/rtk/filter/glo_channel_bias.h"
#include "engine/rtk/filter/measurement_block.h"
#include "engine/rtk/filter/smoothers.h"
#include "engine/rtk/filter/state_space.h"

namespace plotvista::engine {

/// Scales the ionosphere's sigma for each satellite.
struct ComponentScaleTable {
  SvArray<float> ionoWeight{1e-9F};  ///< The sine of the elevation; the ionosphere model writes it every epoch.
  SvArray<float> covarScale{1.0F};   ///< Other than 1 only under network corrections.

  void resetComponentScales() { covarScale.Fill(1.0F); }
};

/// The resolver's memory of its last searches.
struct AmbiguityStability {
  PerBand<SvSet> satellites;     ///< Of the last best integers.
  PerBand<SvArray<int>> values;  ///< Those integers.
  std::uint32_t count = 0;       ///< Searches in a row that agreed.
  double previousRatio = 0;

  void Reset() {
    satellites = {};
    count = 0;
    previousRatio = 0;
  }
};

/// The float Kalman filter of the RTK core, on single differences. There is no reference satellite: all ambiguities of
/// a band share a large process noise, which leaves only their differences observable.
///
/// A fixed ambiguity has no state. Its value is its group's common state, times `commonStateFactor`, plus
/// `fixedOffset`.
///
/// An epoch is `timeUpdate`, then the updates of "update/measurement_update.h", then the ambiguity resolver.
struct RtkFilter {
  /// The arena must outlive the filter; it also serves the updates.
  RtkFilter(StackAllocator& arena, EngineLog engineLog);

  void changeDyn(DynamicsModel model);
  /// The adaptive model takes the figures of `model`.
  void setAdapt(DynamicsModel model);
  /// To be called once per epoch. A rover that has just been declared at rest may have moved since the last one.
  void chooseIntervalModel();
  const KinematicModel& kinematicModelRow() const { return kinematicModels[intervalModel]; }
  const ClockModel& clockModelRow() const { return clockModels[tuning.clockModel]; }

  StackAllocator& allocator;
  EngineLog log;

  FilterTuning tuning;
  KinematicTable kinematicModels;
  DynamicsModel lastModel = DynamicsModel::Static;  ///< The tuning's at the last epoch.
  DynamicsModel intervalModel = lastModel;          ///< Of the motion since the last epoch.
  ClockTable clockModels;
  GlonassChannels glonassChannels;
  ComponentScaleTable scales;

  FilterStateSpace states;
  PerBand<SvSet> fixed;
  PerBand<SvArray<int>> fixedValues;  ///< In cycles of the signal itself.

  PerBand<SvAgeTable> ambiguityAges;
  SvAgeTable ionoAges;
  AgeGate codeBiasAge;
  AgeGate phaseCenterAge;
  FixAgeTable fixAges;
  PerBand<SkipCountTable> skipCounts;

  std::optional<WeekMs> lastEpochTime;  ///< None after a full reset, until the first update.
  std::uint32_t epochsSinceReset = 1;
  bool longBaseline = false;       ///< Too long to model the ionosphere or to fix.
  bool clockSteeringDone = false;  ///< An update of this epoch has taken out the common clock offset.
  PerBand<MeasurementBlock> codeBlocks;
  PerBand<MeasurementBlock> carrierBlocks;

  ExpSmoother ratioSmoothing;
  AmbiguityStability stability;
  ContrastRatioFilter contrast;
  PerBand<GloChannelBiasTable> gloChannelBiases;
};

/// A model number that is out of range leaves the model as it is.
void applyFilterSettings(RtkFilter& filter, const MainSettings& main, const SuppSettings& supp,
                         const ExtraParams& extra);

// ---- Resets.

void resetFilter(RtkFilter& filter, ResetMask mask);
/// Releases every fix and loosens ambiguities, baseline and clock, but keeps their values.
void softResetFilter(RtkFilter& filter);
/// Forgets what earlier searches have found: after a fix, and when the ambiguities are reset.
void resetSearchHistory(RtkFilter& filter);

// ---- Ambiguities.

/// 1, or a half for the signals whose integers count half cycles.
double cyclesPerInteger(const RtkFilter& filter, Band band, SvIndex sv);
/// What the satellite's stored integer adds to its ambiguity, in L1 cycles.
double fixedOffset(const RtkFilter& filter, Band band, SvIndex sv);
/// `fixedOffset` for a satellite that is fixed, else 0: what to subtract from its carrier before an update.
inline double fixedPart(const RtkFilter& filter, Band band, SvIndex sv) {
  return filter.fixed[band].Test(sv) ? fixedOffset(filter, band, sv) : 0;
}
/// The GLONASS common states are those of channel 0; this is the satellite's wavelength over that one. 1 for others.
double commonStateFactor(const RtkFilter& filter, SvIndex sv);
/// The learnt carrier bias of a GLONASS satellite's channel.
double channelBias(const RtkFilter& filter, Band band, SvIndex sv);

/// Turns the fixed ones among `satellites` back into float states, and removes common states that are left over.
void refloatFixedAmbiguities(RtkFilter& filter, const PerBand<SvSet>& satellites);
/// Forgets an ambiguity, float or fixed. Follow it with `syncCommonAmbiguityStates`.
void dropAmbiguity(RtkFilter& filter, Band band, SvIndex sv);
/// Has the next time update drop all states of the satellites.
void expireStates(RtkFilter& filter, SvSet satellites);

/// The satellites with an ambiguity, float or fixed.
inline SvSet ambiguitySvs(const RtkFilter& filter, Band band) {
  return filter.states.layout.ambiguities[band] | filter.fixed[band];
}
/// The satellites of the band's carrier update at `time` that are fixed, and those that are not.
inline SvSet fixedSvs(const RtkFilter& filter, Band band, WeekMs time) {
  return filter.carrierBlocks[band].SatellitesAt(time) & filter.fixed[band];
}
inline SvSet floatSvs(const RtkFilter& filter, Band band, WeekMs time) {
  return filter.carrierBlocks[band].SatellitesAt(time) - filter.fixed[band];
}
/// The satellites that any update used at `time`.
SvSet updateSvs(const RtkFilter& filter, WeekMs time);

// ---- Atmosphere.

/// Cycles^2, with the extra length of the tuning.
double baselineLengthSquared(const RtkFilter& filter);
/// The variance of a satellite's differential L1 ionosphere, cycles^2, over a baseline of `lengthSquared` cycles^2.
double ionosphereVariance(const RtkFilter& filter, SvIndex sv, double lengthSquared);
/// The same with a floor of (1 mm)^2: the variance with which a state starts, and to which it returns.
double ionoStateVariance(const RtkFilter& filter, SvIndex sv, double lengthSquared);
/// Also forgets when the satellites without an ionosphere state were last fixed.
void removeIonoStates(RtkFilter& filter, SvSet satellites);
/// Sets the troposphere's sigma from the baseline's length in kilometres and its height difference in metres.
void updateTropoScale(RtkFilter& filter, double lengthKm, double heightDifference);

}  // namespace plotvista::engine
