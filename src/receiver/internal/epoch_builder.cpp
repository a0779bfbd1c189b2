#include "receiver/internal/epoch_builder.h"

#include <utility>

#include "wire/text_messages.h"

namespace plotvista {

void EpochBuilder::Begin() {
  *this = {};
  stage_ = Stage::Measuring;
}

void EpochBuilder::Add(const McaMessage& message) {
  const MeasurementHeader& header = message.header;
  if (stage_ != Stage::Measuring || (remaining_ && header.remaining >= *remaining_)) {
    stage_ = Stage::Idle;
    return;
  }
  remaining_ = header.remaining;

  const int inFiles = header.satellite > kGpsSatelliteCount ? header.satellite - kGpsSatelliteCount : header.satellite;
  if (!epoch_.measurements.push_back({inFiles, header.channel, message.signal})) return;
  ListSatellite(message);
  if (header.remaining == 0) stage_ = Stage::AwaitingSolution;
}

void EpochBuilder::ListSatellite(const McaMessage& message) {
  const MeasurementHeader& header = message.header;
  const int number = header.satellite >= kFirstSbasPrn ? header.satellite - kSbasPrnOffset : header.satellite;
  const SatelliteInView satellite{number, 2 * header.halfAzimuth, static_cast<std::int8_t>(header.elevation)};
  if (number > kGpsSatelliteCount) {
    satellites_.sbas.push_back(satellite);
  } else {
    satellites_.gps.push_back(satellite);
  }

  if (header.channel < 1 || header.channel > kReceiverChannelCount) return;
  const ChannelState state = message.signal.goodBad == kMeasurementUsed ? ChannelState::Used : ChannelState::Tracking;
  satellites_.channels[header.channel - 1] = {state, number, message.signal.signalToNoise};
}

bool EpochBuilder::Finish(const PbnMessage& message, int week) {
  epoch_.week = week;
  epoch_.solution = message;
  return std::exchange(stage_, Stage::Idle) != Stage::Idle;
}

}  // namespace plotvista
