#pragma once

#include "engine/api/handles.h"

namespace rireriredor {

// What a document still reads of the file that it was opened from. Kept as long as it is open; see FileOnDisk for what
// that file is by now.
struct DocumentFacts {
    bool hasLockedAttachments = false;  // a rewrite would lose them
    bool isReadFromDisk = false;        // while it is used
    bool catalogPending = true;         // pdfImportCatalog has still to run before the first save
};
void StoreDocumentFacts(tavro::Handle document, const DocumentFacts& facts);
// Whether the document's file has a password for its permissions beside the one that it was opened with.
bool HasPermissionsPassword(tavro::Handle document, const std::string& openedWith);
DocumentFacts* FindDocumentFacts(tavro::Handle document);  // null for a document that is not open

}  // namespace rireriredor
