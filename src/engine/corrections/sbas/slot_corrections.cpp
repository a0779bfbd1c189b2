#include "engine/corrections/sbas/slot_corrections.h"

#include <algorithm>

#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

constexpr SbasTime kMaxAge = 1200;
constexpr SbasTime kMaxAgeOfFastAlone = 120;
constexpr SbasTime kLongestExtrapolation = 360;
constexpr double kLargestFastCorrection = 20;
constexpr double kVarianceOfMissingCorrection = 3;
constexpr double kScorePerSatellite = 100;
constexpr int kDoNotUse = 15;  // UDREI

/// Square metres, by UDREI (DO-229). With a higher one the satellite gets no correction.
constexpr std::array kUdreVariances = {0.0520, 0.0924, 0.1444, 0.2830, 0.4678,  0.8315,   1.2992,
                                       1.8709, 2.5465, 3.3260, 5.1968, 20.7870, 230.9661, 2078.695};

double LongTermAlong(const Vector3& lineOfSight, const SbasLongTermRecord& record, SbasTime now) {
  const auto elapsed = static_cast<double>(std::clamp(now - record.t0, -kLongestExtrapolation, kLongestExtrapolation));
  return (record.clockOffset + record.clockDrift * elapsed) * kSpeedOfLight +
         Vec3Dot(record.position + record.velocity * elapsed, lineOfSight);
}

double ScoreOf(int slot, std::span<const SlotCorrections> satellites) {
  int count = 0;
  double variances = 0;
  for (const SlotCorrections& offers : satellites) {
    if (!offers[slot].udreVariance) continue;
    ++count;
    variances += *offers[slot].udreVariance;
  }
  return count == 0 ? 0 : kScorePerSatellite * count + 1 / variances;
}

/// Both corrections count for most, then a fast one alone, then a long-term one alone.
int Completeness(const SlotCorrection& offer) { return (offer.fast ? 2 : 0) + (offer.longTerm ? 1 : 0); }

}  // namespace

SlotCorrection SatelliteCorrections(const SbasSatelliteRecord& record, const Vector3& lineOfSight, SbasTime now) {
  const auto& [fast, longTerm] = record;
  if (fast && fast->udrei >= std::ssize(kUdreVariances)) {
    return {.doNotUse = fast->udrei == kDoNotUse && now - fast->received <= kMaxAge};
  }

  SlotCorrection correction;
  if (longTerm && now - longTerm->received <= kMaxAge) {
    correction.longTerm = LongTermAlong(lineOfSight, *longTerm, now);
    correction.issue = longTerm->issue;
  }
  if (fast && now - fast->received <= kMaxAge) {
    correction.udreVariance = kUdreVariances[fast->udrei];
    if (correction.longTerm || now - fast->received <= kMaxAgeOfFastAlone) {
      correction.fast = std::clamp(fast->metres, -kLargestFastCorrection, kLargestFastCorrection);
    }
  }
  return correction;
}

GeoRanking RankSlots(std::span<const SlotCorrections> satellites) {
  GeoRanking ranking{};
  PerGeoSlot<bool> ranked{};
  for (int& choice : ranking) {
    double scoreToBeat = 0;
    for (int slot = 0; slot < kGeoSlotCount; ++slot) {
      const double score = ScoreOf(slot, satellites);
      if (ranked[slot] || score < scoreToBeat) continue;
      choice = slot;
      scoreToBeat = score == 0 ? 0 : score + kScorePerSatellite;
    }
    ranked[choice] = true;
  }
  return ranking;
}

SbasCorrection SatelliteResult(const SlotCorrections& offers, const GeoRanking& ranking,
                               const SlotDifferences& differences) {
  const int slot = *std::ranges::max_element(ranking, {}, [&](int other) { return Completeness(offers[other]); });
  const SlotCorrection& chosen = offers[slot];
  return {.fast = chosen.fast,
          .longTerm = chosen.longTerm,
          .interGeoBias = differences.Offset(slot, ranking.front()),
          .variance = chosen.udreVariance.value_or(0) + (chosen.fast ? 0 : kVarianceOfMissingCorrection) +
                      (chosen.longTerm ? 0 : kVarianceOfMissingCorrection),
          .issue = chosen.issue,
          .doNotUse = std::ranges::any_of(offers, &SlotCorrection::doNotUse)};
}

}  // namespace plotvista::engine
