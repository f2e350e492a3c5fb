#pragma once

#include <cstdint>

#include "engine/api/handles.h"
#include "engine/api/permissions.h"

// Ways for a document to leave the engine. When one fails, pdfLastMessage says why, the document stays open as it was,
// and so does a file that is already there.
namespace tavro {

struct TProtection {
    const char *openPassword, *ownerPassword;  // UTF-8; null for none
    uint32_t strength;                         // as for pdfCloseFileEx
    int32_t deniedPermissions;                 // DeniedPermission
    // Passwords that the file has which the document was opened from, in place of the ones above. Nobody has to know
    // them; see pdfCanProtect.
    int32_t keepsOpenPassword = 0, keepsOwnerPassword = 0;
};

struct TSaveOptions {
    // The pages to save, in this order, each once, with their comments, fields and bookmarks and nothing of the others.
    const int32_t* pages = nullptr;
    int32_t pageCount = 0;
    // The passwords and rights of the file that the document was opened from, if it has any. Both passwords hold for
    // the new file, whichever was given to open the old one.
    int32_t keepProtection = 0;
    const TProtection* protection = nullptr;  // else these; without either the file is not protected
    // The layers that the reader has switched stay so in the new file. Else it has them as the document does.
    int32_t layersAsShown = 0;
};

// Whether the document's file can have this protection. A password that is not known can be kept as long as the
// encryption stays of its kind, and that for the owner only beside the same open password.
int32_t pdfCanProtect(Handle document, const TProtection& protection);
// Whether the two passwords of a protection would be one. Of long ones only the first 127 bytes count, and without AES
// 256 only 32.
int32_t pdfAreSamePasswords(const TProtection& protection);

// Write the document with all its changes and leave it open, exactly as it was. The path may be the one that it was
// opened from.
int32_t pdfSaveCopy(Handle document, const char16_t* path, const TSaveOptions* options = nullptr);
// Saves as pdfSaveCopy does, but without a file: `take` gets the bytes piece by piece, and answers 0 to give up. It
// must not call the engine.
using TTakeBytes = int32_t (*)(void* context, const void* bytes, uint64_t length);
int32_t pdfSaveCopyTo(Handle document, TTakeBytes take, void* context, const TSaveOptions* options = nullptr);
// Null on failure. The bytes hold until the next save to memory.
const void* pdfSaveCopyToMemory(Handle document, uint64_t* length, const TSaveOptions* options = nullptr);

// What pages are printed on. A wide page turns upright paper.
struct TPrintSheet {
    double width = 0, height = 0;                     // of the paper in points; 0: each page keeps its own
    double left = 0, top = 0, right = 0, bottom = 0;  // margins, between which a page is fitted into the middle
    bool hasChosenMargins = false;                    // else a page of the paper's size keeps its size
    bool isFedUpright = false;                        // as printers do: what is wide lies on its side
    bool isGray = false;
    bool isAsOnScreen = false;  // with the layers and comments that are seen, in place of those that are printed
};
// Pages, from 1, as a printer would put them on paper: without anything that can be clicked, and with what is to be
// printed of fields, comments and layers as part of the page. Text stays text. A page may be named again.
// `written` goes up with each page.
int32_t pdfWritePrintedPages(Handle document, const int32_t* pages, int32_t pageCount, TTakeBytes take, void* context,
                             const TPrintSheet* sheet = nullptr, int32_t* written = nullptr);

// Whether another program has overwritten a large file that the document is read from, or its disk is gone. No way to
// save can succeed then. What was made here can still be exported, such as comments.
int32_t pdfHasLostItsFile(Handle document);

// Writes the document to its output file and closes it.
int32_t pdfCloseFile(Handle document);
// Writes the document to its output file as a protected one, with passwords in UTF-8: strength 0 RC4 with 40 bits, 1
// and 2 RC4 with 128 bits, 3 AES with 128 bits, 4 and 5 AES with 256 bits. Refused while a page is open. Without
// passwords and denied rights it does what pdfCloseFile does.
int32_t pdfCloseFileEx(Handle document, const char* openPassword, const char* ownerPassword, uint32_t strength,
                       int32_t deniedPermissions);
// Names the output file and how it is protected, also without any password; strengths as for pdfCloseFileEx. Refused
// for an unknown one, and for a document that claims PDF/A.
int32_t pdfSetEncryptedOutput(Handle document, const char16_t* path, const char* openPassword,
                              const char* ownerPassword, uint32_t strength, int32_t deniedPermissions);
// Writes a document without an output file into memory and closes it; null on failure.
const void* pdfSaveToMemory(Handle document, uint32_t* length);
// Writes the import source's file to another path without its protection. How many pages it has; 0 on failure.
int32_t pdfDecryptPDF(Handle document, const char16_t* path, int32_t reserved, const char* password);

}  // namespace tavro
