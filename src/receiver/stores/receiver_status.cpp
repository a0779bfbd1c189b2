#include "receiver/stores/receiver_status.h"

#include "platform/threads/locks.h"

namespace plotvista {

const ChannelRecord* ReceiverStatusRecord::FindChannelByPrn(int satellite) const {
  for (const ChannelRecord& channel : channels) {
    if (channel.state != ChannelState::Idle && channel.satellite == satellite) return &channel;
  }
  return nullptr;
}

ReceiverStatusRecord GetReceiverStatusRecord() {
  const Lock lock = LockGlobalData();
  return ReceiverStatus::Instance().record;
}

ObiRecord GetObiRecord() {
  const Lock lock = LockGlobalData();
  return ReceiverStatus::Instance().obi;
}

bool IsReceiverSending() {
  const Lock lock = LockGlobalData();
  return ReceiverStatus::Instance().sending;
}

}  // namespace plotvista
