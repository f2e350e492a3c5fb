#pragma once

#include <cstdint>
#include <string>

#include "engine/document/document.h"

namespace tavro {

// Where the document goes when it is closed. Starts a new one when none is open.
bool SetOutputFile(TTavroPdfDoc& doc, const std::string& path);

// How the next write is protected. Refused for a document that claims PDF/A, and for a strength that doesn't exist: a
// file that was to be protected must never be written in the clear.
bool SetEncryption(TTavroPdfDoc& doc, int32_t strength, const std::string& userPassword,
                   const std::string& ownerPassword, uint32_t deniedPermissions);

}  // namespace tavro
