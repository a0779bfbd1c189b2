#pragma once

#include <cstddef>
#include <functional>
#include <optional>

#include "kit/controls/label.h"
#include "kit/controls/vertical_list.h"
#include "search/search_hit.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

/// What a search has found, each with its distance and bearing from the current fix. Enter opens the detail screen,
/// and the menu edits or deletes a waypoint.
class SearchResultListScreen : public SearchListDialog {
 public:
  struct Source {
    std::function<SearchHits()> search;
    /// The search then runs again whenever the list comes to the front, as they may have been changed meanwhile.
    bool findsWaypoints = false;
    /// A list of this length ends in "...", to show that a longer name may find more.
    std::optional<std::size_t> limit;
    /// Of a search near the map's cursor: distances and bearings then count from there.
    std::optional<LatLon> cursor;
  };
  using Picker = std::function<void(const SearchHit&)>;

  /// With a picker, Enter calls that instead, and no waypoint can be changed: the screen that asks may be holding it.
  SearchResultListScreen(KitText title, Source source, Picker picker = {});

  bool OnKey(Key key) override;
  bool OnNotice(const KitNotice& notice) override;
  void OnFocusGained() override;

 private:
  void Fill();
  void Choose(const SearchHit& hit);
  std::optional<int> SelectedSlot() const;

  Source source_;
  Picker picker_;
  KitVerticalList& list_;
  KitLabel& nothingFound_;
};

}  // namespace plotvista
