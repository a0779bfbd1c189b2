#include "engine/host/output/sentences.h"

#include <cmath>
#include <cstdarg>
#include <cstdio>

#include "base/angles.h"
#include "base/sentence.h"
#include "engine/common/numeric/gps_time.h"

namespace plotvista::engine {
namespace {

struct StreamNames {
  const char* position;
  const char* quality;
  const char* timeLabel;  ///< Of a line in the general log, if the stream has one.
};

/// In the order of `SolutionStream`.
constexpr StreamNames kStreamNames[] = {
    {"POS", "GST", nullptr}, {"KST", "GSK", "KstTime"}, {"FST", "GSF", nullptr}, {"UNI", "GSU", "UniTime"}};

class SentenceWriter {
 public:
  [[gnu::format(printf, 2, 3)]] void Add(const char* format, ...) {
    char field[kLongestBody + 1];
    std::va_list arguments;
    va_start(arguments, format);
    if (std::vsnprintf(field, sizeof field, format, arguments) > 0) body_.Append(field);
    va_end(arguments);
  }

  Sentence Finish() const {
    const std::string_view body = body_;
    char ending[kEndingLength + 1];
    std::snprintf(ending, sizeof ending, "*%02X\r\n", ComputeNmeaChecksum(body.substr(body.find('$'))));
    Sentence sentence(body);
    sentence.Append(ending);
    return sentence;
  }

 private:
  static constexpr std::size_t kEndingLength = 5;
  static constexpr std::size_t kLongestBody = Sentence::kCapacity - kEndingLength;

