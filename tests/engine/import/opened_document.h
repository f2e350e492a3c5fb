/*
 * Opens a PDF held in a string and imports its pages one after another into a document set up for
 * lazy content and annotations.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "engine/api/documents.h"
#include "engine/document/document.h"
#include "engine/document/pages/pages.h"
#include "engine/import/catalog_import.h"
#include "engine/import/opened_source.h"
#include "engine/import/outline_import.h"
#include "engine/import/page_import.h"
#include "small_pdf.h"

namespace tavro {

constexpr uint32_t kReaderImportFlags = 0x81BF2430;

inline void Open(TTavroPdfDoc& doc, const std::string& file) {
    ASSERT_TRUE(OpenImportBuffer(doc, file));
    for (int32_t page = 1; page <= CurrentSource(doc)->parser->GetPageCount(); ++page) ImportPage(doc, page);
    CloseOpenPage(doc);
}

// A document as the reader opens one: pages as pages, everything else when it is needed.
struct OpenedDocument : TTavroPdfDoc {
    explicit OpenedDocument(const std::string& file) {
        // CreateNewPDF comes first and the flags are set before Open, so that the pages are
        // imported under these flags.
        CreateNewPDF(*this, {});
        import->flags = kReaderImportFlags;
        flags = kDocLazyContent | kDocLazyAnnotations;
        Open(*this, file);
        ImportBookmarks(*this);
    }
};

}  // namespace tavro
