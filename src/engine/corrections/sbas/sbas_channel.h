#pragma once

#include <array>
#include <optional>

#include "engine/corrections/sbas/sbas_messages.h"

namespace plotvista::engine {

/// What one of the receiver's SBAS channels must remember to make sense of its next message.
class SbasChannel {
 public:
  using IgpList = BoundedVector<GridPoint, kIgpsPerBand>;

  int selectedPrn = 0;      ///< 0: none.
  std::optional<int> slot;  ///< Where its corrections last went.

  /// After "do not use" the next 59 messages are ignored. True when the channel was in use until now.
  bool Silence();
  /// Counts a message off the silence, and tells whether to decode it.
  bool Admit();

  /// Masks are filed under the selected satellite, and drop those of another.
  void StorePrnMask(const SbasPrnMask& mask, SbasTime now);
  /// A new issue drops the masks of all bands.
  void StoreIgpMask(const SbasIgpMask& mask);

  /// Null unless the selected satellite has sent that issue within the last ten minutes.
  const SbasPrnMask* FindMask(int iodp, SbasTime now) const;
  /// The points of a band's mask, in order. Nothing unless the selected satellite has sent masks of that issue.
  std::optional<IgpList> FindIgps(int band, int iodi) const;

 private:
  struct FiledPrnMask {
    SbasTime received;
    SbasPrnMask mask;
  };

  int silentMessages_ = 0;

  int prnMaskSender_ = 0;
  std::array<std::optional<FiledPrnMask>, 4> prnMasks_;  ///< By IODP.

  int igpMaskSender_ = 0;
  int iodi_ = 0;
  std::array<std::bitset<kIgpsPerBand>, kIgpBandCount> igpMasks_;
};

}  // namespace plotvista::engine
