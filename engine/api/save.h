#pragma once

#include <cstdint>

#include "engine/api/handles.h"

// Ways for a document to leave the engine. When one fails, pdfLastMessage says why, the document stays open as it was,
// and so does a file that is already there.
namespace tavro {

// Writes the document to its output file and closes it.
int32_t pdfCloseFile(Handle document);
// The same for a protected file, with passwords in UTF-8: strength 0 RC4 with 40 bits, 1 and 2 RC4 with 128 bits, 3 AES
// with 128 bits, 4 and 5 AES with 256 bits. Refused while a page is open. Without passwords and denied rights it does
// what pdfCloseFile does.
int32_t pdfCloseFileEx(Handle document, const char* openPassword, const char* ownerPassword, uint32_t strength,
                       int32_t deniedPermissions);
// Writes a document without an output file into memory and closes it; null on failure.
const void* pdfSaveToMemory(Handle document, uint32_t* length);
// Writes the import source's file to another path without its protection. How many pages it has; 0 on failure.
int32_t pdfDecryptPDF(Handle document, const char16_t* path, int32_t reserved, const char* password);

}  // namespace tavro
