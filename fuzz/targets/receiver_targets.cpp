// The receiver's messages. A piece is a message without its checksum and line end.

#include "base/checksums.h"
#include "core/store/fix_store.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/running_unit.h"
#include "fuzz/targets/short_survey.h"
#include "fuzz/targets/targets.h"
#include "receiver/internal/receiver_data_decoder.h"
#include "tools/sky/receiver_encoder.h"

namespace plotvista::fuzz {
namespace {

Bytes SealMessage(ByteSpan piece) {
  const ReceiverMessageType type = IdentifyMessage(piece);
  if (type == ReceiverMessageType::Unknown || !MessageKindOf(type).IsBinary()) return SealSentence(piece);

  const ReceiverMessageKind& kind = MessageKindOf(type);
  Bytes message = ToBytes(piece);
  message.resize(kPayloadOffset + kind.dataSize);
  const ByteSpan data = ByteSpan(message).subspan(kPayloadOffset);
  const std::uint16_t checksum =
      kind.checksum == ChecksumKind::WordSum ? WordSum16(data, ByteOrder::Big) : XorBytes(data);
  ByteWriter out(message, ByteOrder::Big);
  out.Unsigned(checksum, kind.PayloadSize() - kind.dataSize);
  out.Append(AsBytes(kMessageEnd));
  return message;
}

void AddMessages(Bytes& input, ByteSpan stream) {
  while (!stream.empty()) {
    const ReceiverMessageKind& kind = MessageKindOf(IdentifyMessage(stream));
    const std::string_view text = AsText(stream);
    AddPiece(input, stream.first(kind.IsBinary() ? kPayloadOffset + kind.dataSize : text.find('*')));
    stream = stream.subspan(kind.IsBinary() ? kind.MessageSize() : text.find(kMessageEnd) + kMessageEnd.size());
  }
}

/// One of each that the simulated receiver does not send by itself.
Bytes RareMessages() {
  const ShortSurvey& survey = ShortSurvey::Get();
  Bytes stream;
  AppendBinaryMessage(stream, MpcMessage{{.satellite = 3, .elevation = 40, .channel = 1}});
  AppendBinaryMessage(stream, MbnMessage{.satellite = 4, .channel = 2, .transmitFraction = 0.93});
  AppendBinaryMessage(stream, SngMessage{.day = 1, .position = {15000, 5000, 20000}, .slot = 1});
  AppendBinaryMessage(stream, SnwMessage{.referenceTime = 43200, .position = {4.2e7, 0, 0}, .timeOfWeek = 561600});
  for (const std::string& text :
       {EncodeTextMessage(sky::ToAlmanac(survey.roverRecording.navigation, survey.sky.start).front()),
        EncodeTextMessage(SbaInfMessage{1, {kFirstSbasPrn}}),
        EncodeTextMessage(SbaDatMessage{kFirstSbasPrn, 43182, 1, {0x53, 0x07, 0xFF, 0xFF}}),
        EncodeTextMessage(ObiMessage{43182, 5}), EncodeTextMessage(A2dMessage{1}), EncodeTextMessage(PrtMessage{})}) {
    Append(stream, AsBytes(text));
  }
  return stream;
}

template <int EpochCount>
std::vector<Bytes> MakeSeeds() {
  const sky::Recording& recording = ShortSurvey::Get().roverRecording;
  sky::ReceiverEncoder receiver;
  Bytes input;
  for (int i = 0; i < EpochCount; ++i) {
    AddMessages(input, receiver.Encode(recording.epochs[i], recording));
    if (i == 0) AddMessages(input, RareMessages());
  }
  return {input};
}

/// Closes when it has been read.
struct StreamSource final : ReceiverByteSource {
  std::optional<std::size_t> Read(MutableByteSpan buffer) override {
    const std::size_t count = std::min(buffer.size(), unread.size());
    std::ranges::copy(unread.first(count), buffer.begin());
    unread = unread.subspan(count);
    return count;
  }
  bool IsClosed() const override { return unread.empty(); }
  Milliseconds Now() const override { return {}; }
  void Sleep(Milliseconds) override {}

  ByteSpan unread;
};

/// The application's own reader, while raw data is being recorded.
bool ReadInApplication(ByteSpan input) {
  RunningUnit unit;
  StreamSource source;
  ReceiverMessageReader reader(source);
  bool epochEnded = false;
  reader.RegisterHandler(ReceiverMessageType::Pbn, &epochEnded, [&](const ReceiverMessage&) {
    if (!std::exchange(epochEnded, true)) TheRawDataRecorder().StartRawDataSession();
    return false;
  });
  const ReceiverDataDecoder decoder(reader, EngineInterface::Instance(), TheRawDataRecorder());

  Bytes stream;
  for (const ByteSpan piece : SplitPieces(input)) Append(stream, Sealed(piece, SealMessage));
  source.unread = stream;
  reader.Run();
  return epochEnded;
}

/// The engine, with a sound base station, and on to the current fix.
bool ReadInEngine(ByteSpan input) {
  RunningUnit unit;
  EngineInterface& engine = EngineInterface::Instance();
  engine.StartPositionEngine();

  std::span base(ShortSurvey::Get().input);
  Bytes epoch;
  for (const ByteSpan piece : SplitPieces(input)) {
    Append(epoch, Sealed(piece, SealMessage));
    if (IdentifyMessage(piece) != ReceiverMessageType::Pbn) continue;
    if (!base.empty()) {
      engine.FeedEngineBaseData(base.front().base);
      base = base.subspan(1);
    }
    engine.FeedEngineRoverData(std::exchange(epoch, {}));
  }
  engine.FeedEngineRoverData(epoch);
  return GetCurrentFix().has_value();
}

}  // namespace

const Target kReceiver{"receiver", ReadInApplication, MakeSeeds<3>, 300};
const Target kReceiverEngine{"receiver-engine", ReadInEngine, MakeSeeds<ShortSurvey::kEpochCount>, 30};

}  // namespace plotvista::fuzz
