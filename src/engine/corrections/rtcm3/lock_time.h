#pragma once

// The 7-bit lock time indicator of RTCM 3, which grows ever more slowly with the time of unbroken tracking.

namespace plotvista::engine {

/// 0 to 127; 127 from 936 s.
int lockTimeIndicator(int seconds);

/// The shortest lock time in seconds that the indicator stands for, but at most 255.
int lockTimeFromIndicator(int indicator);

}  // namespace plotvista::engine
