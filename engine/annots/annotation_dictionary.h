#pragma once

#include "engine/document/document.h"

namespace tavro {

// An annotation as it is now: the dictionary that it came with, and on top of that what was changed since. It is drawn
// from this and written from this, so that the screen shows what the file will. References name objects of the
// document's table; an appearance that was made just now stands in it directly. The result may be the record's own
// dictionary: it is not to be changed.
IPtr<IPdfDict> AnnotDictionary(const TTavroPdfDoc& doc, const AnnotRecord& annot);

}  // namespace tavro
