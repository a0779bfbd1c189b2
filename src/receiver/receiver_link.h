#pragma once

#include <optional>
#include <string>

#include "receiver/internal/internal_receiver_task.h"
#include "receiver/internal/receiver_requests.h"
#include "receiver/nmea/nmea_output.h"
#include "receiver/ports/port_poller_task.h"
#include "receiver/stores/receiver_stores.h"

namespace plotvista {

/// Owns the serial ports, their threads and the stores that they fill: while one lives, the free functions of this
/// folder work. Make it after `StartDataStores`. Its own operations are for the main thread.
class ReceiverLink : public Singleton<ReceiverLink> {
 public:
  /// What the link's threads call, between `Start` and `Stop`.
  struct Clients {
    EngineConnection& engine;
    RawDataSink& recorder;
    PortService& host;
  };

  /// `commandLinePort` is a name such as "COM3:", or empty: see `DiscoverComPorts`. The exchanges with the receiver
  /// are timed by `receiverClock`.
  ReceiverLink(Clients clients, std::string commandLinePort, const Clock& receiverClock = TheClock());
  ~ReceiverLink() { Stop(); }

  /// Once the engine runs. Returns at once: the receiver is brought up in the background.
  void Start();
  /// Before the engine is stopped and the stores are saved. It does not wait for a receiver or host that is silent.
  void Stop();

  // The same for the receiver alone, while the other ports go on.
  void StartReceiver();
  void StopReceiver();

  /// Frees every port but the receiver's, for a sibling program that is to configure them.
  void ReleaseDataPorts();
  /// Takes the ports that the registry lists now, and puts the NMEA output where the settings say.
  void OpenDataPorts();

 private:
  ReceiverStores stores_;
  ReceiverRequests requests_;
  DataPortTable ports_;

  InternalReceiverTask receiver_;
  PortPollerTask poller_;
  NmeaOutput nmea_;

  std::optional<Thread> internalReceiverThread_;
  std::optional<Thread> pollerThread_;
  std::optional<Thread> nmeaOutputThread_;
};

}  // namespace plotvista
