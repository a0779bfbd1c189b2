#pragma once

#include <cstdarg>

#include "base/bytes.h"
#include "engine/common/numeric/satellites.h"

namespace plotvista::engine {

/// The numbers appear in the log file's block stamps.
enum class LogChannel {
  RoverBytes = 0,
  General = 1,
  RawOutput = 2,
  CorrectionBytes = 3,
  Rtcm = 6,
  Dynamics = 7,
  BaseOutput = 9,  ///< What a base station sends; not gathered into blocks.
};

/// Where the log goes. Any thread may call it.
class LogSink {
 public:
  virtual ~LogSink() = default;

  /// Asked before a line is formatted, so that a log that is off costs next to nothing.
  virtual bool Accepts(LogChannel channel) const = 0;
  virtual void Write(LogChannel channel, ByteSpan bytes) = 0;
};

/// The kinds of filter update that the log tells apart.
enum class ObservationType {
  Code1,
  Carrier1,
  Code2,
  Carrier2,
  GeometryFree,
  IonoFree,
  GeneralCombination,
  FastCode1,
  FastCarrier1,
  FastCode2,
  FastCarrier2,
};

/// The handle through which the engine logs: one pointer, passed and kept by value. `EngineLog{}` writes nothing.
/// The printf-like operations drop a text of more than 128 characters.
class EngineLog {
 public:
  static constexpr int kMaxLineLength = 128;

  EngineLog() = default;
  /// The sink outlives the handle and its copies.
  explicit EngineLog(LogSink& sink) : sink_(&sink) {}

  /// Lets a caller skip work that only serves a log line.
  bool Enabled(LogChannel channel = LogChannel::General) const { return sink_ != nullptr && sink_->Accepts(channel); }

  /// General messages.
  [[gnu::format(printf, 2, 3)]] void Print(const char* format, ...) const;
  /// Correction decoding and base-station output.
  [[gnu::format(printf, 2, 3)]] void EngineLogRtcm(const char* format, ...) const;
  /// The rover dynamics estimator.
  [[gnu::format(printf, 2, 3)]] void EngineLogDyn(const char* format, ...) const;
  /// Bytes of any length: the input streams, and output sentences on `RawOutput`.
  void EngineLogBytes(LogChannel channel, ByteSpan bytes) const;

  /// A satellite's measurement was rejected as an outlier or a cycle slip.
  void LogFilterEvent(ObservationType type, SvIndex sv) const;
  /// An update was skipped because its matrix is singular.
  void LogUpdateFailure(ObservationType type) const;

 private:
  [[gnu::format(printf, 3, 0)]] void EngineLogWrite(LogChannel channel, const char* format,
                                                    std::va_list arguments) const;

  LogSink* sink_ = nullptr;
};

}  // namespace plotvista::engine
