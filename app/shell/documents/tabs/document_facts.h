#pragma once

#include <cstdint>
#include <string>

#include "engine/api/handles.h"

namespace rireriredor {

// What a save has to know about the file that a document came from. Kept as long as the document is open.
struct DocumentFacts {
    bool encrypted = false;
    int32_t cipher = 0;  // as pdfGetImportEncryption tells it
    uint32_t deniedPermissions = 0;
    std::string password;               // that opened it, in UTF-8
    bool signedFile = false;            // it has signatures that a rewrite breaks
    bool hasLockedAttachments = false;  // and a rewrite would lose them
    bool isReadFromDisk = false;        // while it is used
    bool catalogPending = true;         // pdfImportCatalog has still to run before the first save
    int32_t missingPages = 0;           // pages of the file that could not be imported: a save would lose them
    bool isCutOff = false;              // there may have been more pages, but nothing tells how many
};
void StoreDocumentFacts(tavro::Handle document, const DocumentFacts& facts);
// Whether the document's file has a password for its permissions beside the one that it was opened with.
bool HasPermissionsPassword(tavro::Handle document, const std::string& openedWith);
DocumentFacts* FindDocumentFacts(tavro::Handle document);  // null for a document that is not open

}  // namespace rireriredor
