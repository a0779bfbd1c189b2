#pragma once

#include <vector>

#include "tools/mkmap/encode/container_encoder.h"

// The members of a map that no mutation would leave readable, in a form that can be mutated and back.

namespace plotvista::fuzz {

/// A data file of the names database as pieces: its header page and then its pages, inflated and without their last
/// zeros.
Bytes UnpackPages(ByteSpan dataFile);
/// The data file of that name, and its page index.
std::vector<mkmap::Member> PackPages(const std::string& name, ByteSpan pieces);

/// The compiled form of a text profile, but not scrambled and without its checksum.
Bytes CompileProfile(std::string_view text);
Bytes SealCompiledProfile(ByteSpan plain);

}  // namespace plotvista::fuzz
