#include "jobs/screens/tips_screens.h"

namespace plotvista {
namespace {

struct Topic {
  TextId menuText;
  TextId title;
  TextId firstTip;
  int tipCount;
};

constexpr Topic kTopics[] = {
    {TextId::NavScreen, TextId::NavScreenTips, TextId::TipBlockedSatellite, 5},
    {TextId::Map, TextId::MapTips, TextId::TipLargerMap, 16},
    {TextId::Route, TextId::RouteTips, TextId::TipCreateRoute, 8},
    {TextId::Setup, TextId::SetupTips, TextId::TipSetup, 16},
    {TextId::Database, TextId::DatabaseTips, TextId::TipFindBy, 6},
    {TextId::UserWaypoint, TextId::WaypointTips, TextId::TipCreateWaypoint, 3},
    {TextId::Misc, TextId::MiscTips, TextId::TipSunMoonDates, 4},
};
constexpr int kTopicCount = std::size(kTopics);

constexpr Rect kTipText{6, 24, 233, 279};
constexpr Rect kPreviousButton{6, 284, 117, 313};
constexpr Rect kNextButton{122, 284, 233, 313};

class TipPagerScreen : public TitledDialog {
 public:
  explicit TipPagerScreen(int topic)
      : TitledDialog([this] { return Text(kTopics[topic_].title); }),
        topic_(topic),
        text_(Add<KitTextBox>(kTipText, kTopics[topic].firstTip)) {
    Add<KitTextButton>(kPreviousButton, TextId::Previous, [this] { Leaf(-1); });
    Add<KitTextButton>(kNextButton, TextId::Next, [this] { Leaf(1); }).TakeFocus();
  }

  bool OnKey(Key key) override {
    if (key != Key::Up && key != Key::Down) return TitledDialog::OnKey(key);
    text_.OnKey(key == Key::Up ? Key::PageUp : Key::PageDown);
    return true;
  }

 private:
  void Leaf(int direction) {
    tip_ += direction;
    if (tip_ < 0 || tip_ == kTopics[topic_].tipCount) {
      topic_ = (topic_ + direction + kTopicCount) % kTopicCount;
      tip_ = direction > 0 ? 0 : kTopics[topic_].tipCount - 1;
    }
    text_.SetText(kTopics[topic_].firstTip + tip_);
  }

  int topic_;
  int tip_ = 0;
  KitTextBox& text_;
};

}  // namespace

TipsMenuScreen::TipsMenuScreen() : TitledDialog(TextId::TipsOn, TitleButton::None) {
  auto& list = Add<KitVerticalList>(Client(), Frame::None, TextStyle{.font = FontId::BArial15});
  for (int topic = 0; topic < kTopicCount; ++topic) {
    list.AddToEnd(kTopics[topic].menuText, [topic] { TheDesktop().Add<TipPagerScreen>(topic); });
  }
}

}  // namespace plotvista
