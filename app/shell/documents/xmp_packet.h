#pragma once

#include "engine/tavro.h"

namespace rireriredor {

// Hands the XMP packet of the document's file to the document, which writes it with every save. False when the file has
// none that can be read.
bool ReadXmpPacket(tavro::Handle document);

}  // namespace rireriredor
