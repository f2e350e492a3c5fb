#pragma once

#include "platform/ui/types.h"

// The bands of the main window: ribbon, tabs, sidebar, pages with their scroll bars, status bar.
namespace rireriredor {

void Relayout();         // and tells the packages
int Scaled(int length);  // from 96 dpi to the window's

void InvalidateWindow();
void InvalidateDocumentArea();
bool IsInDocumentArea(int x, int y);

}  // namespace rireriredor
