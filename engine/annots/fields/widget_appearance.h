#pragma once

#include <optional>
#include <string>

#include "engine/annots/appearance_text.h"
#include "engine/annots/fields/field_view.h"
#include "engine/content/reading/page_text.h"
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
// Gives a check box or radio button new appearances for its two states.
void UpdateStateAppearances(TTavroPdfDoc& doc, const IPtr<IPdfDict>& widget, const std::string& onState);

// The look of a field without a value. It belongs to no document yet.
IPtr<IPdfStreamObj> EmptyWidgetAppearance(const FieldView& widget, const FormDefaults& defaults);

// Whether a text field's box shows all of a text, in letters as small as the field allows.
bool FitsWidget(const FieldView& widget, const FormDefaults& defaults, const std::u16string& text);

// Where the rows of a list box stand on the page, in points.
struct ListLayout {
    double rowHeight = 0, inset = 0;  // the first row begins that far below the upper edge
    size_t top = 0;                   // the option in it
};
ListLayout ListLayoutOf(const FieldView& widget, const FormDefaults& defaults);

// The text that the appearance of a text or choice field draws, in the appearance's own space.
std::shared_ptr<const PageText> TextOfAppearance(const FieldView& widget, ObjectCache& cache);
std::u16string ShownText(const FieldView& widget, ObjectCache& cache);
// The text that the field's value asks for, before a script formats it.
std::u16string ValueToShow(const FieldView& widget);

// Whether an appearance has what leads it to its place on the page. Without that it shows nothing.
bool CanBePlaced(const ObjectSource& source, const IPtr<IPdfObj>& appearance);
// Whether the file leaves the drawing to the reader: the widget has no appearance, or `formAsks` for appearances and
// this one does not show what the field holds. The cache may be null.
bool LacksAppearance(const FieldView& widget, bool formAsks, ObjectCache* cache);
// What a widget without a sound appearance will look like when the form is filled in. Null for any other.
IPtr<IPdfStreamObj> GenerateWidgetAppearance(const TextFonts& fonts, const IPtr<IPdfDict>& widget,
                                             const FormDefaults& defaults);

}  // namespace tavro
