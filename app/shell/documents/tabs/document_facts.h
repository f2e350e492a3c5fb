#pragma once

#include <cstdint>
#include <string>
#include <vector>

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
    // Pages that are blank or incomplete, since a damaged file has lost what they show.
    std::vector<tavro::Handle> pagesWithLosses{};
    bool areLossesSaved = false;  // the file on disk has them like that, and the user has agreed
};
void StoreDocumentFacts(tavro::Handle document, const DocumentFacts& facts);
DocumentFacts* FindDocumentFacts(tavro::Handle document);  // null for a document that is not open

}  // namespace rireriredor
