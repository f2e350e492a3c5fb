#pragma once

#include <string>

#include "engine/document/document.h"
#include "engine/document/records/authoring_records.h"
#include "engine/document/records/conformance_records.h"

namespace tavro {

// What one saved file says about itself. The document's own claims stay as they are, and are tested anew each time.
struct FileClaims : ConformanceRecords {
    std::string infoPdfXVersion, infoPdfXConformance;  // PDF strings for the information dictionary
    std::string xmp;                                   // empty for none
    DocumentParts parts;

    bool HasPdfXVersion() const { return !infoPdfXVersion.empty() || !PdfXVersion.empty(); }
    bool ForbidsTransparencyGroups() const;
};

// Withholds a claim that imported content does not allow, and says so. A file never keeps the identification of a
// standard that it does not claim. `fileId` has 16 bytes; the name of `path` is the title of a document without one.
// An excerpt claims nothing.
FileClaims ClaimsForFile(TTavroPdfDoc& doc, const std::string& fileId, const std::string& path, bool isExcerpt);

}  // namespace tavro
