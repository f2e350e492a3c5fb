#pragma once

#include <cstdint>
#include <string>

#include "engine/api/handles.h"

// The document that is shown. Without one: false, null, empty and 0.
namespace rireriredor {

bool HasDocument();
tavro::Handle ActiveDocument();  // changed only inside an EditScope
std::u16string ActivePath();
std::u16string ActiveFileName();  // without its folder
std::u16string ActiveFileStem();  // without its folder: see StemForCopies
int32_t PageCount();
bool IsDocumentDirty();
bool IsDocumentEdited();  // dirty, and by more than a password or a signature that waits

// Serial numbers are never used again. A tab keeps its own until it is closed. A document's stands for one engine
// document with its handles of pages, annotations and fields: saving and reverting open the file anew and so give the
// tab another document. A save that fails does not.
uint64_t DocumentSerial();
uint64_t TabSerial();

// Watches over what a package keeps about the document that is shown: a selection, a list of its annotations, a mode
// that is on.
class DocumentWatch {
  public:
    // Whether DocumentSerial is another than at the last call. False after an edit.
    bool Changed();

  private:
    uint64_t serial_ = 0;
};

}  // namespace rireriredor
