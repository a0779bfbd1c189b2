#include "kit/driver/gui_driver.h"

#include <algorithm>

#include "base/code_page.h"
#include "base/text.h"
#include "kit/controls/edit_string.h"
#include "kit/controls/label.h"
#include "kit/controls/text_box.h"
#include "kit/controls/vertical_list.h"
#include "platform/display/png.h"

namespace plotvista {
namespace {

using Kind = DisplayEvent::Kind;

std::string Readable(std::string_view text) {
  std::string spelt;
  for (const char& character : text) {
    const auto code = static_cast<std::uint8_t>(character);
    spelt +=
        code < kUnitGlyphSpellings.size() ? std::string(kUnitGlyphSpellings[code]) : Windows1252ToUtf8({&character, 1});
  }
  return std::string(Trim(spelt));
}

bool Contains(std::string_view text, std::string_view part) { return text.find(part) != std::string_view::npos; }

}  // namespace

GuiDriver::GuiDriver(Program program, PassTime passTime)
    : passTime_(std::move(passTime)), gui_([this, program = std::move(program)] {
        program(display_);
        display_.ReportEnded();
      }) {
  display_.Play({});
}

void GuiDriver::Play(const std::vector<DisplayEvent>& events) {
  if (HasEnded()) return;
  if (events.empty()) TheDesktop().Invalidate();
  display_.Play(events);
}

void GuiDriver::Close() {
  while (!HasEnded()) {
    TheDesktop().Quit();
    Settle();
  }
  if (gui_.joinable()) gui_.join();
}

void GuiDriver::Do(std::function<void()> call) {
  if (HasEnded()) return;
  TheDesktop().Post(std::move(call));
  Settle();
}

void GuiDriver::Press(Key key, int times) {
  for (int i = 0; i < times; ++i) {
    Hold(key);
    Release(key);
  }
}

void GuiDriver::Press(std::initializer_list<Key> keys) {
  for (const Key key : keys) Press(key);
}

void GuiDriver::Hold(Key key, int times) {
  for (int i = 0; i < times; ++i) Play(StrokeFor(key).Press());
}

void GuiDriver::Release(Key key) { Play({StrokeFor(key).Release()}); }

void GuiDriver::Type(std::string_view text) {
  for (const char character : Utf8ToWindows1252(text)) Press(CharacterKey(character));
}

void GuiDriver::Tap(Point point) { TapAgain(point, std::chrono::hours(1)); }

void GuiDriver::TapAgain(Point point, std::chrono::milliseconds pause) {
  Play({{.kind = Kind::PenDown, .point = point, .pause = pause}, {.kind = Kind::PenUp, .point = point, .pause = {}}});
}

void GuiDriver::PressAgain(Key key, std::chrono::milliseconds pause) {
  std::vector<DisplayEvent> events = StrokeFor(key).Press();
  events.front().pause = pause;
  Play(events);
  Release(key);
}

void GuiDriver::Swipe(std::initializer_list<Point> way) {
  std::vector<DisplayEvent> events{{.kind = Kind::PenDown, .point = *way.begin()}};
  for (const Point point : way) events.push_back({.kind = Kind::PenMove, .point = point});
  events.push_back({.kind = Kind::PenUp, .point = *std::prev(way.end())});
  Play(events);
}

bool GuiDriver::TapText(std::string_view text) {
  const std::vector<DrawnText> texts = DrawnTexts();
  auto found =
      std::find_if(texts.rbegin(), texts.rend(), [text](const DrawnText& drawn) { return drawn.text == text; });
  if (found == texts.rend()) {
    found = std::find_if(texts.rbegin(), found, [text](const DrawnText& drawn) { return Contains(drawn.text, text); });
  }
  if (found == texts.rend()) return false;
  Tap(found->ink.Centre());
  return true;
}

bool GuiDriver::Choose(std::string_view text) {
  const std::vector<std::string> rows = ListRows();
  if (std::ranges::find(rows, text) == rows.end()) return false;
  Press(Key::Home);
  for (std::size_t i = 0; i < rows.size() && FocusedText() != text; ++i) Press(Key::Down);
  if (FocusedText() != text) return false;
  Press(Key::Enter);
  return true;
}

void GuiDriver::Advance(std::chrono::milliseconds duration) {
  for (; duration.count() > 0; duration -= kTickPeriod) {
    if (passTime_) passTime_(kTickPeriod);
    Play({{Kind::Tick}});
  }
}

bool GuiDriver::AdvanceUntil(const std::function<bool()>& condition, std::chrono::milliseconds limit) {
  for (; !condition(); limit -= kTickPeriod) {
    if (limit.count() <= 0) return false;
    Advance(kTickPeriod);
  }
  return true;
}

std::vector<DrawnText> GuiDriver::DrawnTexts() {
  Settle();
  if (HasEnded()) return {};
  std::vector<DrawnText> texts = TheDesktop().TheScreenDriver().Texts();
  for (DrawnText& drawn : texts) drawn.text = Readable(drawn.text);
  return texts;
}

std::vector<std::string> GuiDriver::Texts() {
  std::vector<std::string> texts;
  for (const DrawnText& drawn : DrawnTexts()) texts.push_back(drawn.text);
  return texts;
}

bool GuiDriver::Shows(std::string_view text) {
  return std::ranges::any_of(Texts(), [text](const std::string& shown) { return Contains(shown, text); });
}

std::string GuiDriver::FocusedText() const {
  KitWidget* const focus = Focus();
  if (const auto* list = dynamic_cast<KitVerticalList*>(focus); list && list->Selected()) {
    return Readable(list->Selected()->text.Get());
  }
  if (const auto* label = dynamic_cast<KitLabel*>(focus)) return Readable(label->GetText());
  if (const auto* entry = dynamic_cast<KitEditString*>(focus)) return Readable(entry->GetText());
  if (const auto* box = dynamic_cast<KitTextBox*>(focus)) return Windows1252ToUtf8(box->GetText());
  return {};
}

std::vector<std::string> GuiDriver::ListRows() const {
  std::vector<std::string> rows;
  const auto* const list = dynamic_cast<KitVerticalList*>(Focus());
  for (int index = 0; list && index < list->Count(); ++index) {
    const KitListItem& item = list->Item(index);
    if (!dynamic_cast<const KitSeparator*>(&item)) rows.push_back(Readable(item.text.Get()));
  }
  return rows;
}

std::vector<std::string> GuiDriver::LayoutFaults() {
  const std::vector<DrawnText> texts = DrawnTexts();
  const auto quoted = [](const DrawnText& drawn) { return '"' + drawn.text + '"'; };
  std::vector<std::string> faults;
  for (auto text = texts.begin(); text != texts.end(); ++text) {
    if (text->clipped) faults.push_back(quoted(*text) + " is clipped");
    if (text->shortened) faults.push_back(quoted(*text) + " is shortened");
    for (auto later = text + 1; later != texts.end(); ++later) {
      if (text->ink.Overlaps(later->ink)) faults.push_back(quoted(*text) + " overlaps " + quoted(*later));
    }
  }
  return faults;
}

const Surface& GuiDriver::Picture() {
  Settle();
  return display_.Frame();
}

Result<void> GuiDriver::SavePng(const std::filesystem::path& file, int scale) {
  return plotvista::SavePng(Picture(), file, scale);
}

}  // namespace plotvista
