#pragma once

#include "engine/annots/fields/field_view.h"

namespace tavro {

// Whether what a field looks like is what it holds.

// Of a text or choice field: its appearance draws the value, as it is or as the field's own script formats it, and
// nothing besides.
bool SaysItsValue(const FieldView& widget);
// Of a check box or radio button: it is in the state that its field's value names.
bool IsInStateOfValue(const FieldView& widget);

}  // namespace tavro
