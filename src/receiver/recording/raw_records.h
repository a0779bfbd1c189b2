#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/bytes.h"
#include "receiver/internal/measurement_epoch.h"
#include "surveydata/antenna.h"

// The records of a raw-data file, which is a plain sequence of them. docs/survey-files.md gives their layout.

namespace plotvista {

/// The first record of every file.
Bytes BuildRawFileHeaderRecord(int week, std::string_view version, std::string_view receiverId);

/// A value that is too large for its field keeps its low bits, as the week does.
Bytes BuildRawMeasurementRecord(const MeasurementEpoch& epoch);

/// `identifier` is a GPS PRN, or the letter of an SBAS satellite.
Bytes BuildRawEphemerisRecord(std::uint8_t identifier, const EphemerisFileBlock& block);
EphemerisFileBlock BuildEphemerisBlock(SnvMessage ephemeris);

/// A note, after its GPS seconds of week if it has a time. Nothing when that makes more than 248 characters.
std::optional<Bytes> BuildRawTextRecord(std::string_view note, std::optional<double> secondsOfWeek);
bool IsRawMeasurementRecord(ByteSpan record);
bool IsRawTextRecord(ByteSpan record);
/// One that tells where the measurements after it were made.
bool IsRawSiteRecord(ByteSpan record);

/// What the measurements after a site record were made at.
struct RawSite {
  std::string name;
  bool moving = false;
  bool onInitialiserBar = false;
};

/// The note of a site record.
std::string FormatSiteNote(const RawSite& site, std::string_view description, const AntennaSetup& antenna);
std::string FormatAntennaNote(std::string_view antennaName);

}  // namespace plotvista
