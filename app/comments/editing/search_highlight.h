#pragma once

#include <string>

#include "app/shell/documents/editing/edit_scope.h"

namespace rireriredor::comments {

inline constexpr char16_t kSearchHighlightTitle[] = u"Search & Highlight";

// Highlights every occurrence, as one step of undo. When only other comments have the text, it selects the first.
void SearchAndHighlight(std::u16string text);

// Called after an edit: highlights that were made over a text box follow its text, and go and come back with it.
void RebindSearchHighlights(const EditedPages& edited);

}  // namespace rireriredor::comments
