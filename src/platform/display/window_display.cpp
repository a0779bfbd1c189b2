#include "platform/display/window_display.h"

#include <SDL.h>

#include <algorithm>
#include <deque>
#include <optional>
#include <string_view>
#include <utility>

#include "base/code_page.h"
#include "platform/display/window_icon.h"
#include "platform/display/x11_connection.h"

namespace plotvista {
namespace {

using Kind = DisplayEvent::Kind;

constexpr int kTicksBeforeRepeat = 8;
/// A finger that lies there for longer does not tap, but holds the tablet.
constexpr int kTicksBeforeRest = 60;

constexpr std::pair<SDL_Keycode, KeyStroke> kHostKeys[] = {
    {SDLK_BACKSPACE, {VirtualKey::Backspace}},
    {SDLK_TAB, {VirtualKey::Tab}},
    {SDLK_RETURN, {VirtualKey::Enter}},
    {SDLK_KP_ENTER, {VirtualKey::Enter}},
    {SDLK_LSHIFT, {VirtualKey::Shift}},
    {SDLK_RSHIFT, {VirtualKey::Shift}},
    {SDLK_ESCAPE, {VirtualKey::Escape}},
    {SDLK_PAGEUP, {VirtualKey::PageUp}},
    {SDLK_PAGEDOWN, {VirtualKey::PageDown}},
    {SDLK_END, {VirtualKey::End}},
    {SDLK_HOME, {VirtualKey::Home}},
    {SDLK_LEFT, {VirtualKey::Left}},
    {SDLK_UP, {VirtualKey::Up}},
    {SDLK_RIGHT, {VirtualKey::Right}},
    {SDLK_DOWN, {VirtualKey::Down}},
    {SDLK_INSERT, {VirtualKey::Insert}},
    {SDLK_DELETE, {VirtualKey::Delete}},
    {SDLK_3, {VirtualKey::Digit3}},
    {SDLK_KP_MULTIPLY, {VirtualKey::KeypadMultiply}},
    {SDLK_KP_PLUS, {VirtualKey::KeypadAdd}},
    {SDLK_KP_MINUS, {VirtualKey::KeypadSubtract}},
    {SDLK_KP_DIVIDE, {VirtualKey::KeypadDivide}},
    {SDLK_F12, {VirtualKey::Other, kPowerCharacter}},
};

/// Printable characters are not part of the stroke: they arrive as text input, after the keyboard layout has had its
/// say.
KeyStroke StrokeOf(SDL_Keycode hostKey) {
  for (const auto& [code, stroke] : kHostKeys) {
    if (code == hostKey) return stroke;
  }
  return {};
}

template <auto Free>
struct Deleter {
  void operator()(auto* object) const { Free(object); }
};
using OwnedSdlSurface = std::unique_ptr<SDL_Surface, Deleter<SDL_FreeSurface>>;

/// Wayland desktops take the icon from the menu entry instead.
void ShowIcon(SDL_Window* window) {
  std::vector<std::uint32_t> pixels(std::begin(kWindowIcon), std::end(kWindowIcon));
  const OwnedSdlSurface icon(SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), kWindowIconSize, kWindowIconSize, 32,
                                                                kWindowIconSize * 4, SDL_PIXELFORMAT_ARGB8888));
  SDL_SetWindowIcon(window, icon.get());
}

class WindowDisplay final : public Display {
 public:
  explicit WindowDisplay(std::vector<Keypad> keypads) : keypads_(std::move(keypads)) {}

