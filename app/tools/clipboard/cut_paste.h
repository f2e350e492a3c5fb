#pragma once

#include <vector>

#include "app/annotwriters/records/shape.h"
#include "app/shell/feature_hooks.h"

// A clipboard for annotations, apart from the desktop's. It outlives the document that they came from. A picture that
// this program has put on the desktop's since is pasted in their place, as a stamp.
namespace rireriredor::tools {

std::vector<PackageCommand> CutPasteCommands();
void OfferCopying();
// Unlocked shapes of one page, with all that hangs on them, by `offset` in page space onto another page. What is moved
// is selected. False, and nothing happens, when one of them cannot go there.
bool MoveToPage(const std::vector<Created>& shapes, int32_t page, PdfPt offset);
void RememberClick(int x, int y);  // Paste centres its copy on the last press
void EmptyAnnotClipboard();
bool IsTextToBePasted();  // it was copied last

}  // namespace rireriredor::tools
