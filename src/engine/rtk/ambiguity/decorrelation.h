#pragma once

#include <span>

#include "engine/common/numeric/packed_sym_matrix.h"

namespace plotvista::engine {

/// Changes an integer least-squares problem, min (z - a)' W (z - a), into an equal one whose components are nearly
/// independent, so that the search meets few dead ends: the lattice reduction of Lenstra, Lenstra and Lovasz (1982)
/// with the factor 3/4.
///
/// `information` becomes Z W Z' and `floats` the matching vector. `transform` becomes Z, which has whole elements and a
/// whole inverse: a solution z' of the new problem is Z' z' in the old one. False when it gave up; the three then still
/// agree with each other.
bool decorrelate(StackAllocator& allocator, PackedSymMatrix& information, Matrix& transform, std::span<double> floats);

}  // namespace plotvista::engine
