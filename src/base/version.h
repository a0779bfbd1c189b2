#pragma once

#include <string>

#include "base/text.h"

namespace plotvista {

inline constexpr std::string_view kModelName = "Qantrel3";

// The program's version, as files, hosts and the user are told it.
inline constexpr int kMajorVersion = 2;
inline constexpr int kMinorVersion = 14;

/// "2.14"
inline std::string VersionText() { return Format("%d.%02d", kMajorVersion, kMinorVersion); }

}  // namespace plotvista
