/*
 * Makes a new document, opens a file or a buffer as its import and takes over its pages, all
 * within the constructor. The flags are set before the import is opened. A failure throws nothing:
 * isOpen stays false and the document has no imported pages.
 */
#pragma once

#include <cstdint>
#include <string>

#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/pages.h"

// A document as the reader opens one, from the bytes of a file or from its path.
struct OpenedPdf {
    explicit OpenedPdf(const std::string& bytes) {
        Begin();
        isOpen = tavro::OpenImportBuffer(document, bytes.data(), static_cast<uint32_t>(bytes.size())) == 0;
        ImportPages();
    }
    explicit OpenedPdf(const std::u16string& path, const char* password = nullptr) {
        Begin();
        isOpen = tavro::OpenImportFile(document, path.c_str(), 0, password) == 0;
        ImportPages();
    }
    ~OpenedPdf() { tavro::pdfDeleteDocument(document); }
    // The destructor deletes the handle, so a copy would delete it twice.
    OpenedPdf(const OpenedPdf&) = delete;
    OpenedPdf& operator=(const OpenedPdf&) = delete;

    const tavro::Handle document = tavro::pdfNewPDF();
    bool isOpen = false;

  private:
    void Begin() {
        constexpr uint32_t kLazy = 0xC0000000, kReaderImport = 0x81BF2430;
        tavro::pdfCreateNewPDF(document, nullptr);
        tavro::pdfSetDocFlags(document, kLazy);
        tavro::pdfSetImportFlags(document, kReaderImport);
    }
    void ImportPages() {
        // A failed opening counts as 0 pages, so the loop is skipped. Pages count from 1.
        const int32_t count = isOpen ? tavro::pdfImportPageCount(document) : 0;
        for (int32_t page = 1; page <= count; ++page) tavro::pdfImportPage(document, page);
        tavro::pdfCloseOpenPage(document);
    }
};
