#pragma once

#include <string>

#include "engine/content/text_layout.h"

namespace tavro {

// A stretch of text for the clipboard, with tabs between the columns of a table. An empty cell has its tab too: else a
// spreadsheet would put the rest of its row into the wrong columns.
std::u16string CopyWithColumns(const PageText& page, const TextFlow& flow, TextStretch stretch);

}  // namespace tavro
