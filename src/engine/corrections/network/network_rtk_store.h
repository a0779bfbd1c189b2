#pragma once

#include <array>
#include <optional>

#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/sv_set.h"
#include "engine/common/settings/extra_params.h"
#include "engine/corrections/network/collocation.h"
#include "engine/corrections/network/network_correction.h"
#include "engine/corrections/rtcm3/messages.h"
#include "engine/orbits/geodesy/coordinates.h"

namespace plotvista::engine {

/// The stations of a master-auxiliary network (RTCM 1014 to 1017) and the corrections of its latest complete epoch,
/// interpolated to the rover. GPS only. It has no lock of its own.
class NetworkRtkStore {
 public:
  /// Takes the interpolation's nugget and scales.
  void Configure(const ExtraParams& extra) { covariance_ = CovarianceModel::From(extra); }

  /// Another id or position drops all corrections.
  void SetMasterStation(int id, const Vector3& position);
  void SetRoverPosition(const Vector3& position) { rover_ = EcefToLlh(position); }

  /// False for another master's message, and when no place is free. Another network replaces the one held.
  bool AddAuxStation(const Rtcm3AuxStation& message);
  /// Takes a 1015, 1016 or 1017. Its epoch becomes readable with its last message or, when that is lost, with the first
  /// of the next epoch. False for a message of an unknown master, network or auxiliary station.
  bool AddCorrections(const Rtcm3NetworkCorrections& message);

  /// Milliseconds between `now` and the readable epoch, either way round; half a week without one.
  int IonoCorrectionAge(WeekMs now) const { return iono_.Age(now); }
  int GeometricCorrectionAge(WeekMs now) const { return geometric_.Age(now); }
  bool HasIonoCorrection(SvIndex sv) const { return iono_.readable.satellites.Test(sv); }
  bool HasGeometricCorrection(SvIndex sv) const { return geometric_.readable.satellites.Test(sv); }

  /// Nothing until the rover's position is known. The ionospheric correction is 0 when no station has resolved the
  /// satellite's ambiguity; the geometric one is not interpolated and always 0.
  NetworkCorrection ApplyToSatellite(SvIndex sv) const;

 private:
  static constexpr int kMaxAuxStations = kMaxCollocationPoints - 1;

  struct MasterStation {
    int id;
    Vector3 ecef;
    Llh position;
  };

  struct AuxStation {
    int id;
    Llh position;
  };

  struct NetworkId {
    int network;
    int subnetwork;

    bool operator==(const NetworkId&) const = default;
  };

  /// Auxiliary less master station.
  struct StationCorrections {
    SvSet satellites;
    SvSet resolved;  ///< Those on the network's common ambiguity level.
    std::array<float, kSatellitesPerSystem> metres{};
  };

  struct CorrectionSet {
    std::optional<WeekMs> time;
    SvSet satellites;                                          ///< Of all stations together.
    std::array<StationCorrections, kMaxAuxStations> stations;  ///< In the order of `auxStations_`.
  };

  /// One kind of correction: the epoch that is still arriving, and the last complete one.
  struct CorrectionBuffers {
    CorrectionSet arriving;
    CorrectionSet readable;

    void Add(const Rtcm3NetworkCorrections& message, int slot, float Rtcm3NetworkSatellite::*difference);
    void Publish();
    void ForgetStation(int slot) { arriving.stations[slot] = readable.stations[slot] = {}; }
    int Age(WeekMs now) const;
  };

  void ClearCorrectionSets() { iono_ = geometric_ = {}; }
  std::optional<int> FindSlot(int auxStationId) const;
  std::optional<int> ClaimSlot();
  double InterpolateIono(SvIndex sv) const;

  CovarianceModel covariance_;
  std::optional<MasterStation> master_;
  std::optional<NetworkId> network_;
  BoundedVector<AuxStation, kMaxAuxStations> auxStations_;
  std::optional<Llh> rover_;
  CorrectionBuffers iono_;
  CorrectionBuffers geometric_;
};

}  // namespace plotvista::engine
