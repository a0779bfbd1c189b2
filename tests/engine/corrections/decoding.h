#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "engine/corrections/message_store.h"

namespace plotvista::test {

/// What a decoder made of a whole stream.
template <typename Message>
struct Decoded {
  std::vector<std::vector<Message>> epochs;  ///< What was in the store each time the decoder was done.
  int formatFailures = 0;

  template <typename Record>
  std::vector<Record> All() const {
    std::vector<Record> records;
    for (const auto& epoch : epochs) {
      for (const Message& message : epoch) {
        if (const auto* record = std::get_if<Record>(&message)) records.push_back(*record);
      }
    }
    return records;
  }
};

/// These push the stream `chunk` bytes at a time, and search for a header at first and after each format failure.
Decoded<engine::Rtcm3Message> DecodeRtcm3(ByteSpan bytes, std::size_t chunk = 100,
                                          engine::NetworkMessageSink* network = nullptr);
Decoded<engine::Rtcm23Message> DecodeRtcm23(ByteSpan bytes, std::size_t chunk = 100);

/// One epoch of a RINEX 3 observation file.
struct JudgedEpoch {
  struct Value {
    double value = 0;  ///< 0: none
    bool slip = false;
  };

  double secondsOfWeek = 0;
  std::map<std::string, std::vector<Value>> satellites;  ///< "G03": code, phase, strength of L1, then of L2
};

/// What RTKLIB's convbin reads in a stream. `format` is "rtcm2" or "rtcm3"; the stream is of 2009-12-18, 23:00.
std::vector<JudgedEpoch> JudgeWithConvbin(ByteSpan bytes, const std::string& format);

}  // namespace plotvista::test
