#include "tools/sky/recording.h"

#include "base/angles.h"
#include "tools/sky/rinex.h"
#include "tools/sky/sky_view.h"

namespace plotvista::sky {
namespace {

/// A header's position may be a guess, or the start of a long drive. The position filter starts from what the
/// receiver reports, and cannot from more than some 3 km away; an epoch without one gets that of its codes.
void DropDistantPositions(Recording& recording) {
  constexpr double kFarthest = 1000;  // m
  constexpr int kEpochsPerCheck = 20;
  std::optional<Ecef> located;
  int untilCheck = 0;
  for (Epoch& epoch : recording.epochs) {
    if (!epoch.position) continue;
    if (--untilCheck <= 0) {
      located = LocateRoughly(epoch, recording.navigation, located.value_or(Ecef{}));
      if (located) untilCheck = kEpochsPerCheck;
    }
    if (located && Length(*epoch.position - *located) > kFarthest) epoch.position.reset();
  }
}

}  // namespace

Result<Recording> ReadRecording(const std::filesystem::path& observations, const std::filesystem::path& navigation,
                                const std::filesystem::path& sbasLog) {
  Result<std::vector<Epoch>> epochs = ReadRinexObservations(observations);
  if (!epochs) return epochs.Error();
  Result<Navigation> broadcast = ReadRinexNavigation(navigation);
  if (!broadcast) return broadcast.Error();
  Result<std::vector<SbasMessage>> sbas = sbasLog.empty() ? std::vector<SbasMessage>() : ReadSbasMessages(sbasLog);
  if (!sbas) return sbas.Error();
  Recording recording{std::move(*epochs), std::move(*broadcast), std::move(*sbas)};
  DropDistantPositions(recording);
  return recording;
}

void MoveInTime(Recording& recording, std::chrono::days shift) {
  for (Epoch& epoch : recording.epochs) epoch.time += shift;
  for (SbasMessage& message : recording.sbasMessages) message.time += shift;
  for (Ephemeris& ephemeris : recording.navigation.ephemerides) {
    const double laterInWeek = SecondsOfWeek(ephemeris.toe + shift) - SecondsOfWeek(ephemeris.toe);
    ephemeris.omega0 = WrapToPi(ephemeris.omega0 + kEarthRotationRate * laterInWeek);
    ephemeris.toe += shift;
    ephemeris.toc += shift;
  }
}

}  // namespace plotvista::sky
