#pragma once

#include <filesystem>

#include "base/result.h"
#include "platform/display/surface.h"

namespace plotvista {

/// Writes the surface with each pixel as a square of `scale` by `scale`. Missing folders are created.
Result<void> SavePng(const Surface& surface, const std::filesystem::path& file, int scale = 1);

}  // namespace plotvista
