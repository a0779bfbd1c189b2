#include "receiver/stores/almanac_store.h"

#include <algorithm>
#include <cmath>

#include "core/store/memory_file.h"
#include "core/store/word_check.h"
#include "platform/threads/locks.h"
#include "receiver/stores/built_in_almanac.h"

namespace plotvista {
namespace {

constexpr double kEarthGravitation = 3.986005e14;  // m^3/s^2
constexpr int kLastUsableHealth = 62;

constexpr std::size_t kRecordSize = 56;
constexpr std::size_t kCheckOffset = 48;
/// In the order of the stored record, where they follow the node rate.
constexpr std::array kFloatFields{
    &AlmanacRecord::referenceTime, &AlmanacRecord::eccentricity,      &AlmanacRecord::semiMajorAxis,
    &AlmanacRecord::meanAnomaly,   &AlmanacRecord::sinInclination,    &AlmanacRecord::cosInclination,
    &AlmanacRecord::ascendingNode, &AlmanacRecord::argumentOfPerigee, &AlmanacRecord::meanMotion,
};
/// No number of an almanac is greater; a semi-major axis can come close.
constexpr double kGreatestNumber = 8192.0 * 8192.0;

auto& Records() { return AlmanacStore::Instance().records; }

Bytes Encode(const AlmanacRecord& record) {
  Bytes bytes;
  ByteWriter out(bytes, ByteOrder::Little);
  out.F64(record.nodeRate);
  for (const auto field : kFloatFields) out.F32(record.*field);
  out.I16(static_cast<std::int16_t>(record.week));
  out.I8(static_cast<std::int8_t>(record.health));
  out.Fill(kCheckOffset - out.Size());
  AppendWordCheck(bytes, kRecordSize);
  return bytes;
}

bool IsPossible(const AlmanacRecord& record) {
  const auto isInRange = [&record](auto field) { return std::abs(record.*field) <= kGreatestNumber; };
  return record.semiMajorAxis >= 0 && isInRange(&AlmanacRecord::nodeRate) &&
         std::ranges::all_of(kFloatFields, isInRange);
}

std::optional<AlmanacRecord> Decode(ByteSpan bytes) {
  if (!HasValidWordCheck(bytes, kCheckOffset)) return std::nullopt;
  ByteReader in(bytes, ByteOrder::Little);
  AlmanacRecord record;
  record.nodeRate = in.F64();
  for (const auto field : kFloatFields) record.*field = in.F32();
  record.week = in.I16();
  record.health = in.I8();
  return IsPossible(record) ? std::optional(record) : std::nullopt;
}

void UpdateStoredRegion() {
  Bytes region;
  ByteWriter out(region, ByteOrder::Little);
  for (const AlmanacRecord& record : Records()) out.Append(Encode(record));
  WriteStoredRegion(Region::Almanac, std::move(region));
}

}  // namespace

std::optional<AlmanacRecord> ToAlmanacRecord(const AlmMessage& message) {
  const double semiMajorAxis = message.sqrtA * message.sqrtA;
  if (semiMajorAxis <= 0) return std::nullopt;
  const auto narrow = [](double value) { return static_cast<float>(value); };
  return AlmanacRecord{
      .nodeRate = message.omegaDot * kGpsPi - kGpsEarthRotationRate,
      .referenceTime = narrow(message.referenceTime),
      .eccentricity = narrow(message.eccentricity),
      .semiMajorAxis = narrow(semiMajorAxis),
      .meanAnomaly = narrow(message.m0 * kGpsPi),
      .sinInclination = narrow(std::sin(message.inclination * kGpsPi)),
      .cosInclination = narrow(std::cos(message.inclination * kGpsPi)),
      .ascendingNode = narrow(message.omega0 * kGpsPi),
      .argumentOfPerigee = narrow(message.omega * kGpsPi),
      .meanMotion = narrow(std::sqrt(kEarthGravitation / std::pow(semiMajorAxis, 3))),
      .week = message.week,
      .health = static_cast<std::int8_t>(message.health),
  };
}

void InitAlmanacStore() {
  const Lock lock = LockGlobalData();
  const Bytes region = ReadStoredRegion(Region::Almanac);
  ByteReader stored(region, ByteOrder::Little);
  for (int prn = 1; prn <= kGpsSatelliteCount; ++prn) {
    Records()[prn - 1] = Decode(stored.Take(kRecordSize)).value_or(BuiltInAlmanac(prn));
  }
  UpdateStoredRegion();
}

void StoreAlmanacRecord(const AlmanacRecord& record, int prn) {
  if (!IsGpsPrn(prn)) return;
  const Lock lock = LockGlobalData();
  Records()[prn - 1] = record;
  UpdateStoredRegion();
}

std::optional<AlmanacRecord> GetAlmanacRecord(int prn) {
  if (!IsGpsPrn(prn)) return std::nullopt;
  const Lock lock = LockGlobalData();
  const AlmanacRecord& record = Records()[prn - 1];
  if (record.health < 0 || record.health > kLastUsableHealth) return std::nullopt;
  return record;
}

}  // namespace plotvista
