#pragma once

#include "app/shell/documents/tabs/working_document.h"

namespace rireriredor {

// A large document is read from its disk while it is used, and a disk can go without a word: a network that is down, a
// stick that hangs. To be asked before the window's thread does anything with the document that may read there. When
// no answer comes, a window says so; false when the user won't wait for it.
bool DoesDiskAnswer(const WorkingDocument& working);

}  // namespace rireriredor
