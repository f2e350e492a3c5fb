#pragma once

#include "app/view/document_view.h"

namespace rireriredor {

// What the File view offers: "restoreView" opens documents where they were left, "continuous" shows pages one below the
// other, "fitWidth" fits new documents to the whole width, "multiInstance" gives every start of the program a window of
// its own, "smooth" scrolls smoothly.
bool ReadPreference(const char* name);
void WritePreference(const char* name, bool value);  // and applies it
LayoutMode PreferredLayout();

}  // namespace rireriredor
