#include "wire/message_reader.h"

#include <gtest/gtest.h>

#include "wire/binary_messages.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using enum ReceiverMessageType;

const std::string kZda = "$GPZDA,115942.00,26,12,2026,00,00*6D\r\n";

/// Gives its text, then stays silent for ten seconds, then closes.
class ScriptedSource : public ReceiverByteSource {
 public:
  explicit ScriptedSource(std::string text) : text_(std::move(text)) {}

  std::optional<std::size_t> Read(MutableByteSpan buffer) override {
    const std::size_t count = text_.copy(reinterpret_cast<char*>(buffer.data()), buffer.size());
    text_.erase(0, count);
    if (count < buffer.size()) now_ += 500ms;
    return count;
  }
  bool IsClosed() const override { return now_ >= 10s; }
  std::chrono::milliseconds Now() const override { return now_; }
  void Sleep(std::chrono::milliseconds duration) override { now_ += duration; }

 private:
  std::string text_;
  std::chrono::milliseconds now_{};
};

std::string AwkwardPbn() {
  Bytes message;
  AppendBinaryMessage(message, PbnMessage{.siteName = {'$', 'G', '\r', '\n'}});
  return std::string(AsText(message));
}

std::vector<std::string> Dispatched(const std::string& stream) {
  ScriptedSource source(stream);
  ReceiverMessageReader reader(source);
  std::vector<std::string> messages;
  for (const ReceiverMessageType type : {Zda, Pbn}) {
    reader.RegisterHandler(type, &messages, [&](const ReceiverMessage& message) {
      messages.emplace_back(message.Text());
      return false;
    });
  }
  reader.Run();
  return messages;
}

TEST(ReceiverMessageReader, GoodMessagesArriveAfterAnyDamage) {
  const std::string pbn = AwkwardPbn();
  const std::string damage[] = {
      "",
      "\xFF\x01 noise\r\n",
      "$",
      "$X",
      "$GP",
      "$GPZDA,1159",
      "$GPXYZ,1*00\r\n",
      "$GPZDA,115942.00,26,12,2026,00,00*6d\r\n",
      "$GPZDA,115943.00,26,12,2026,00,00*6D\r\n",
      "$GPZDA,1\rX",
      "$GPZDA," + std::string(600, '1') + "\r\n",
      pbn.substr(0, 30) + pbn.substr(31),
      pbn.substr(0, 30) + "X" + pbn.substr(31),
  };
  for (const std::string& bad : damage) EXPECT_EQ(Dispatched(bad + pbn + bad + kZda), (std::vector{pbn, kZda})) << bad;
}

TEST(ReceiverMessageReader, TextNeedsNoChecksum) { EXPECT_EQ(Dispatched("$GPZDA,115942.00\r\n").size(), 1u); }

TEST(ReceiverMessageReader, AnUnfinishedMessageTimesOut) {
  ScriptedSource source("$GPXYZ,1\r\n$GPZDA,11");
  ReceiverMessageReader reader(source);
  EXPECT_EQ(reader.ReadMessage(1s)->type, Unknown);
  EXPECT_FALSE(reader.ReadMessage(1s));
  EXPECT_EQ(source.Now(), 1s);
}

TEST(ReceiverMessageReader, HandlersRunInOrderUntilOneConsumes) {
  ScriptedSource source(kZda + kZda);
  ReceiverMessageReader reader(source);
  std::string calls;
  const std::string names = "abcde";
  for (const char& name : names) {
    reader.RegisterHandler(Zda, &name, [&](const ReceiverMessage&) {
      if (name == 'b') reader.UnregisterHandler(Zda, &name);
      calls += name;
      return name == 'b';
    });
  }
  reader.SetBeforeRead([&] {
    calls += '.';
    if (calls.ends_with("...")) reader.Stop();
  });
  reader.Run();
  EXPECT_EQ(calls, ".ab.acd...");
}

}  // namespace
}  // namespace plotvista
