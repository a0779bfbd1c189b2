#include "tests/engine/corrections/decoding.h"

#include <gtest/gtest.h>

#include <sstream>

#include "base/gps_calendar.h"
#include "base/text.h"
#include "engine/corrections/rtcm2/decoder.h"
#include "engine/corrections/rtcm3/decoder.h"
#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"

namespace plotvista::test {
namespace {

using namespace engine;

template <typename Decoder, typename Message>
Decoded<Message> Decode(ByteSpan bytes, std::size_t chunk, RTCM30MessageStore& store, auto firstPending, auto take) {
  RTCMBitStream stream;
  Decoder decoder(stream);
  Decoded<Message> decoded;
  bool recognised = false;
  while (true) {
    const DecodeStatus status = recognised ? decoder.DecodeEpoch(store) : decoder.NextHeader();
    if (status == DecodeStatus::NeedInput) {
      if (bytes.empty()) return decoded;
      bytes = bytes.subspan(stream.Push(bytes.first(std::min(chunk, bytes.size()))));
    } else if (status == DecodeStatus::WrongFormat) {
      ++decoded.formatFailures;
      recognised = false;
      if (std::is_same_v<Decoder, RTCM23Decoder>) stream.Skip(kRtcmSearchLimit);  // as the RTCM 3 search would
    } else if (std::exchange(recognised, true)) {
      auto& epoch = decoded.epochs.emplace_back();
      while (const auto kind = (store.*firstPending)()) epoch.push_back(*(store.*take)(*kind));
    }
  }
}

double SecondsOfWeek(const std::string& epochLine) {
  CalendarTime time;
  double seconds = 0;
  std::istringstream(epochLine.substr(1)) >> time.year >> time.month >> time.day >> time.hour >> time.minute >> seconds;
  return static_cast<double>(ToGpsSeconds(time) % kSecondsPerWeek) + seconds;
}

}  // namespace

Decoded<Rtcm3Message> DecodeRtcm3(ByteSpan bytes, std::size_t chunk, NetworkMessageSink* network) {
  RTCM30MessageStore store(network);
  return Decode<RTCM30Decoder, Rtcm3Message>(bytes, chunk, store, &RTCM30MessageStore::FirstPending30,
                                             &RTCM30MessageStore::Take30);
}

Decoded<Rtcm23Message> DecodeRtcm23(ByteSpan bytes, std::size_t chunk) {
  RTCM30MessageStore store;
  return Decode<RTCM23Decoder, Rtcm23Message>(bytes, chunk, store, &RTCM30MessageStore::FirstPending23,
                                              &RTCM30MessageStore::Take23);
}

std::vector<JudgedEpoch> JudgeWithConvbin(ByteSpan bytes, const std::string& format) {
  const TempFolder folder;
  WriteBytes(folder / "stream", bytes);
  const CommandResult run = RunCommand({"convbin", "-r", format, "-tr", "2009/12/18", "23:00:00", "-v", "3.03", "-os",
                                        "-o", folder / "stream.obs", folder / "stream"});
  EXPECT_EQ(run.exitCode, 0) << run.errors;

  std::vector<JudgedEpoch> epochs;
  std::istringstream lines(ReadText(folder / "stream.obs"));
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with('>')) {
      epochs.push_back({SecondsOfWeek(line)});
    } else if (!epochs.empty()) {
      line.resize(3 + 6 * 16, ' ');
      for (std::size_t at = 3; at < line.size(); at += 16) {
        epochs.back().satellites[line.substr(0, 3)].push_back(
            {ParseNumber<double>(Trim(line.substr(at, 14))).value_or(0), line[at + 14] == '1'});
      }
    }
  }
  return epochs;
}

}  // namespace plotvista::test
