#pragma once

#include <functional>
#include <string>

#include "base/result.h"
#include "core/store/settings.h"
#include "forms/choice_list.h"
#include "forms/entry_popup.h"
#include "forms/status_panel.h"

namespace plotvista {

/// Where a row's value is kept.
template <typename T>
struct Binding {
  std::function<T()> get;
  std::function<void(const T&)> set;
};

/// A field of the settings; `changed` runs after each write.
template <typename T>
Binding<T> Bind(const Setting<T>& field, std::function<void()> changed = {}) {
  return {[field] { return ReadSettings(field); },
          [field, changed = std::move(changed)](const T& value) {
            WriteSettings(field, value);
            if (changed) changed();
          }};
}

/// A variable that outlives the form's rows.
template <typename T>
Binding<T> Bind(T& variable) {
  return {[&variable] { return variable; }, [&variable](const T& value) { variable = value; }};
}

/// How a value is typed and read back.
template <typename T>
struct EntryFormat {
  std::function<EntryField(const T&)> build;
  std::function<std::optional<T>(std::string_view)> parse;
  KitText refusal = TextId::InvalidValue;

  /// `present` may have more digits than are shown, and keeps them until something is typed.
  std::optional<T> Read(const std::optional<std::string>& typed, const T& present) const {
    return typed ? parse(*typed) : std::optional<T>(present);
  }
};

/// A decimal number from `lowest` to `highest`.
EntryFormat<double> NumberFormat(double lowest, double highest, int decimals);

/// Whether a file was written; when not, the user has been shown the failure's message.
bool Succeeded(const Result<void>& result);

/// A scrolling list of rows, each with a caption and mostly a value, that Enter or a tap changes or opens. Menus and
/// forms of fields are both made of it. Values are read at each drawing, so they are always the present ones.
class FormScreen : public TitledDialog {
 public:
  explicit FormScreen(KitText title);

  KitListItem& AddAction(KitText caption, std::function<void()> action, KitText value = {});
  void AddSwitch(KitText caption, Binding<bool> binding);
  /// A free text; `refuse` may object to it.
  void AddText(KitText caption, Binding<std::string> binding, int lengthLimit,
               std::function<Refusal(const std::string&)> refuse = {});
  void AddSeparator() { list_.AddSeparator(); }
  /// Puts values to watch above the rows.
  void AddStatusPanel(std::vector<StatusRow> rows);

  template <typename T>
  void AddChoice(KitText caption, Binding<T> binding, Options options) {
    AddChoiceOfIds(std::move(caption),
                   {[get = binding.get] { return static_cast<int>(get()); },
                    [set = binding.set](int id) { set(static_cast<T>(id)); }},
                   std::move(options));
  }

  template <typename T>
  void AddEntry(KitText caption, Binding<T> binding, EntryFormat<T> format) {
    const auto entry = [binding, format] { return format.build(binding.get()); };
    const auto edit = [=] {
      const auto accept = [=](const EntryPopup::Typed& typed) -> Refusal {
        if (!typed.front()) return std::nullopt;
        const std::optional<T> value = format.parse(*typed.front());
        if (!value) return format.refusal;
        binding.set(*value);
        return std::nullopt;
      };
      TheDesktop().Add<EntryPopup>(caption, std::vector{entry()}, accept);
    };
    AddAction(caption, edit, [entry] { return ForDisplay(entry()); });
  }

  /// For a form whose rows depend on its values: `addRows` runs now, and again on an empty list at each `Rebuild`.
  void SetRows(std::function<void()> addRows);
  void Rebuild();

 private:
  void AddChoiceOfIds(KitText caption, Binding<int> binding, Options options);
  /// Without the leading zeros of a plain number, which may have a unit.
  static std::string ForDisplay(const EntryField& entry);

  KitVerticalList& list_;
  std::function<void()> addRows_;
};

}  // namespace plotvista
