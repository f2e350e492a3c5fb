#pragma once

#include <cstdint>
#include <string_view>

#include "engine/document/document.h"
#include "engine/document/records/form_records.h"

// Taking changes of values back. A step keeps the very objects that its changes have pushed out of the dictionaries.
namespace tavro {

bool ChangesWithValue(std::string_view key);  // an entry of a field or widget

void BeginFieldChanges(TTavroPdfDoc& doc);
int32_t EndFieldChanges(TTavroPdfDoc& doc);  // the step's number; 0 when it holds nothing
// Has to be called before a value or an appearance of a field changes.
void RememberField(TTavroPdfDoc& doc, const FormFieldEntry& entry);
// False for a step that is in that state already.
bool SetFieldChangesUndone(TTavroPdfDoc& doc, int32_t step, bool undone);

}  // namespace tavro
