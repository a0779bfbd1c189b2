#include "receiver/host/unit_reports.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/angles.h"
#include "base/text.h"
#include "base/version.h"
#include "core/store/storage_volume.h"
#include "mapstore/container/map_containers.h"
#include "receiver/host/transfer_sentence.h"
#include "receiver/stores/almanac_store.h"
#include "receiver/stores/satellite_health.h"

namespace plotvista {
namespace {

constexpr int kProductNumber = 119;
constexpr std::int64_t kUnknownSize = -1;
constexpr int kMapInformationFields = 8;
/// Semicircles; an almanac holds the inclination as its offset from this.
constexpr double kNominalInclination = 0.3;

/// In units of 2^-`bits`, cut towards zero.
std::int64_t Scale(double value, int bits) { return static_cast<std::int64_t>(std::ldexp(value, bits)); }

/// The scale factors are those of IS-GPS-200, table 20-VI.
std::string FormatAlmanacSentence(std::int64_t total, std::int64_t number, int prn, const AlmanacRecord& almanac) {
  const double inclination = std::atan2(double{almanac.sinInclination}, double{almanac.cosInclination});
  return FormatSentence("ALM")
      .Number(total)
      .Number(number)
      .Number(prn, 2)
      .Number(almanac.week)
      .Hex(almanac.health, 2)
      .Hex(Scale(almanac.eccentricity, 21), 4)
      .Hex(Scale(almanac.referenceTime, -12), 2)
      .Hex(Scale(inclination / kPi - kNominalInclination, 19), 4)
      .Hex(Scale((almanac.nodeRate + kGpsEarthRotationRate) / kPi, 38), 4)
      .Hex(Scale(std::sqrt(double{almanac.semiMajorAxis}), 11), 6)
      .Hex(Scale(almanac.argumentOfPerigee / kPi, 23), 6)
      .Hex(Scale(almanac.ascendingNode / kPi, 23), 6)
      .Hex(Scale(almanac.meanAnomaly / kPi, 23), 6)
      .Hex(0, 3)
      .Hex(0, 3)
      .Finish();
}

/// Hosts read a count of bytes into 32 bits with a sign.
std::int64_t ByteCount(std::uint64_t bytes) {
  return static_cast<std::int64_t>(std::min<std::uint64_t>(bytes, std::numeric_limits<std::int32_t>::max()));
}

std::int64_t FreeBytes(Volume volume) { return ByteCount(QueryVolumeSpace(volume).value_or(VolumeSpace{}).freeBytes); }

std::optional<std::int64_t> Megabytes(Volume volume) {
  const std::optional<VolumeSpace> space = QueryVolumeSpace(volume);
  return space ? std::optional<std::int64_t>(space->totalBytes >> 20) : std::nullopt;
}

std::string EmptyMapInformation(std::string_view containerCount) {
  FormatSentence sentence("MPH");
  sentence.Text(containerCount);
  for (int field = 1; field < kMapInformationFields; ++field) sentence.Text("");
  return sentence.Finish();
}

}  // namespace

std::vector<std::string> BuildAlmanacSentences() {
  std::vector<int> usable;
  for (int prn = 1; prn <= kGpsSatelliteCount; ++prn) {
    if (IsSatelliteHealthy(prn)) usable.push_back(prn);
  }
  std::vector<std::string> sentences;
  for (const int prn : usable) {
    if (const std::optional<AlmanacRecord> almanac = GetAlmanacRecord(prn)) {
      sentences.push_back(FormatAlmanacSentence(std::ssize(usable), std::ssize(sentences) + 1, prn, *almanac));
    }
  }
  return sentences;
}

std::string BuildVersionSentence() {
  const std::string version = Format("VER %d %02d", kMajorVersion, kMinorVersion);
  return FormatSentence("VER").Number(kProductNumber).Text(version).Text(kModelName).Finish();
}

std::string BuildMemorySentence() {
  const std::int64_t internal = Megabytes(Volume::Internal).value_or(kUnknownSize);
  const std::int64_t card = Megabytes(Volume::Card).value_or(internal);
  return FormatSentence("MEM").Number(kUnknownSize).Number(internal).Number(card).Number(kUnknownSize).Finish();
}

std::string BuildFreeSpaceSentence() {
  const bool mapOpen = !MapContainers::Instance().ContainerSizes().empty();
  return FormatSentence("FRE").Number(0).Number(mapOpen ? FreeBytes(GetChosenVolume()) : 0).Finish();
}

std::string BuildMapInformationSentence(std::span<const MapGroupName> groups) {
  if (groups.empty()) return EmptyMapInformation("");
  const std::vector<std::uint64_t> sizes = MapContainers::Instance().ContainerSizes();
  if (sizes.empty()) return EmptyMapInformation("0");

  std::string otherNames;
  for (std::size_t i = 1; i < groups.size(); ++i) otherNames += (i > 1 ? ";" : "") + groups[i].name;
  return FormatSentence("MPH")
      .Number(std::ssize(sizes))
      .Number(FreeBytes(SettleVolumeToRead()))
      .Text(groups[0].name)
      .Text(groups[0].version)
      .Number(ByteCount(sizes[0]))
      .Text(otherNames)
      .Text(groups.size() > 1 ? groups[1].version : "")
      .Number(sizes.size() > 1 ? ByteCount(sizes[1]) : 0)
      .Finish();
}

}  // namespace plotvista
