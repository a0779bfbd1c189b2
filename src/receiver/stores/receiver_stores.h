#pragma once

#include "receiver/stores/almanac_store.h"
#include "receiver/stores/ephemeris_store.h"
#include "receiver/stores/receiver_status.h"
#include "receiver/stores/utc_model_block.h"

namespace plotvista {

/// Owns the state of this folder: while one lives, its free functions work. Make it after `StartDataStores`. The
/// `ReceiverLink` has one; a test that needs no ports makes its own.
class ReceiverStores {
 public:
  ReceiverStores() {
    InitAlmanacStore();
    LoadUtcModelBlock();
  }

 private:
  ReceiverStatus status_;
  AlmanacStore almanacs_;
  EphemerisStore ephemerides_;
};

}  // namespace plotvista
