#include "tools/sky/recording.h"

#include "base/angles.h"
#include "tools/sky/rinex.h"

namespace plotvista::sky {

Result<Recording> ReadRecording(const std::filesystem::path& observations, const std::filesystem::path& navigation,
                                const std::filesystem::path& sbasLog) {
  Result<std::vector<Epoch>> epochs = ReadRinexObservations(observations);
  if (!epochs) return epochs.Error();
  Result<Navigation> broadcast = ReadRinexNavigation(navigation);
  if (!broadcast) return broadcast.Error();
  Result<std::vector<SbasMessage>> sbas = sbasLog.empty() ? std::vector<SbasMessage>() : ReadSbasMessages(sbasLog);
  if (!sbas) return sbas.Error();
  return Recording{std::move(*epochs), std::move(*broadcast), std::move(*sbas)};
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
