#pragma once

#include <string>

#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "platform/base/text.h"
#include "verbs.h"

// A file the way the reader opens it: nothing is read before it is needed.
class OpenedFile {
  public:
    // With a range, from 1, the document has only those pages: the others are not looked at.
    OpenedFile(const char* path, const char* password, int32_t firstPage = 0, int32_t lastPage = 0)
        : document(tavro::pdfNewPDF()) {
        using namespace tavro;
        pdfCreateNewPDF(document, nullptr);
        pdfSetImportFlags(document, kImportForEditing);
        pdfSetDocFlags(document, pdfGetDocFlags(document) | kDocumentOnDemand);
        if (OpenImportFile(document, base::DecodePath(path).c_str(), 0, password) == 0) {
            if (!firstPage) ImportPDFFile(document);
            for (int32_t page = firstPage; page && page <= lastPage && pdfImportPage(document, page);) ++page;
            return;
        }
        TPdfMessage last{};
        pdfGetMessage(document, pdfMessageCount(document) - 1, &last);
        const std::string message =
            last.flags & kMessageNeedsPassword ? "the password does not open the file" : last.text;
        pdfDeleteDocument(document);
        throw ToolError(message);
    }
    ~OpenedFile() { tavro::pdfDeleteDocument(document); }
    OpenedFile(const OpenedFile&) = delete;
    OpenedFile& operator=(const OpenedFile&) = delete;

    const tavro::Handle document;
};
