#include "engine/common/records/dgps_corrections.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace plotvista::engine {
namespace {

double AgeOf(const DgpsCorrectionSet& set, GpsTime time) { return std::abs(time - set.time); }

bool Serves(const DgpsCorrectionSet& set, GpsTime time) {
  return set.time.IsValid() && AgeOf(set, time) < DgpsCorrections::kMaxAgeSeconds;
}

void Append(DgpsSelection& selection, const DgpsCorrectionSet& set) {
  for (const DgpsCorrection& correction : set.corrections) selection.corrections.push_back(correction);
}

}  // namespace

const DgpsCorrection* DgpsSelection::Find(SvNumber number) const {
  const auto found = std::ranges::find(corrections, number, &DgpsCorrection::number);
  return found == corrections.end() ? nullptr : found;
}

void DgpsCorrections::Clear() {
  const std::lock_guard lock(mutex_);
  type1_ = type1a_ = {};
  type9_ = {};
}

void DgpsCorrections::SetReference(const Vector3& position, int stationId) {
  const std::lock_guard lock(mutex_);
  referencePosition_ = position;
  referenceId_ = stationId;
}

void DgpsCorrections::AddType1(const DgpsCorrectionSet& set) {
  const std::lock_guard lock(mutex_);
  type1_ = set;
}

void DgpsCorrections::AddType1a(const DgpsCorrectionSet& set) {
  const std::lock_guard lock(mutex_);
  type1a_ = set;
}

void DgpsCorrections::AddType9(const DgpsCorrectionSet& set) {
  const std::lock_guard lock(mutex_);
  std::shift_right(type9_.begin(), type9_.end(), 1);
  type9_.front() = set;
}

std::optional<DgpsSelection> DgpsCorrections::GetDgpsCorrections(GpsTime time) const {
  const std::lock_guard lock(mutex_);
  if (Serves(type1a_, time)) {
    DgpsSelection selection = SelectionOf(type1a_, time);
    selection.containsGroupDelay = true;
    return selection;
  }
  if (Serves(type1_, time)) return SelectionOf(type1_, time);
  if (!Serves(type9_.front(), time)) return std::nullopt;

  DgpsSelection selection = SelectionOf(type9_.front(), time);
  for (const DgpsCorrectionSet& older : std::span(type9_).subspan(1)) {
    if (!Serves(older, time) || older.stationId != selection.stationId) break;
    Append(selection, older);
  }
  return selection;
}

DgpsSelection DgpsCorrections::SelectionOf(const DgpsCorrectionSet& set, GpsTime time) const {
  DgpsSelection selection{.stationId = set.stationId, .age = AgeOf(set, time), .basePosition = set.basePosition};
  if (!selection.basePosition && referenceId_ == set.stationId) selection.basePosition = referencePosition_;
  Append(selection, set);
  return selection;
}

}  // namespace plotvista::engine
