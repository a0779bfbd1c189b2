// Corrections, in the decoders alone and in the whole engine. A piece is a message: the body of an RTCM 3 frame, or the
// type, the station, the Z-count in two bytes and the body of an RTCM 2.3 message. An empty piece ends an epoch.

#include "engine/corrections/rtcm2/decoder.h"
#include "engine/corrections/rtcm3/decoder.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/short_survey.h"
#include "fuzz/targets/targets.h"
#include "tests/support/rtcm/rtcm_streams.h"

namespace plotvista::fuzz {
namespace {

using namespace engine;
using test::BitFields;
using test::Rtcm23Encoder;

constexpr double kZCountSeconds = 0.6;
constexpr std::size_t kRtcm23WordSize = 3;

/// The bytes of each epoch.
using Epochs = std::vector<Bytes>;

template <typename Seal>
Epochs SealEpochs(ByteSpan input, Seal seal) {
  Epochs epochs(1);
  for (const ByteSpan piece : SplitPieces(input)) {
    if (piece.empty()) epochs.emplace_back();
    Append(epochs.back(), Sealed(piece, seal));
  }
  return epochs;
}

Epochs SealRtcm3(ByteSpan input) {
  return SealEpochs(input, [](ByteSpan body) { return test::Rtcm3Frame(body); });
}

Epochs SealRtcm2(ByteSpan input) {
  // The parity of a word depends on the one before it; after idle bits each message can be encoded by itself.
  return SealEpochs(input, [](ByteSpan piece) {
    ByteReader in(piece, ByteOrder::Big);
    const Rtcm23Header header{.type = in.U8() % 64, .stationId = in.U8(), .zCount = in.U16() % 8192 * kZCountSeconds};
    BitFields body;
    while (in.Ok() && in.Remaining() > 0 && body.size() < rtcm2::kMaxLength * kRtcm23WordSize) {
      body.push_back({in.U8(), 8});
    }
    Rtcm23Encoder encoder;
    encoder.AddIdleBits(6);
    encoder.Add(header, body);
    return encoder.Stream();
  });
}

/// A message of each of these types, all zeros but for its start, from which mutations find its fields.
template <typename Start>
void AddBlankMessages(Bytes& input, std::initializer_list<int> types, Start start) {
  constexpr std::size_t kSize = 64;
  for (const int type : types) {
    Bytes piece = test::PackFields(start(type));
    piece.resize(kSize);
    AddPiece(input, piece);
  }
}

constexpr int kStationId = sky::BaseStationEncoder::kDefaultStationId;

/// One that the engine has a calibration of.
constexpr std::string_view kAntenna = "AOAD/M_B";

/// The base's antenna, and two auxiliary stations with their corrections.
void AddRtcm3Network(Bytes& input, const sky::Epoch& epoch) {
  const BitFields network{{1, 8}, {1, 4}};
  AddPiece(input, RTCM30Transport::BodyOf(test::Rtcm3FrameOf(Rtcm3Antenna{rtcm3::kAntenna, kStationId, kAntenna})));
  for (const int aux : {1, 2}) {
    const BitFields stations{{kStationId, 12}, {aux, 12}};
    const BitFields place{{4000 * aux, 20}, {9000 - 6000 * aux, 21}, {0, 23}};
    AddPiece(input,
             test::PackFields(BitFields{{rtcm3::kAuxStation, 12}} + network + BitFields{{2, 5}} + stations + place));

    const BitFields time{{sky::MillisecondsOfWeek(epoch.time) / 100, 23}, {aux == 1, 1}};
    BitFields corrections = BitFields{{rtcm3::kNetworkCombined, 12}} + network + time + stations;
    corrections.push_back({std::ssize(epoch.observations), 4});
    for (const sky::Observation& seen : epoch.observations) {
      corrections = corrections + BitFields{{seen.prn, 6}, {1, 2}, {0, 3}, {aux, 17}, {0, 8}, {aux, 17}};
    }
    AddPiece(input, test::PackFields(corrections));
  }
}

template <int EpochCount>
std::vector<Bytes> MakeRtcm3Seeds() {
  const ShortSurvey& survey = ShortSurvey::Get();
  Bytes plain, varied;
  AddBlankMessages(varied, {1001, 1003, 1004, 1006, 1007, 1008, 1009, 1010, 1011, 1012, 1013, 1014, 1015, 1016, 1017},
                   [](int type) {
                     return BitFields{{type, 12}, {kStationId, 12}};
                   });
  for (int i = 0; i < EpochCount; ++i) {
    AddRtcm3Network(varied, survey.baseRecording.epochs[i]);
    for (ByteSpan rest = survey.input[i].base; !rest.empty();) {
      const ByteSpan frame = RTCM30Transport::FrameAt(rest).value();
      for (Bytes* input : {&plain, &varied}) AddPiece(*input, RTCM30Transport::BodyOf(frame));
      rest = rest.subspan(frame.size());
    }
    for (Bytes* input : {&plain, &varied}) AddPiece(*input, {});
  }
  return {plain, varied};
}

BitFields Rtcm2Start(int type, int zCount) { return {{type, 8}, {kStationId, 8}, {zCount, 16}}; }

/// The base's position and measurements at a second of the hour, and corrections of zero. A network's also has its
/// antenna, corrections for an area, and a geostationary satellite; every other second, it sends corrections in place
/// of measurements.
void AddRtcm2Epoch(Bytes& input, int second, bool ofNetwork) {
  const sky::Recording& base = ShortSurvey::Get().baseRecording;
  const sky::Epoch& epoch = base.epochs[second];
  const int zCount = second * 10 / 6;
  const BitFields time = Rtcm23Encoder::MeasurementTime(second * 10 % 6 * 100'000);
  const sky::Ecef position = ShortSurvey::Get().base.track(0);
  BitFields station = Rtcm2Start(rtcm2::kStation, zCount);
  for (const double metres : {position.x, position.y, position.z}) station.push_back({std::llround(metres * 100), 32});

  BitFields phases = Rtcm2Start(rtcm2::kCarrierPhases, zCount) + time;
  BitFields ranges = Rtcm2Start(rtcm2::kPseudoranges, zCount) + time;
  BitFields corrections = Rtcm2Start(rtcm2::kCorrections, zCount);
  BitFields phaseCorrections = Rtcm2Start(rtcm2::kCarrierCorrections, zCount) + time;
  BitFields rangeCorrections = Rtcm2Start(rtcm2::kPseudorangeCorrections, zCount) + time;
  BitFields slopes;
  std::int64_t satellites = 0;
  for (const sky::Observation& seen : epoch.observations) {
    const int issue = base.navigation.Find(seen.prn, epoch.time)->iode;
    const BitFields noCorrection{{seen.prn % 32, 8}, {0, 8}, {issue, 8}, {0, 24}};
    phaseCorrections = phaseCorrections + noCorrection;
    rangeCorrections = rangeCorrections + noCorrection;
    slopes = slopes + BitFields{{issue, 8}, {0, 6}, {1, 10}, {1, 11}, {1, 10}, {1, 11}};
    satellites |= std::int64_t{1} << (seen.prn - 1);
    phases = phases + Rtcm23Encoder::CarrierPhase(seen.prn, -seen.l1.phase);
    ranges = ranges + Rtcm23Encoder::Pseudorange(seen.prn, seen.l1.code);
    corrections = corrections + Rtcm23Encoder::Correction(seen.prn, 0, 0, issue);
  }
  if (ofNetwork) {
    const auto proprietary = [&](const char* name) {
      return Rtcm2Start(rtcm2::kProprietary, zCount) + test::TextFields(name);
    };
    for (const BitFields& message : {Rtcm2Start(rtcm2::kAntenna, zCount) + BitFields{{std::ssize(kAntenna), 8}} +
                                         test::TextFields(kAntenna) + BitFields{{0, 8}},
                                     proprietary("AdV") + BitFields{{0, 8}, {satellites, 32}} + slopes,
                                     proprietary("S18") + time + Rtcm23Encoder::CarrierPhase(1, 1000),
                                     proprietary("S19") + time + Rtcm23Encoder::Pseudorange(1, 3.8e7)}) {
      AddPiece(input, test::PackFields(message));
    }
    if (second % 2 == 0) {
      phases = phaseCorrections;
      ranges = rangeCorrections;
    }
  }
  for (const BitFields& message : {station, phases, ranges, corrections}) AddPiece(input, test::PackFields(message));
  AddPiece(input, {});
}

template <int EpochCount>
std::vector<Bytes> MakeRtcm2Seeds() {
  Bytes plain, varied, network;
  AddBlankMessages(varied, {2, 9, 16, 20, 21, 22, 23, 24, 48, 59}, [](int type) { return Rtcm2Start(type, 0); });
  AddBlankMessages(varied, {59}, [](int type) { return Rtcm2Start(type, 0) + test::TextFields("AdV"); });
  for (int second = 0; second < EpochCount; ++second) {
    AddRtcm2Epoch(plain, second, false);
    AddRtcm2Epoch(network, second, true);
  }
  Append(varied, plain);
  return {plain, varied, network};
}

template <typename Decoder, Epochs (*Seal)(ByteSpan)>
bool Decode(ByteSpan input) {
  const Bytes bytes = test::Join(Seal(input));
  const auto store = std::make_unique<RTCM30MessageStore>();
  RTCMBitStream stream;
  Decoder decoder(stream);
  bool recognised = false, decoded = false;
  for (ByteSpan rest = bytes;;) {
    const DecodeStatus status = recognised ? decoder.DecodeEpoch(*store) : decoder.NextHeader();
    if (status == DecodeStatus::WrongFormat) return decoded;
    if (status == DecodeStatus::Done) {
      decoded = std::exchange(recognised, true);
    } else {
      if (rest.empty()) return decoded;
      rest = rest.subspan(stream.Push(rest));
    }
  }
}

/// Beside a sound rover.
template <Epochs (*Seal)(ByteSpan)>
bool Solve(ByteSpan input) {
  solve::EngineInput survey = ShortSurvey::Get().input;
  Epochs corrections = Seal(input);
  corrections.resize(survey.size());
  for (std::size_t i = 0; i < survey.size(); ++i) survey[i].base = std::move(corrections[i]);

  bool corrected = false;
  const ManualClock clock;
  PositioningEngine engine(clock, {}, Scheduling::LockStep);
  engine.SetSolutionCallback([&](const SolutionRecord& solution) {
    corrected |= solution.valid && solution.posSolIndicator >= SolutionIndicator::RtkFloat;
  });
  engine.Start();
  for (const solve::EpochBytes& epoch : survey) solve::Feed(engine, epoch.rover, epoch.base);
  return corrected;
}

}  // namespace

const Target kRtcm2{"rtcm2", Decode<RTCM23Decoder, SealRtcm2>, MakeRtcm2Seeds<2>, 300};
const Target kRtcm2Engine{"rtcm2-engine", Solve<SealRtcm2>, MakeRtcm2Seeds<ShortSurvey::kEpochCount>, 30};
const Target kRtcm3{"rtcm3", Decode<RTCM30Decoder, SealRtcm3>, MakeRtcm3Seeds<2>, 2000};
const Target kRtcm3Engine{"rtcm3-engine", Solve<SealRtcm3>, MakeRtcm3Seeds<ShortSurvey::kEpochCount>, 30};

}  // namespace plotvista::fuzz
