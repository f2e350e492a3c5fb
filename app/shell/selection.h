#pragma once

#include <string>

#include "platform/ui/types.h"

namespace rireriredor {

void BeginSelection(int x, int y);  // client coordinates
void MoveSelection(int x, int y);
void ClearSelection();
void SelectAll();  // of the page in view
std::u16string ExtractSelection();
void CopySelection();

}  // namespace rireriredor
