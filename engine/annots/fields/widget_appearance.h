#pragma once

#include <optional>
#include <string>

#include "engine/annots/appearance_text.h"
#include "engine/annots/fields/field_view.h"
#include "engine/document/document.h"
#include "engine/document/records/form_records.h"

// What a widget looks like, from its /MK, its border style, its field's /DA and the value.
namespace tavro {

FormDefaults ReadFormDefaults(const ObjectSource& source, const IPtr<IPdfDict>& acroForm);
DefaultAppearance DefaultAppearanceOf(const FieldView& widget, const FormDefaults& defaults);
int32_t AlignmentOf(const FieldView& widget, const FormDefaults& defaults);

// Gives a widget of the document a new appearance, in place of all that it had. `text` is shown for the value.
void UpdateWidgetAppearance(TTavroPdfDoc& doc, const IPtr<IPdfDict>& widget,
                            const std::optional<std::u16string>& text = {});
// The same for a check box or radio button, with its two states.
void UpdateStateAppearances(TTavroPdfDoc& doc, const IPtr<IPdfDict>& widget, const std::string& onState);

// For a widget whose file leaves the drawing to the reader: it has no appearance, or the form says that appearances are
// needed and this one lacks the value. Null for any other. Only to be looked at; nothing changes.
IPtr<IPdfStreamObj> GenerateWidgetAppearance(const ObjectSource& source, const IPtr<IPdfDict>& widget,
                                             const FormDefaults& defaults);

}  // namespace tavro
