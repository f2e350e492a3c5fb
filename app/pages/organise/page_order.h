#pragma once

#include <string>

#include "app/pages/common/fields.h"

// Deleting, turning and moving pages of the active document.
namespace rireriredor::pages {

void DeletePagesCommand();
void RotatePagesCommand();
void MovePageCommand();

// Adds the step after pages were inserted: undo takes them out, and redo puts these very pages back.
void PushInsertUndo(const std::u16string& label, int32_t position, int32_t count);

}  // namespace rireriredor::pages
