#pragma once

#include <vector>

#include "app/shell/feature_hooks.h"

// A clipboard for annotations, apart from the desktop's. It outlives the document that they came from.
namespace rireriredor::tools {

std::vector<PackageCommand> CutPasteCommands();
void OfferCopying();
// Cut takes what is selected, or else what lay under the last press; Paste centres its copy on that press.
void RememberClick(int x, int y);
void ForgetClick();  // something else was chosen since
void EmptyAnnotClipboard();

}  // namespace rireriredor::tools
