#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "app/forms/model/form_model.h"
#include "platform/base/geometry.h"

// The control in which a text field, combo box or list box is filled, over its place on the page. A text is committed
// when the editor ends, a choice as soon as it is made; one from an open drop-down ends the editor. Tab goes on to the
// next field.
namespace rireriredor::forms {

// Opens the editor. `click` is where the user has clicked in the window: the caret goes there, or the row under it is
// chosen.
void OpenFieldEditor(const FormField& field, std::optional<POINT> click = {});
bool TypeInField(const FormField& field, char16_t unit);  // opens it and goes on at its end
int32_t EditedField();                                    // its number; 0 while no editor is open
bool IsFieldEditorChanged();

bool EndFieldEdit();       // false when a script refuses the value: the editor stays open, to be corrected
void SetFieldEditAside();  // a value that is refused waits as it was left, with HoldWith
void CloseFieldEditor();   // what was typed is gone
// The editor with its caret, and the place in the form, for HoldWith.
std::function<void()> HoldPlaceInForm();
// Follows the field after scrolling or zooming, and ends when it has left the view.
void RepositionFieldEditor();

}  // namespace rireriredor::forms
