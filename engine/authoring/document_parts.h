#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/authoring/new_file.h"
#include "engine/document/records/authoring_records.h"

namespace tavro {

// Enables document parts; false when that was done before.
bool SetDocumentPartRoot(DocumentParts& parts, const std::vector<std::string>& nodeNames, int32_t recordLevel);
// The new node's number; 0 while parts are not enabled, and for a parent that does not exist.
int32_t AddDocumentPart(DocumentParts& parts, int32_t parent, int32_t firstPage, int32_t lastPage,
                        const std::string& metadataName);

// Gives /DPartRoot; null without parts. In a PDF/VT file the pages lead back to their parts.
IPtr<IPdfObj> WriteDocumentParts(const NewFile& file, const DocumentParts& parts, bool isPdfVT);

}  // namespace tavro
