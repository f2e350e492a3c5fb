#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/fields.h"
#include "engine/cos/object_source.h"

namespace tavro {

constexpr char kOffState[] = "Off";

// What comes with one insertion is a form of its own, also in a saved file: the fields at its top have its number under
// this key of our own, which other readers pass over. The document's own form has none.
constexpr char kFormKey[] = "TavroForm";

// Reads a field or a widget out of its dictionary and those above it, in a file or in the document.
class FieldView {
  public:
    FieldView(const ObjectSource& from, const IPtr<IPdfDict>& field) : source(from), dict(field) {}

    IPtr<IPdfObj> Inherited(const char* key) const;  // resolved
    TFieldType Type() const;
    int32_t Flags() const;
    int32_t MaxLength() const;
    int32_t Form() const;  // 0 for the document's own
    bool HasStates() const { return Type() == kFieldCheckBox || Type() == kFieldRadioButton; }
    bool HasOptions() const { return Type() == kFieldComboBox || Type() == kFieldListBox; }

    std::vector<std::u16string> Texts(const char* key) const;  // of "V" or "DV", which may hold several
    std::u16string Text(const char* key) const;                // the first of them
    std::vector<TFieldOption> Options() const;

    // The functions below are for widgets.
    std::string OnState() const;  // empty when nothing names it
    bool IsOn() const;
    IPtr<IPdfObj> NormalAppearance() const;  // a stream, or a dictionary of them by state
    bool AppearanceHasText() const;
    int32_t Rotation() const;

    const ObjectSource source;
    const IPtr<IPdfDict> dict;

  private:
    bool TellsState() const;  // by /AS
};

// Names are meant to be UTF-8; older forms have a character in each byte.
std::u16string StateText(const std::string& name);

}  // namespace tavro
