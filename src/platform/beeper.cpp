#include "platform/beeper.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <thread>

namespace plotvista {
namespace {

using namespace std::chrono_literals;

constexpr int kSamplesPerSecond = 48000;
constexpr int kPeriod = 16;  ///< 3 kHz: the small loudspeaker of a tablet is loudest there.
constexpr int kPulse = kSamplesPerSecond * 12 / 100;
constexpr int kPause = kSamplesPerSecond * 6 / 100;
constexpr int kRamp = kSamplesPerSecond / 200;  ///< Without it, a pulse would begin and end with a click.
/// What is still on its way to the loudspeaker when that is closed is lost.
constexpr int kSilence = kSamplesPerSecond / 4;
/// In smaller ones, the tone would take more of the processor, and break off while that is busy.
constexpr int kSamplesPerPortion = 4096;

/// Two pulses of a square wave, which is the loudest there is.
constexpr auto kTone = [] {
  std::array<std::int16_t, kPulse + kPause + kPulse + kSilence> tone{};
  for (int i = 0; i < kPulse; ++i) {
    const int loudness = INT16_MAX * std::min({i, kPulse - 1 - i, kRamp}) / kRamp;
    tone[i] = tone[kPulse + kPause + i] = static_cast<std::int16_t>(i % kPeriod < kPeriod / 2 ? loudness : -loudness);
  }
  return tone;
}();

enum class Playing { Nothing, Tone, ToneAndAnother };
std::atomic<Playing> playing = Playing::Nothing;

void PlayToneOnce() {
  // The ALSA library would complain on standard error of a machine without a loudspeaker.
  if (SDL_GetNumAudioDevices(0) == 0) return;
  SDL_AudioSpec format{};
  format.freq = kSamplesPerSecond;
  format.format = AUDIO_S16SYS;
  format.channels = 1;
  format.samples = kSamplesPerPortion;
  const SDL_AudioDeviceID loudspeaker = SDL_OpenAudioDevice(nullptr, 0, &format, nullptr, 0);
  if (loudspeaker == 0) return;
  SDL_QueueAudio(loudspeaker, kTone.data(), sizeof kTone);
  SDL_PauseAudioDevice(loudspeaker, 0);
  while (SDL_GetQueuedAudioSize(loudspeaker) > 0) std::this_thread::sleep_for(50ms);
  SDL_CloseAudioDevice(loudspeaker);
}

int PlayWhileDue(void*) {
  Playing tone;
  do {
    playing = tone = Playing::Tone;
    // Afresh each time: a loudspeaker may have come or gone, and one that is open takes power. This way of starting the
    // sound leaves alone what the window's thread has of SDL.
    if (SDL_AudioInit(nullptr) != 0) continue;
    PlayToneOnce();
    SDL_AudioQuit();
  } while (!playing.compare_exchange_strong(tone, Playing::Nothing));
  return 0;
}

}  // namespace

void PlayAlarmTone() {
  if (playing.exchange(Playing::ToneAndAnother) != Playing::Nothing) return;
  SDL_Thread* const player = SDL_CreateThread(PlayWhileDue, "beeper", nullptr);
  if (!player) playing = Playing::Nothing;
  SDL_DetachThread(player);
}

Beeper::~Beeper() {
  // Not for ever: while the desktop has suspended the loudspeaker, SDL can neither play nor close it.
  for (int i = 0; i < 100 && playing != Playing::Nothing; ++i) std::this_thread::sleep_for(10ms);
}

}  // namespace plotvista