  ~WindowDisplay() override {
    if (lost_) return;  // Taking leave of a server that has gone would end the process.
    if (window_) SDL_DestroyWindow(window_);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);  // The alarm tone may still sound.
  }

  bool Open(const std::string& title) {
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    // Desktops tell their user who keeps them awake, and what for. This word needs no translation.
    SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());
    SDL_SetHint(SDL_HINT_SCREENSAVER_INHIBIT_ACTIVITY_NAME, "GPS");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // The mouse would be the first finger only.
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    // Left to itself, SDL would fall back on a driver that shows nothing. The environment overrides this list.
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,wayland");
    if (SDL_Init(SDL_INIT_VIDEO) != 0) return false;
    // X11 can show plain pixels, which spares the memory and the start-up time of a graphics driver.
    if (std::string_view(SDL_GetCurrentVideoDriver()) == "x11") SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");

    SDL_Rect desktop{};
    SDL_GetDisplayUsableBounds(0, &desktop);
    const FirstWindow first = PlanFirstWindow(keypads_, desktop.w, desktop.h);
    window_ = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, first.width, first.height,
                               SDL_WINDOW_RESIZABLE);
    if (!window_) return false;
    WatchX11Connection(window_, lost_);
    ShowIcon(window_);
    const Rect smallestFace = keypads_.front().Face();
    SDL_SetWindowMinimumSize(window_, smallestFace.Width(), smallestFace.Height());
    SDL_StartTextInput();
    ShowFace();
    // Not before there is a picture: Wayland ends a program whose first one has another size.
    if (first.fillsDesktop) SDL_MaximizeWindow(window_);
    return true;
  }

  void Present() override {
    if (shown_ == Frame()) return;
    shown_ = Frame();
    ShowFace();
  }

  DisplayEvent WaitEvent() override {
    while (events_.empty()) {
      if (lost_) return {Kind::Close};
      const auto wait = std::chrono::ceil<std::chrono::milliseconds>(nextTick_ - std::chrono::steady_clock::now());
      const int limit = static_cast<int>(std::max<std::int64_t>(wait.count(), 0));
      SDL_Event event;
      const bool found =
          SDL_PollEvent(&event) || (!AwaitX11Event(window_, limit) && SDL_WaitEventTimeout(&event, limit));
      if (found) Translate(event);
      if (const auto now = std::chrono::steady_clock::now(); now >= nextTick_) Tick(now);
    }
    const DisplayEvent event = events_.front();
    events_.pop_front();
    return event;
  }

  void Wake() override {
    SDL_Event event{};
    event.type = SDL_USEREVENT;
    SDL_PushEvent(&event);
  }

  void KeepAwake(bool awake) override {
    if (!lost_) awake ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
  }

  void RequestAttention() override {
    const bool isInFront = SDL_GetWindowFlags(window_) & SDL_WINDOW_INPUT_FOCUS;
    if (!lost_ && !isInFront) SDL_FlashWindow(window_, SDL_FLASH_UNTIL_FOCUSED);
  }

  bool HasUser() const override { return !lost_; }

 private:
  void Tick(std::chrono::steady_clock::time_point now) {
    nextTick_ += kTickPeriod;
    if (nextTick_ <= now) nextTick_ = now + kTickPeriod;
    events_.push_back({Kind::Tick});
    ++ticksSincePen_;
    ++ticksSinceKeyDown_;
    // As on a keyboard, holding a key repeats it; only where that is of use, so a slow click opens one menu.
    const bool repeats = held_ && held_->key >= VirtualKey::PageUp && held_->key <= VirtualKey::Down;
    if (repeats && ticksSinceKeyDown_ >= kTicksBeforeRepeat) Append(held_->Press());
  }

  void Translate(const SDL_Event& event) {
    switch (event.type) {
      case SDL_KEYDOWN: Press(StrokeOf(event.key.keysym.sym)); break;
      case SDL_KEYUP: events_.push_back(StrokeOf(event.key.keysym.sym).Release()); break;
      case SDL_TEXTINPUT:
        for (const char typed : Utf8ToWindows1252(event.text.text, '\0')) {
          if (typed != '\0') events_.push_back({.kind = Kind::Character, .character = typed});
        }
        break;
      case SDL_MOUSEBUTTONDOWN:
        if (event.button.button == SDL_BUTTON_LEFT) MouseDown(layout_.PixelAt({event.button.x, event.button.y}));
        break;
      case SDL_MOUSEMOTION: MouseMove(layout_.PixelAt({event.motion.x, event.motion.y})); break;
      case SDL_MOUSEBUTTONUP:
        if (event.button.button == SDL_BUTTON_LEFT) MouseUp(layout_.PixelAt({event.button.x, event.button.y}));
        break;
      case SDL_FINGERDOWN: FingerDown(event.tfinger); break;
      case SDL_FINGERMOTION:
        if (event.tfinger.fingerId == finger_) MouseMove(PixelUnder(event.tfinger));
        break;
      case SDL_FINGERUP:
        if (event.tfinger.fingerId != finger_) break;
        finger_.reset();
        MouseUp(PixelUnder(event.tfinger), ticksSincePen_ > kTicksBeforeRest ? Kind::PenTakenAway : Kind::PenUp);
        break;
      case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_EXPOSED || event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) {
          ShowFace();
        }
        if (event.window.event == SDL_WINDOWEVENT_CLOSE) events_.push_back({Kind::Close});
        break;
      case SDL_USEREVENT: events_.push_back({Kind::Wake}); break;
      // Not for a closed window: a Wayland desktop has gone.
      case SDL_QUIT: lost_ = true; break;
      default: break;
    }
  }

  void Append(const std::vector<DisplayEvent>& events) { std::ranges::copy(events, std::back_inserter(events_)); }

  void Press(KeyStroke stroke, bool isTappedAgain = false) {
    std::vector<DisplayEvent> events = stroke.Press();
    const auto pause = std::exchange(ticksSinceKeyDown_, 0) * kTickPeriod;
    if (stroke.key != VirtualKey::Enter || isTappedAgain) events.front().pause = pause;
    Append(events);
  }

  void MouseMove(Point point) {
    if (penDown_ && std::exchange(pen_, point) != point) events_.push_back({.kind = Kind::PenMove, .point = point});
  }

  void MouseDown(Point point) {
    const Point before = std::exchange(pen_, point);
    penDown_ = kScreenRect.Contains(point);
    if (penDown_) {
      const auto pause = std::exchange(ticksSincePen_, 0) * kTickPeriod;
      events_.push_back({.kind = Kind::PenDown, .point = point, .pause = pause});
    }
    for (const Keypad::Button& button : layout_.Keys().buttons) {
      if (!button.area.Contains(point)) continue;
      held_ = button.stroke;
      Press(button.stroke, button.area.Contains(before));
      ShowFace();
    }
  }

  void MouseUp(Point point, Kind pen = Kind::PenUp) {
    if (std::exchange(penDown_, false)) {
      events_.push_back({.kind = pen, .point = point, .pause = std::exchange(ticksSincePen_, 0) * kTickPeriod});
    }
    if (const std::optional<KeyStroke> stroke = std::exchange(held_, std::nullopt)) {
      events_.push_back(stroke->Release());
      ShowFace();
    }
  }

  Point PixelUnder(const SDL_TouchFingerEvent& finger) const {
    int width = 0;
    int height = 0;
    SDL_GetWindowSize(window_, &width, &height);
    // On the last pixel, the share is 1. A finger that has slid off the window is beyond it.
    const auto pixelAt = [](float share, int size) { return static_cast<int>(share * size) - (share >= 1 ? 1 : 0); };
    return layout_.PixelAt({pixelAt(finger.x, width), pixelAt(finger.y, height)});
  }

  /// The newest finger is the pen, and the one before only rests from now on.
  void FingerDown(const SDL_TouchFingerEvent& finger) {
    if (finger_) MouseUp(pen_, Kind::PenTakenAway);
    finger_ = finger.fingerId;
    MouseDown(PixelUnder(finger));
  }

  /// The screen and the keypad, with the held key pressed.
  Surface ComposeFace(const Keypad& keypad) const {
    Surface face(keypad.Face().Width(), keypad.Face().Height());
    const auto copy = [&face](const Surface& picture, Point corner, Rect area) {
      for (int y = area.top; y <= area.bottom; ++y) {
        const Point from = Point{area.left, y} - corner;
        std::ranges::copy(picture.Row(from.y).subspan(from.x, area.Width()), &face.At({area.left, y}));
      }
    };
    copy(Frame(), {}, kScreenRect);
    copy(keypad.picture, keypad.area.TopLeft(), keypad.area);
    for (const Keypad::Button& button : keypad.buttons) {
      if (button.stroke == held_) copy(keypad.pressedPicture, keypad.area.TopLeft(), button.area);
    }
    return face;
  }

  void ShowFace() {
    if (lost_) return;
    SDL_Surface* const target = SDL_GetWindowSurface(window_);
    if (!target) return;
    layout_ = WindowLayout(keypads_, target->w, target->h);
    const Rect place = layout_.Place();
    if (place.Width() < target->w || place.Height() < target->h) {
      SDL_FillRect(target, nullptr, SDL_MapRGB(target->format, 0, 0, 0));
    }
    auto* to = static_cast<std::uint8_t*>(target->pixels) + place.top * target->pitch +
               place.left * target->format->BytesPerPixel;
    layout_.Enlarge(ComposeFace(layout_.Keys()), [&](std::span<const std::uint32_t> row) {
      SDL_ConvertPixels(place.Width(), 1, SDL_PIXELFORMAT_RGB888, row.data(), static_cast<int>(row.size_bytes()),
                        target->format->format, to, target->pitch);
      to += target->pitch;
    });
    SDL_UpdateWindowSurface(window_);
    if (HasOutgrownX11Screen(window_)) SDL_MaximizeWindow(window_);
  }

  const std::vector<Keypad> keypads_;
  Surface shown_;  ///< the screen as last shown
  SDL_Window* window_ = nullptr;
  WindowLayout layout_{keypads_, kScreenWidth, kScreenHeight};  ///< as last shown
  bool lost_ = false;                                           ///< the desktop has gone
  std::deque<DisplayEvent> events_;
  std::chrono::steady_clock::time_point nextTick_;
  std::optional<KeyStroke> held_;       ///< on the keypad
  std::optional<SDL_FingerID> finger_;  ///< the one that counts
  bool penDown_ = false;
  Point pen_;
  int ticksSincePen_ = 0;  ///< went down on the screen, or up from it
  int ticksSinceKeyDown_ = 0;
};

}  // namespace

Result<std::unique_ptr<Display>> OpenWindowDisplay(const std::string& title, std::vector<Keypad> keypads) {
  auto display = std::make_unique<WindowDisplay>(std::move(keypads));
  if (!display->Open(title)) return Failure{std::string("cannot open a window: ") + SDL_GetError()};
  return std::unique_ptr<Display>(std::move(display));
}

}  // namespace plotvista
