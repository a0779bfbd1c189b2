#include "engine/rtk/epoch/baseline_state.h"

namespace plotvista::engine {

Vector3 BasePosition::Update(const Vector3& ecef) {
  const Vector3 shift = frame.valid ? frame.origin - ecef : Vector3{};
  frame.SetOrigin(ecef);
  zenithDelays = StandardZenithDelays(frame.position);
  return shift;
}

void BaselineState::moveBaselineFrame(const Vector3& base, const BaselineAndClock& estimate) {
  vector = estimate.baseline;
  clockTerm = estimate.clock;
  frame.SetOrigin(base + vector);
}

void BaselineState::setKnownBaseLine(const KnownBaseline& known) {
  log_.Print("\nBaseLine:setKnownBaseLine\n");
  known_ = known;
}

void BaselineState::disalbeKnownBaseLine() {
  if (known_) log_.Print("\nBaseLine:disalbeKnownBaseLine\n");
  known_.reset();
}

Matrix3 computeBaselineCovariance(const Matrix3& localAxes, const Vector3& sigmas) {
  return TransformCovariance(localAxes, Matrix3::FromDiagonal({Square(sigmas.x), Square(sigmas.y), Square(sigmas.z)}));
}

}  // namespace plotvista::engine
