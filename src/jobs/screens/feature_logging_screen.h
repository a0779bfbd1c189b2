#pragma once

#include "jobs/screens/job_screen.h"

namespace plotvista {

/// One feature with its values and measures. The current feature is logged and edited here; any other is only shown,
/// with the offer to go to it or to take it up again.
class FeatureLoggingScreen : public FeatureScreen {
 public:
  explicit FeatureLoggingScreen(FeatureId feature);

  bool OnKey(Key key) override;
  void OnFocusGained() override { values_ = job_.logger.ReadFeatureRecords(feature_).value_or(values_); }

 private:
  void AddAttributeList(Rect area);
  void AddStatusBox(Rect area);
  void AddLoggingButtons();
  void AddViewButtons();

  const FeatureIndexEntry& Feature() const { return *job_.container.features.Find(feature_); }
  const FeatureType& Type() const { return job_.container.TypeOf(Feature()); }
  bool IsPending() const { return job_.pendingLogFeature == feature_; }
  std::string StatusLine() const;
  std::string LengthOrTimeLine() const;
  std::string AreaLine() const;

  /// Logging moves a point. A road or an area goes on from where it ends, and a planned point is there to be moved.
  bool MayReplacePoint() const;
  void Log();
  void Done();
  void GoTo();

  const FeatureId feature_;
  const bool isCurrent_;
  AttributeValues values_;
  KitWidget* done_ = nullptr;  ///< Only for the current feature.
};

/// In place of the job's screens: that of the current feature or, without one, the choice of a new feature.
void ShowCurrentFeature();
/// Makes a feature of the open job the current one, and shows it. Its position changes only once "Log" is pressed.
void EditFeature(FeatureId feature);

}  // namespace plotvista
