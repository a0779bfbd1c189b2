#include "engine/rtk/filter/ages.h"

#include <algorithm>

namespace plotvista::engine {
namespace {

/// An age that would overflow stays as it is.
void growOlder(std::uint32_t& age, std::uint32_t interval) {
  const std::uint32_t older = age + interval;
  age = std::max(age, older);
}

}  // namespace

void SvAgeTable::Reset() {
  satellites.Clear();
  ages.Fill(0);
}

void SvAgeTable::ageSvAgeTable(std::uint32_t interval) {
  for (const SvIndex sv : satellites) growOlder(ages[sv], interval);
}

void SvAgeTable::refreshAges(SvSet observed) {
  satellites |= observed;
  for (const SvIndex sv : observed) ages[sv] = 0;
}

void SvAgeTable::Expire(SvSet expired) {
  for (const SvIndex sv : expired) ages[sv] = limit + 1;
}

void AgeGate::Advance(std::uint32_t interval) {
  if (!active) return;
  growOlder(age, interval);
  active = age <= limit;
}

void FixAgeTable::ageFixAges(std::uint32_t interval) {
  for (std::uint32_t& age : ages) growOlder(age, interval);
}

void FixAgeTable::restartFixAges(SvSet fixed) {
  for (const SvIndex sv : fixed) ages[sv] = 0;
}

void FixAgeTable::Forget(SvSet satellites) {
  for (const SvIndex sv : satellites) ages[sv] = kNever;
}

double FixAgeTable::fixAgeCorrelationTime(SvIndex sv) const {
  if (ages[sv] >= limit) return tauMin;
  return std::max(mode == Mode::Step ? tauMax : tauMax * (limit - ages[sv]) / limit, tauMin);
}

void SkipCountTable::updateSkipCounts(SvSet offered, SvSet accepted) {
  for (const SvIndex sv : accepted) counts[sv] = 0;
  for (const SvIndex sv : offered - accepted) {
    if (counts[sv] < std::numeric_limits<std::uint8_t>::max()) ++counts[sv];
  }
}

SvSet SkipCountTable::RejectedLonger(SvSet satellites) const {
  SvSet longer;
  for (const SvIndex sv : satellites) {
    const auto others = std::ranges::count_if(satellites, [&](SvIndex other) { return counts[other] < counts[sv]; });
    longer.Set(sv, 2 * others >= satellites.Count());
  }
  return longer;
}

}  // namespace plotvista::engine
