#pragma once

#include <vector>

#include "app/shell/feature_hooks.h"

// A clipboard for annotations, apart from the desktop's. It outlives the document that they came from. A picture that
// this program has put on the desktop's since is pasted in their place, as a stamp.
namespace rireriredor::tools {

std::vector<PackageCommand> CutPasteCommands();
void OfferCopying();
void RememberClick(int x, int y);  // Paste centres its copy on the last press
void EmptyAnnotClipboard();

}  // namespace rireriredor::tools
