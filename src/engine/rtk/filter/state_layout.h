#pragma once

#include <array>
#include <span>

#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/double_vector.h"
#include "engine/common/numeric/sv_set.h"

namespace plotvista::engine {

/// The ambiguities that can be differenced against each other. SBAS belongs with GPS.
enum class AmbiguityGroup { L1Gps, L1Glonass, L2Gps, L2Glonass };
inline constexpr std::array kAmbiguityGroups = {AmbiguityGroup::L1Gps, AmbiguityGroup::L1Glonass, AmbiguityGroup::L2Gps,
                                                AmbiguityGroup::L2Glonass};

constexpr Band BandOf(AmbiguityGroup group) { return group <= AmbiguityGroup::L1Glonass ? Band::L1 : Band::L2; }
constexpr bool IsGlonass(AmbiguityGroup group) {
  return group == AmbiguityGroup::L1Glonass || group == AmbiguityGroup::L2Glonass;
}
constexpr SvSet SatellitesOf(AmbiguityGroup group) {
  return IsGlonass(group) ? kGlonassSatellites : ~kGlonassSatellites;
}
constexpr AmbiguityGroup GroupOf(Band band, SvIndex sv) {
  if (band == Band::L1) return sv.IsGlonass() ? AmbiguityGroup::L1Glonass : AmbiguityGroup::L1Gps;
  return sv.IsGlonass() ? AmbiguityGroup::L2Glonass : AmbiguityGroup::L2Gps;
}

/// One value for each group.
template <typename T>
struct PerGroup {
  std::array<T, kAmbiguityGroups.size()> items{};

  constexpr T& operator[](AmbiguityGroup group) { return items[static_cast<int>(group)]; }
  constexpr const T& operator[](AmbiguityGroup group) const { return items[static_cast<int>(group)]; }
  constexpr bool operator==(const PerGroup&) const = default;
};

inline constexpr int kMaxStates = 104;
inline constexpr int kAxes = 3;
/// The baseline's x, y and z, and the clock.
inline constexpr int kPosClockStates = kAxes + 1;

/// Which states the RTK filter has: the only source of state indexes. The order is
///
///   L1 float ambiguities, L2 float ambiguities      each by ascending satellite
///   common ambiguities                              L2 GLONASS, L2 GPS, L1 GLONASS, L1 GPS
///   ionosphere                                      by ascending satellite
///   code bias, phase centre, troposphere
///   baseline x, y, z (ECEF) and clock               always there
///   velocity x, y, z, clock velocity
///
/// An absent state takes no room, and its index is the place where it would be inserted.
struct StateLayout {
  PerBand<SvSet> ambiguities;  ///< The satellites with a float ambiguity.
  PerGroup<bool> hasCommon;    ///< The datum of the group's fixed ambiguities.
  SvSet ionoStates;
  bool hasCodeDrift = false;  ///< The inter-band code bias.
  bool hasPhaseCenter = false;
  bool hasTroposphere = false;
  bool hasVelocity = false;
  bool hasClockVelocity = false;

  constexpr int AmbiguityStart(Band band) const { return band == Band::L1 ? 0 : ambiguities.l1.Count(); }
  constexpr int AmbiguityIndex(Band band, SvIndex sv) const {
    return AmbiguityStart(band) + ambiguities[band].CountBelow(sv);
  }
  /// Without the common states.
  constexpr int AmbiguityCount() const { return ambiguities.l1.Count() + ambiguities.l2.Count(); }
  constexpr int CommonIndex(AmbiguityGroup group) const {
    int index = AmbiguityCount();
    for (const AmbiguityGroup other : kAmbiguityGroups) index += other > group && hasCommon[other];
    return index;
  }
  /// Also the number of ambiguity states, float and common.
  constexpr int IonoStart() const { return CommonIndex(AmbiguityGroup::L1Gps) + hasCommon[AmbiguityGroup::L1Gps]; }
  constexpr int IonoIndex(SvIndex sv) const { return IonoStart() + ionoStates.CountBelow(sv); }
  constexpr int CodeBiasIndex() const { return IonoStart() + ionoStates.Count(); }
  constexpr int PhaseCenterIndex() const { return CodeBiasIndex() + hasCodeDrift; }
  constexpr int tropoStateIndex() const { return PhaseCenterIndex() + hasPhaseCenter; }
  constexpr int BaselineIndex() const { return tropoStateIndex() + hasTroposphere; }
  constexpr int ClockIndex() const { return BaselineIndex() + kAxes; }
  constexpr int VelocityIndex() const { return BaselineIndex() + kPosClockStates; }
  constexpr int ClockVelocityIndex() const { return VelocityIndex() + (hasVelocity ? kAxes : 0); }
  constexpr int Dimension() const { return ClockVelocityIndex() + hasClockVelocity; }

  /// The satellites with a state of their own.
  constexpr SvSet stateSvs() const { return ambiguities.l1 | ambiguities.l2 | ionoStates; }

  constexpr bool operator==(const StateLayout&) const = default;
};

/// Copies a vector of layout `from` into one of layout `to`. States that `from` lacks become 0.
void translateStates(const StateLayout& from, Doubles source, const StateLayout& to, std::span<double> target);

}  // namespace plotvista::engine
