#include "tools/sky/recording.h"

#include "base/angles.h"
#include "tools/sky/rinex.h"
#include "tools/sky/sky_view.h"

namespace plotvista::sky {
namespace {

/// A header's position may be a guess, or the start of a long drive, but a receiver knows where it is. The position
/// filter cannot start from more than some 3 km away, and from 100 m away a rover at rest seems to climb by a
/// centimetre a second. So the codes give the position: now and then near the header's, which saves time, and farther
/// away in every epoch, where the encoder works out what is missing.
void LocateByCodes(Recording& recording) {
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
    if (!located) continue;
    epoch.position = Length(*epoch.position - *located) > kFarthest ? std::nullopt : located;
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
  LocateByCodes(recording);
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
