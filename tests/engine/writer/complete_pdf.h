#pragma once

#include <string>

#include "engine/document/pages/pages.h"
#include "engine/writer/save_path.h"
#include "opened_pdf.h"
#include "saved_file.h"

namespace tavro {

// A document as it is when the reader saves it.
struct CompletePdf : OpenedPdf {
    explicit CompletePdf(const std::string& file) : OpenedPdf(file) {
        pdfImportBookmarks(document);
        pdfImportDocInfo(document);
        pdfImportCatalog(document);
    }
};

// A new document with empty pages, to fill its records.
struct AuthoredPdf : TTavroPdfDoc {
    explicit AuthoredPdf(int32_t pages = 1) {
        CreateNewPDF(*this, {});
        while (PageCount() < pages) AddPage(*this);
    }
    std::string Bytes() {
        const std::string* bytes = SaveCopyToMemory(*this, {});
        EXPECT_NE(bytes, nullptr) << messages.Last();
        return bytes ? *bytes : std::string();
    }
};

inline std::string Resave(const std::string& file) {
    const CompletePdf opened(file);
    return SavedFile::Save(opened.document);
}

// What a saved file has at a path; an empty text for nothing.
struct Entry {
    const char *path, *text;
};

inline void ExpectEntries(SavedFile& file, std::initializer_list<Entry> entries) {
    for (const auto& [path, text] : entries) EXPECT_EQ(file.Text(path), text) << path;
}

}  // namespace tavro
