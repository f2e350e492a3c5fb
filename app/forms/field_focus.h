#pragma once

#include <cstdint>

#include "app/forms/model/form_model.h"

// The field at which the keyboard is. Tab goes on from there, through the fields that can be filled, in the order of
// each page; Space presses a box or a radio button, and arrow keys choose another button of its group.
namespace rireriredor::forms {

void NoteFocus(const FormField& field);  // the user is in it
void LeaveField();                       // Tab still goes on from it, other keys are for the page again
void ForgetFocus();
int32_t FocusedField();         // its number; 0 for none
bool FocusNextField(int step);  // 1 or -1; false when the form has none
bool OnKeyInField(int key);     // false when no field is in hand, or the key is not for it
bool OnCharacterInField(char16_t unit);
void TellScreenReaders();  // of the box that has the focus; its state may have changed
int32_t FocusedBox();      // the check box or radio button that keys are for; 0 for none
int32_t FieldInHand();     // that box, or a field that Enter has closed

// Switches a box as a click on it does.
void PressBox(const FormField& field);

}  // namespace rireriredor::forms
