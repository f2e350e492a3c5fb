#pragma once

#include <string>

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
