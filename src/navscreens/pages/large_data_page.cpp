#include "navscreens/pages/large_data_page.h"

namespace plotvista {
namespace {

constexpr Rect kFirstField{2, 34, 237, 102};
constexpr int kFieldPitch = 71;

}  // namespace

LargeDataPage::LargeDataPage() {
  AddDestinationTitle();
  Rect bounds = kFirstField;
  for (const Setting<NavFieldKind>& kind : setting::LargeDataPageFields) {
    AddField(kind, bounds).SetValueFont(FontId::BArial32);
    bounds = bounds.Moved({0, kFieldPitch});
  }
}

}  // namespace plotvista
