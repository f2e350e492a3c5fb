#pragma once

#include <cstdint>
#include <string>

#include "engine/document/document.h"

namespace tavro {

// The name by which the page's content can use an object of the document's table from now on: the one that it has
// already, or `prefix` and the first free number. `category` is a key of the resource dictionary, such as "XObject".
std::string ResourceName(TTavroPdfDoc& doc, TTavroPdfPage& page, const char* category, const std::string& prefix,
                         int32_t object);
// Takes a name away from this page alone.
void RemoveResource(TTavroPdfDoc& doc, TTavroPdfPage& page, const char* category, const std::string& name);

}  // namespace tavro
