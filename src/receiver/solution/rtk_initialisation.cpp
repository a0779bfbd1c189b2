#include "receiver/solution/rtk_initialisation.h"

#include "receiver/solution/engine_interface.h"
#include "surveydata/antenna.h"

namespace plotvista {
namespace {

using engine::DynamicsModel;

/// Metres: how well a pole is set over a mark, or an antenna on the bar.
constexpr double kSetUpSigma = 0.01;
/// How far the bar may be off level.
constexpr int kBarTiltDegrees = 5;

void ReleaseConstraints(DynamicsModel model) {
  TheEngine().SetBarOff();
  TheEngine().SetDynamic(static_cast<int>(DynamicsModel::Adaptive));  // Only a moving model ends a known point.
  TheEngine().SetDynamic(static_cast<int>(model));
}

}  // namespace

void InitialiseRtkOnTheFly() {
  ReleaseConstraints(DynamicsModel::Adaptive);
  TheEngine().RequestReset();
}

void InitialiseRtkStatic() {
  ReleaseConstraints(DynamicsModel::Static);
  TheEngine().RequestReset();
}

void InitialiseRtkAtKnownPoint(const GeodeticPosition& mark) {
  ReleaseConstraints(DynamicsModel::Static);
  const auto [place, height] = AntennaPositionOver(mark);
  TheEngine().SetKpi({place.latitude, place.longitude, height, {kSetUpSigma, kSetUpSigma, kSetUpSigma}});
}

void InitialiseRtkOnBar() {
  ReleaseConstraints(DynamicsModel::Static);
  TheEngine().SetBar(kInitialiserBarLength, kSetUpSigma, kBarTiltDegrees);
  TheEngine().RequestReset();
}

void EndRtkInitialisation() { ReleaseConstraints(DynamicsModel::Adaptive); }

void GiveUpRtkInitialisation() {
  EndRtkInitialisation();
  TheEngine().RequestReset();
}

}  // namespace plotvista
