#include "engine/corrections/rtcm2/measurement_bodies.h"

namespace plotvista::engine::rtcm2 {
namespace {

constexpr int kGpsSatellites = 32;
constexpr std::size_t kCorrectionEntryBits = 40;
constexpr std::size_t kMeasurementEntryBits = 48;
constexpr std::size_t kAreaEntryBits = 56;
constexpr int kLatestMicroseconds = 600000;

constexpr int kCorrectionBits = 16;
constexpr int kRangeRateBits = 8;
constexpr double kPseudorangeUnit = 0.02;
constexpr double kPhaseUnit = 1.0 / 256;

/// The units of a correction, as its scale flag chooses them.
constexpr double CorrectionUnit(bool coarse) { return coarse ? 0.32 : 0.02; }
constexpr double RangeRateUnit(bool coarse) { return coarse ? 0.032 : 0.002; }
constexpr double SlopeUnit(bool coarse) { return coarse ? 0.04 : 0.01; }

/// The lowest value of either field tells the user to stop using the satellite.
constexpr bool IsUsable(std::int64_t correction, std::int64_t rangeRate) {
  return correction != LowestSigned(kCorrectionBits) && rangeRate != LowestSigned(kRangeRateBits);
}

int ReadSatelliteId(BitReader& in) {
  const int id = in.Unsigned(5);
  return id == 0 ? kGpsSatellites : id;
}

std::optional<Rtcm23Correction> ReadCorrection(BitReader& in) {
  const bool coarse = in.Flag();
  const int udre = in.Unsigned(2);
  const int prn = ReadSatelliteId(in);
  const std::int64_t correction = in.Signed(kCorrectionBits);
  const std::int64_t rangeRate = in.Signed(kRangeRateBits);
  const int issue = in.Unsigned(8);
  if (!IsUsable(correction, rangeRate)) return std::nullopt;
  return Rtcm23Correction{udre, prn, static_cast<float>(correction * CorrectionUnit(coarse)),
                          static_cast<float>(rangeRate * RangeRateUnit(coarse)), issue};
}

Rtcm23AreaSatellite ReadAreaSatellite(BitReader& in, int prn) {
  Rtcm23AreaSatellite satellite{.prn = prn, .issue = in.Unsigned(8), .slipCount = in.Unsigned(4)};
  const double geometricUnit = SlopeUnit(in.Flag());
  const double ionosphericUnit = SlopeUnit(in.Flag());
  satellite.geometricNorth = static_cast<float>(in.Scaled(10, geometricUnit));
  satellite.ionosphericNorth = static_cast<float>(in.Scaled(11, ionosphericUnit));
  satellite.geometricEast = static_cast<float>(in.Scaled(10, geometricUnit));
  satellite.ionosphericEast = static_cast<float>(in.Scaled(11, ionosphericUnit));
  return satellite;
}

Rtcm23Signal ReadSignal(BitReader& in) {
  return {.multipleMessage = in.Flag(), .pCode = in.Flag(), .glonass = in.Flag(), .id = ReadSatelliteId(in)};
}

Rtcm23CarrierPhase ReadCarrierPhase(BitReader& in) {
  return {.signal = ReadSignal(in),
          .dataQuality = in.Unsigned(3),
          .lossOfContinuity = in.Unsigned(5),
          .phase = in.Scaled(32, kPhaseUnit)};
}

Rtcm23Pseudorange ReadPseudorange(BitReader& in) {
  return {.signal = ReadSignal(in),
          .dataQuality = in.Unsigned(4),
          .multipathError = in.Unsigned(4),
          .pseudorange = static_cast<double>(in.ReadBits(32)) * kPseudorangeUnit};
}

Rtcm23CarrierCorrection ReadCarrierCorrection(BitReader& in) {
  return {.signal = ReadSignal(in),
          .dataQuality = in.Unsigned(3),
          .lossOfContinuity = in.Unsigned(5),
          .issue = in.Unsigned(8),
          .correction = in.Scaled(24, kPhaseUnit)};
}

std::optional<Rtcm23PseudorangeCorrection> ReadPseudorangeCorrection(BitReader& in) {
  Rtcm23PseudorangeCorrection entry{
      .signal = ReadSignal(in), .coarseRangeRate = in.Flag(), .dataQuality = in.Unsigned(3)};
  const double unit = CorrectionUnit(in.Flag());
  entry.multipathError = in.Unsigned(3);
  entry.issue = in.Unsigned(8);
  const std::int64_t correction = in.Signed(kCorrectionBits);
  entry.correction = static_cast<double>(correction) * unit;
  entry.rangeRateSteps = static_cast<int>(in.Signed(kRangeRateBits));
  return IsUsable(correction, entry.rangeRateSteps) ? std::optional(entry) : std::nullopt;
}

template <typename Entry>
std::optional<Rtcm23Measurements<Entry>> ReadMeasurements(const Rtcm23Header& header, BitReader& in, auto readEntry) {
  Rtcm23Measurements<Entry> message{.header = header, .frequency = in.Unsigned(2), .smoothingInterval = in.Unsigned(2)};
  const int microseconds = in.Unsigned(20);
  if (!in.Ok() || microseconds > kLatestMicroseconds || in.BitsAhead() % kMeasurementEntryBits != 0) {
    return std::nullopt;
  }
  message.timeOfMeasurement = microseconds * 1e-6;
  while (in.BitsAhead() > 0) {
    if (const std::optional<Entry> entry = readEntry(in)) message.satellites.push_back(*entry);
  }
  return message;
}

}  // namespace

Rtcm23Corrections ReadCorrectionsBody(const Rtcm23Header& header, BitReader& in) {
  Rtcm23Corrections message{.header = header};
  while (in.BitsAhead() >= kCorrectionEntryBits) {
    if (const auto correction = ReadCorrection(in)) message.satellites.push_back(*correction);
  }
  return message;
}

Rtcm23AreaCorrections ReadAreaCorrectionsBody(const Rtcm23Header& header, BitReader& in) {
  Rtcm23AreaCorrections message{
      .header = header, .subId = in.Unsigned(5), .multipleMessage = in.Flag(), .dataSetNumber = in.Unsigned(2)};
  const std::uint64_t announced = in.ReadBits(kGpsSatellites);
  for (int bit = 0; bit < kGpsSatellites && in.BitsAhead() >= kAreaEntryBits; ++bit) {
    if ((announced >> bit & 1) != 0) message.satellites.push_back(ReadAreaSatellite(in, bit + 1));
  }
  return message;
}

std::optional<Rtcm23CarrierPhases> ReadCarrierPhasesBody(const Rtcm23Header& header, BitReader& in) {
  return ReadMeasurements<Rtcm23CarrierPhase>(header, in, ReadCarrierPhase);
}

std::optional<Rtcm23Pseudoranges> ReadPseudorangesBody(const Rtcm23Header& header, BitReader& in) {
  return ReadMeasurements<Rtcm23Pseudorange>(header, in, ReadPseudorange);
}

std::optional<Rtcm23CarrierCorrections> ReadCarrierCorrectionsBody(const Rtcm23Header& header, BitReader& in) {
  return ReadMeasurements<Rtcm23CarrierCorrection>(header, in, ReadCarrierCorrection);
}

std::optional<Rtcm23PseudorangeCorrections> ReadPseudorangeCorrectionsBody(const Rtcm23Header& header, BitReader& in) {
  return ReadMeasurements<Rtcm23PseudorangeCorrection>(header, in, ReadPseudorangeCorrection);
}

}  // namespace plotvista::engine::rtcm2
