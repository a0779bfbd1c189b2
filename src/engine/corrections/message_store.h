#pragma once

#include <array>
#include <optional>

#include "engine/corrections/rtcm2/messages.h"
#include "engine/corrections/rtcm3/messages.h"

namespace plotvista::engine {

/// Takes the network RTK messages as they arrive, since one epoch has several of each number.
class NetworkMessageSink {
 public:
  virtual ~NetworkMessageSink() = default;

  virtual void AddNetworkAuxStation(const Rtcm3AuxStation& station) = 0;
  virtual void AddNetworkIono(const Rtcm3NetworkCorrections& corrections) = 0;
  virtual void AddNetworkGeometric(const Rtcm3NetworkCorrections& corrections) = 0;
  virtual void AddNetworkCombined(const Rtcm3NetworkCorrections& corrections) = 0;
};

/// Keeps the newest decoded message of each kind that the engine uses, until it is taken.
class RTCM30MessageStore {
 public:
  /// Without a sink, network messages are dropped.
  explicit RTCM30MessageStore(NetworkMessageSink* network = nullptr) : network_(network) {}

  /// Keeps 1001 to 1008 and passes 1014 to 1017 to the sink.
  void Put30(const Rtcm3Message& message);
  std::optional<Rtcm3Message> Take30(int number);
  /// The lowest number that has a message waiting.
  std::optional<int> FirstPending30() const;
  void Clear30();

  /// Keeps types 1, 3, 9, 22 to 24, the area corrections of type 59, and types 18 to 21 of L1. Those of a station that
  /// says it is not working are dropped, as if it were silent.
  void Put23(const Rtcm23Message& message);
  std::optional<Rtcm23Message> Take23(int type);
  /// The lowest type that has a message waiting.
  std::optional<int> FirstPending23() const;
  void Clear23();

 private:
  static constexpr std::array kKept30{rtcm3::kGpsL1,           rtcm3::kGpsL1Extended,    rtcm3::kGpsL1L2,
                                      rtcm3::kGpsL1L2Extended, rtcm3::kStation,          rtcm3::kStationWithHeight,
                                      rtcm3::kAntenna,         rtcm3::kAntennaWithSerial};
  static constexpr std::array kKept23{rtcm2::kCorrections,
                                      rtcm2::kStation,
                                      rtcm2::kPartialCorrections,
                                      rtcm2::kCarrierPhases,
                                      rtcm2::kPseudoranges,
                                      rtcm2::kCarrierCorrections,
                                      rtcm2::kPseudorangeCorrections,
                                      rtcm2::kStationOffsets,
                                      rtcm2::kAntenna,
                                      rtcm2::kReferencePoint,
                                      rtcm2::kProprietary};

  NetworkMessageSink* network_;
  std::array<std::optional<Rtcm3Message>, kKept30.size()> waiting30_;
  std::array<std::optional<Rtcm23Message>, kKept23.size()> waiting23_;
};

}  // namespace plotvista::engine
