#include "survey/survey_rows.h"

#include <algorithm>

#include "base/text.h"
#include "core/values/units.h"
#include "shell/save_stores.h"
#include "surveydata/antenna.h"
#include "surveydata/present_site.h"
#include "surveydata/site_descriptions.h"
#include "surveydata/site_id.h"

namespace plotvista {
namespace {

constexpr double kHighestAntenna = 99;  ///< Metres
constexpr double kLargestConstant = 1;  ///< Metres
constexpr int kUnlisted = -1;

/// Metres, typed in the unit of heights.
EntryFormat<double> LengthFormat(double lowest, double highest) {
  const LengthUnit unit = UnitOf(ReadSettings(setting::AltitudeUnit));
  const EntryFormat<double> number = NumberFormat(lowest * unit.perMetre, highest * unit.perMetre, 3);
  const auto build = [=](double metres) {
    const EntryField entry = number.build(metres * unit.perMetre);
    return EntryField{entry.text + unit.glyph, entry.entryMask + 's'};
  };
  const auto parse = [=](std::string_view text) {
    const std::optional<double> typed = number.parse(text.substr(0, text.find(unit.glyph)));
    return typed ? std::optional(*typed / unit.perMetre) : std::nullopt;
  };
  return {build, parse, number.refusal};
}

/// What the user has set up for the next points outlasts a flat battery.
template <typename T>
Binding<T> BindSaved(const Setting<T>& field) {
  return Bind(field, SaveStoresOrWarn);
}

void TakeTypedSite(const std::string& text, const std::function<void(const ControlPointRecord&)>& onSite) {
  const Result<TypedSite> site = FindTypedSite(text);
  if (!site) return ShowError(site.Error().message);
  const std::string id = site->point.id.c_str();
  if (id == ReadSettings(setting::PointName)) return;
  if (site->isNew) {
    GoToTypedSite(id);
    SaveStoresOrWarn();
  } else if (AskQuestion(FormatText(TextId::AskPointExists, id), TextId::Warning, Answer::Yes)) {
    TakeSiteFrom(site->point);
  } else {
    return;
  }
  if (onSite) onSite(site->point);
}

void TypeDescription() {
  TheDesktop().Add<TextEntryPopup>(TextId::SiteDescription, kLongestSiteDescription,
                                   ReadSettings(setting::SiteDescription), [](const std::string& text) {
                                     BindSaved(setting::SiteDescription).set(text);
                                     Succeeded(AddSiteDescription(text));
                                   });
}

/// Offers those typed before, the newest first.
void ChooseDescription() {
  const std::vector<std::string> earlier = GetSiteDescriptions();
  if (earlier.empty()) return TypeDescription();
  Options options{{TextId::New, kUnlisted}};
  for (std::size_t i = earlier.size(); i-- > 0;) options.emplace_back(earlier[i], i);
  TheDesktop().Add<ChoiceList>(TextId::SiteDescriptions, options, kUnlisted, [earlier](int index) {
    if (index == kUnlisted) return TypeDescription();
    BindSaved(setting::SiteDescription).set(earlier[index]);
  });
}

std::string_view AntennaName() {
  const AntennaType* const type = FindAntennaType();
  return type ? type->longName : Text(TextId::User);
}

void ChooseAntennaType() {
  Options options;
  for (const AntennaType& type : AntennaTypes()) options.emplace_back(type.longName, options.size());
  const AntennaType* const present = FindAntennaType();
  TheDesktop().Add<ChoiceList>(TextId::AntennaType, options, present ? present - AntennaTypes().data() : kUnlisted,
                               [](int index) {
                                 SelectAntenna(AntennaTypes()[index].constants);
                                 SaveStoresOrWarn();
                               });
}

void OpenAntennaParameters() {
  auto& form = TheDesktop().Add<FormScreen>(TextId::AntennaParameters);
  const EntryFormat<double> offset = LengthFormat(-kLargestConstant, kLargestConstant);
  form.AddAction(TextId::AntennaType, ChooseAntennaType, AntennaName);
  form.AddEntry(TextId::AntennaRadius, BindSaved(setting::AntennaRadius), LengthFormat(0, kLargestConstant));
  form.AddEntry(TextId::PhaseCenterOffset, BindSaved(setting::AntennaPhaseCenterOffset), offset);
  form.AddEntry(TextId::ShmpOffset, BindSaved(setting::AntennaShmpOffset), offset);
}

}  // namespace

void AddSiteRows(FormScreen& form, std::function<void(const ControlPointRecord&)> onSite) {
  const auto take = [onSite = std::move(onSite)](const std::string& id) { TakeTypedSite(id, onSite); };
  form.AddText(TextId::SurveySiteId, {Bind(setting::PointName).get, take}, kSiteIdLength, RefuseId);
  form.AddAction(TextId::SiteDescription, ChooseDescription, Bind(setting::SiteDescription).get);
}

void TakeSiteFrom(const ControlPointRecord& point) {
  GoToControlPoint(point);
  SaveStoresOrWarn();
}

Refusal RefuseId(const std::string& text) {
  const auto fits = [](char c) { return IsDigit(c) || IsUpper(c) || IsLower(c); };
  return !text.empty() && std::ranges::all_of(text, fits) ? Refusal() : TextId::InvalidId;
}

void AddAntennaRows(FormScreen& form) {
  form.AddEntry(TextId::AntennaHeight, BindSaved(setting::AntennaHeight), LengthFormat(0, kHighestAntenna));
  form.AddChoice(TextId::HeightType, BindSaved(setting::AntennaHeightType),
                 {{TextId::Slant, AntennaHeightType::Slant}, {TextId::Vertical, AntennaHeightType::Vertical}});
  form.AddAction(TextId::Antenna, OpenAntennaParameters, AntennaName);
}

void AddRecordingRows(FormScreen& form) {
  form.AddChoice(TextId::RecordingInterval, BindSaved(setting::RawDataInterval), Seconds({1, 2, 5, 10, 15, 20, 30}));
  const auto takeId = [](const std::string& id) { BindSaved(setting::ReceiverId).set(ToUpper(id)); };
  form.AddText(TextId::ReceiverId, {Bind(setting::ReceiverId).get, takeId}, kReceiverIdLength, RefuseId);
}

void AddWholeNumberRow(FormScreen& form, KitText caption, const Setting<int>& field, int lowest, int highest) {
  form.AddEntry<double>(std::move(caption),
                        {[field] { return ReadSettings(field); },
                         [field](double value) { BindSaved(field).set(static_cast<int>(value)); }},
                        NumberFormat(lowest, highest, 0));
}

Options Seconds(std::initializer_list<int> values) {
  Options options;
  for (const int value : values) options.emplace_back(Format("%d ", value).append(Text(TextId::UnitSec)), value);
  return options;
}

}  // namespace plotvista
