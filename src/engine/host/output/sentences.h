#pragma once

#include "base/bounded_text.h"
#include "engine/common/log/engine_log.h"
#include "engine/common/records/solution_record.h"

namespace plotvista::engine {

// Solutions as text, for the engine's log only.

/// Complete with checksum and line end. Fields that would make it longer are cut off.
using Sentence = BoundedText<255>;

enum class SolutionStream {
  Application,  ///< POS and GST: what the application gets.
  Rtk,          ///< KST and GSK: each RTK result.
  FastRtk,      ///< FST and GSF: the last one, carried forward to each rover epoch.
  Filter,       ///< UNI and GSU: each solution of the position filter.
};

/// "$DUROV,<name>,": mode, satellites, UTC, position, age, course, km/h, climb in dm/s and the DOPs. A line end
/// precedes it.
Sentence FormatPosSentence(const char* name, const SolutionRecord& solution);
/// "$GP<name>,": UTC and the north, east and vertical sigmas.
Sentence FormatGstSentence(const char* name, const SolutionRecord& solution);
/// "$DUROV,ATT,": the heading and pitch of an RTK baseline of at least 0.1 m.
Sentence FormatAttSentence(const SolutionRecord& solution);
/// "$DUROV,VEC,": an RTK baseline along east, north and up, with its sigmas.
Sentence FormatVecSentence(const SolutionRecord& solution);

/// The position and quality sentences; for the application's stream also the attitude and the vector.
void LogSolutionSentences(EngineLog log, SolutionStream stream, const SolutionRecord& solution);

}  // namespace plotvista::engine
