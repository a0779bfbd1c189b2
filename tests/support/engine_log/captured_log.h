#pragma once

#include <map>
#include <mutex>
#include <string>

#include "engine/common/log/engine_log.h"

namespace plotvista::test {

/// Keeps all that the engine logs through `Log()`.
class CapturedLog final : public engine::LogSink {
 public:
  engine::EngineLog Log() { return engine::EngineLog(*this); }
  std::string Text(engine::LogChannel channel = engine::LogChannel::General) const;

  bool Accepts(engine::LogChannel) const override { return true; }
  void Write(engine::LogChannel channel, ByteSpan bytes) override;

 private:
  mutable std::mutex mutex_;
  std::map<engine::LogChannel, std::string> texts_;
};

}  // namespace plotvista::test