  BoundedText<kLongestBody> body_;
};

/// "hhmmss.ss"
BoundedText<15> UtcTimeOfDay(const SolutionRecord& solution) {
  const WeekMs utc = ToWeekMs(solution.tow - solution.leapSeconds);
  const unsigned second = utc / 1000 % kSecondsPerDay;
  char text[16];
  std::snprintf(text, sizeof text, "%02u%02u%02u.%02u", second / 3600, second / 60 % 60, second % 60, utc % 1000 / 10);
  return text;
}

/// Rounded before it is split, so that the minutes never read 60.
void AddAngle(SentenceWriter& out, double radians, int degreeDigits, char positive, char negative) {
  constexpr long long kStepsPerMinute = 100'000'000;
  const long long steps = std::llround(std::abs(ToDegrees(radians)) * 60 * kStepsPerMinute);
  const long long minutes = steps / kStepsPerMinute;
  out.Add("%0*lld%02lld.%08lld,%c,", degreeDigits, minutes / 60, minutes % 60, steps % kStepsPerMinute,
          radians < 0 ? negative : positive);
}

int ModeDigit(SolutionIndicator indicator) {
  switch (indicator) {
    case SolutionIndicator::RtkFixed: return 3;
    case SolutionIndicator::RtkFloat: return 2;
    case SolutionIndicator::Differential:
    case SolutionIndicator::Sbas: return 1;
    case SolutionIndicator::Autonomous: break;
  }
  return 0;
}

bool IsFixed(const SolutionRecord& solution) { return solution.posSolIndicator == SolutionIndicator::RtkFixed; }

bool IsRtk(const SolutionRecord& solution) {
  return solution.valid && (IsFixed(solution) || solution.posSolIndicator == SolutionIndicator::RtkFloat);
}

void AddHeadingAndPitch(SentenceWriter& out, const SolutionRecord& solution) {
  constexpr double kShortestBaseline = 0.1;
  if (Norm(solution.baseline) < kShortestBaseline) return out.Add(",,");
  out.Add("%06.2f,", ToDegrees(WrapToTwoPi(std::atan2(solution.baselineEast, solution.baselineNorth))));
  const double level = std::hypot(solution.baselineEast, solution.baselineNorth);
  if (level > 0) out.Add("%+06.2f", ToDegrees(std::atan2(solution.baselineUp, level)));
  out.Add(",");
}

}  // namespace

Sentence FormatPosSentence(const char* name, const SolutionRecord& solution) {
  SentenceWriter out;
  out.Add("\r\n$DUROV,%s,", name);
  if (solution.valid) {
    constexpr double kKmhPerMetrePerSecond = 3.6F;
    out.Add("%d,%02d,%s,", ModeDigit(solution.posSolIndicator), solution.numSvUsed, UtcTimeOfDay(solution).c_str());
    AddAngle(out, solution.latitude, 2, 'N', 'S');
    AddAngle(out, solution.longitude, 3, 'E', 'W');
    out.Add("%.3f,%.1f,", solution.altitude, solution.baseCorrAge);
    out.Add("%06.3f,%06.3f,%+07.3f,", ToDegrees(solution.courseOverGround),
            solution.speedOverGround * kKmhPerMetrePerSecond, solution.velU * 10);
    out.Add("%.3f,%.3f,%.3f,%.3f,", solution.pDop, solution.hDop, solution.vDop, solution.tDop);
  } else {
    out.Add("0,00,%s,,,,,,,,,,,,,,", UtcTimeOfDay(solution).c_str());
  }
  out.Add("DED0");
  return out.Finish();
}

Sentence FormatGstSentence(const char* name, const SolutionRecord& solution) {
  SentenceWriter out;
  out.Add("$GP%s,%s,,,,,", name, UtcTimeOfDay(solution).c_str());
  if (solution.valid) {
    out.Add("%.2f,%.2f,%.2f", solution.posRmsN, solution.posRmsE, solution.posRmsV);
  } else {
    out.Add(",,");
  }
  return out.Finish();
}

Sentence FormatAttSentence(const SolutionRecord& solution) {
  SentenceWriter out;
  out.Add("$DUROV,ATT,%.1f,", solution.tow);
  if (IsRtk(solution)) {
    constexpr double kRmsLimit = 10;
    constexpr double kRmsBeyondLimit = 9.9999;
    const double rms = solution.resid[SolutionRecord::kCarrierRmsEntry];
    const bool beyondLimit = rms >= kRmsLimit;
    AddHeadingAndPitch(out, solution);
    // Two antennas give no roll, and without a reference length the baseline's error is 0.
    out.Add(",%6.4f,0.0000,%d", beyondLimit ? kRmsBeyondLimit : rms, beyondLimit || !IsFixed(solution));
  } else {
    out.Add(",,,,,");
  }
  return out.Finish();
}

Sentence FormatVecSentence(const SolutionRecord& solution) {
  SentenceWriter out;
  out.Add("$DUROV,VEC,%s,", UtcTimeOfDay(solution).c_str());
  if (IsRtk(solution)) {
    out.Add("2,,0,%d,,,%02d,,,%.0f,1,", IsFixed(solution), solution.numSvUsed, std::trunc(solution.baseCorrAge));
    for (const double value : {solution.baselineEast, solution.baselineNorth, solution.baselineUp, solution.posRmsE,
                               solution.posRmsN, solution.posRmsV, solution.resid[SolutionRecord::kCarrierRmsEntry],
                               solution.resid[SolutionRecord::kCodeRmsEntry], solution.ambigRatio}) {
      out.Add("%.3f,", value);
    }
  } else {
    out.Add(",,,,,,,,,,,,,,,,,");
  }
  return out.Finish();
}

void LogSolutionSentences(EngineLog log, SolutionStream stream, const SolutionRecord& solution) {
  const StreamNames& names = kStreamNames[static_cast<int>(stream)];
  if (names.timeLabel && log.Enabled()) log.Print("%s: %s\n", names.timeLabel, UtcTimeOfDay(solution).c_str());
  if (!log.Enabled(LogChannel::RawOutput)) return;

  const auto write = [&](const Sentence& sentence) {
    log.EngineLogBytes(LogChannel::RawOutput, AsBytes(sentence.View()));
  };
  write(FormatPosSentence(names.position, solution));
  write(FormatGstSentence(names.quality, solution));
  if (stream != SolutionStream::Application) return;
  write(FormatAttSentence(solution));
  write(FormatVecSentence(solution));
}

}  // namespace plotvista::engine
