/*
 * Lets callers outside the engine open a PDF for import, take over its parts and ask about it, all
 * through a document handle. Most functions are thin: they wrap one call in ChangeDocument() when
 * the document is altered or in ReadDocument() when it is only asked. Texts handed out as pointers
 * are stored in the document's handedOut first, so such a pointer holds only until the same
 * function is called again. Out parameters are mostly optional, and where a function fails they
 * are generally left as they were.
 */
#include "engine/api/import_losses.h"
#include "engine/api/imports.h"

#include <algorithm>

#include "engine/cos/security.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/handed_out.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/catalog_import.h"
#include "engine/import/opened_source.h"
#include "engine/import/outline_import.h"
#include "engine/import/page_import.h"
#include "engine/import/page_links.h"
#include "engine/import/source_facts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// The two functions that open a file answer 0 for success and -1 for failure, unlike the others
// here, where 0 means no.
int32_t OpenResult(int32_t truth) {
    return truth ? 0 : -1;
}

}  // namespace

int32_t OpenImportFile(Handle document, const char16_t* path, int32_t, const char* password) {
    return OpenResult(ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // A null path fails before it is encoded. The password goes through ByteArgument(), and
        // the unnamed number has no effect.
        return path && OpenImportFile(doc, base::EncodeUtf8(path), ByteArgument(password));
    }));
}

int32_t OpenImportBuffer(Handle document, const void* bytes, uint32_t length) {
    return OpenResult(ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // With null bytes the length counts as 0, whatever the caller passed.
        return OpenImportBuffer(doc, {static_cast<const char*>(bytes), bytes ? length : 0});
    }));
}

int32_t CloseImportFile(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) {
        // Closing reports nothing back, so the answer is true whether or not a file was open.
        CloseImportFile(doc);
        return true;
    });
}

int32_t pdfSetImportFlags(Handle document, uint32_t flags) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // Replaces all flags: a bit that was set before and is not passed again is gone.
        doc.import->flags = flags;
        return true;
    });
}

int32_t pdfImportPage(Handle document, int32_t page) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return ImportPage(doc, page); });
}

int32_t ImportPDFFile(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return ImportPDFFile(doc); });
}

int32_t pdfImportBookmarks(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return ImportBookmarks(doc); });
}

int32_t pdfImportCatalog(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return ImportCatalog(doc); });
}

int32_t pdfImportDocInfo(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return ImportDocInfo(doc, false); });
}

int32_t pdfImportXmpPacket(Handle document) {
    return ChangeDocument(document, ImportXmpPacket);
}

// Takes the lock itself: it may be told not to wait for it.
int32_t pdfProcessPendingPages(Handle document, int32_t limit) {
    // Without ChangeDocument() around it, this function has to look up the handle and catch
    // exceptions itself. An unknown handle and a failure both give 0, the same answer as no pages
    // processed.
    try {
        auto* doc = DocFromHandle(document);
        return doc ? ProcessPendingPages(*doc, limit) : 0;
    } catch (...) {
        ReportException(document);
        return 0;
    }
}

// In this group the function itself is passed on, as it needs nothing but the document; those with
// further arguments or conditions use a lambda.
int32_t pdfImportPageCount(Handle document) {
    return ReadDocument(document, ImportPageCount);
}
int32_t pdfImportStatedPageCount(Handle document) {
    return ReadDocument(document, ImportStatedPageCount);
}
int32_t pdfImportPdfVersion(Handle document) {
    return ReadDocument(document, ImportPdfVersion);
}
int32_t pdfImportPermissions(Handle document) {
    return ReadDocument(document, ImportPermissions);
}
int32_t pdfImportIsPortfolio(Handle document) {
    return ReadDocument(document, ImportIsPortfolio);
}
int32_t pdfImportIsSigned(Handle document) {
    return ReadDocument(document, ImportIsSigned);
}
int32_t pdfImportIsTagged(Handle document) {
    return ReadDocument(document, ImportIsTagged);
}
int32_t pdfImportHasXfa(Handle document) {
    return ReadDocument(document, ImportHasXfa);
}
int32_t pdfImportIsEncrypted(Handle document) {
    return ReadDocument(document, ImportIsEncrypted);
}
// The digest is written only when it is known, so the caller has to look at the result first. Here
// the pointer is not optional.
int32_t pdfImportDigest(Handle document, uint64_t* digest) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        const std::optional<uint64_t> known = DigestOfOpenedFile(doc);
        if (known) *digest = *known;
        return known.has_value();
    });
}
int32_t pdfImportIsOnDisk(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return !FilesOnDisk(doc).empty(); });
}
// Works in two steps so that the document isn't held while the disk answers, which may take long.
// The copied pointers keep the files alive in between, even if the import is closed meanwhile.
int32_t pdfImportAskDisk(Handle document) {
    std::vector<IPtr<WatchedFile>> files;
    ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        files = FilesOnDisk(doc);
        return true;
    });
    for (const IPtr<WatchedFile>& file : files) file->AskDisk();
    // Says whether there was a file to ask about, not what the disk answered.
    return !files.empty();
}
int32_t pdfImportHasLockedAttachments(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        const OpenedSource* source = PrimarySource(doc);
        const SecurityHandlerState* security = source ? source->parser->Security() : nullptr;
        // True when there is encryption that no password has unlocked yet while the pages
        // themselves are plain. Without an opened source or a security handler the answer is
        // false.
        return security && !security->ready && security->PagesArePlain();
    });
}
int32_t pdfImportObjectCount(Handle document) {
    return ReadDocument(document, ImportObjectCount);
}
int32_t pdfImportIsLinearized(Handle document) {
    return ReadDocument(document, ImportIsLinearized);
}

int32_t pdfGetRepairMode(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        // With no file open the answer is true, whereas pdfImportIsCutOff() then says false.
        return !doc.import->current || doc.import->current->parser->repairMode;
    });
}

std::vector<int32_t> pdfImportPagesWithLosses(Handle document) {
    return ReadDocument(document, ImportPagesWithLosses);
}

int32_t pdfImportIsCutOff(Handle document) {
    return ReadDocument(
        document, [](const TTavroPdfDoc& doc) { return doc.import->current && doc.import->current->parser->isCutOff; });
}

int32_t pdfImportIsOpenPassword(Handle document, const char* password) {
    return ReadDocument(document,
                        [&](const TTavroPdfDoc& doc) { return ImportHasOpenPassword(doc, ByteArgument(password)); });
}

int32_t pdfImportIsOwnerPassword(Handle document, const char* password) {
    return ReadDocument(document,
                        [&](const TTavroPdfDoc& doc) { return ImportHasOwnerPassword(doc, ByteArgument(password)); });
}

int32_t pdfGetImportEncryption(Handle document, TImportEncryption* encryption) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // Both tests come before anything is written, so a failed call leaves the caller's
        // structure alone.
        if (!encryption || !doc.import->current) return false;
        // The structure begins with its own size, and its flag for encryption is -1 for yes and 0
        // for no.
        const ImportEncryption facts = GetImportEncryption(doc);
        *encryption = {sizeof *encryption, facts.cipher, 0, facts.encrypted ? -1 : 0, facts.deniedPermissions, {0, 0}};
        return true;
    });
}

int32_t pdfGetImportMetadata(Handle document, int32_t, const void** bytes, uint32_t* length) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        std::string& metadata = doc.handedOut->metadata;
        // The old text is replaced even when there is no metadata now, so a pointer from an
        // earlier call is stale in either case.
        metadata = GetImportMetadata(doc);
        if (metadata.empty()) return false;
        // The bytes belong to the document and the caller must not free them. Either pointer may
        // be null, for instance to learn only the length.
        if (bytes) *bytes = metadata.data();
        if (length) *length = static_cast<uint32_t>(metadata.size());
        return true;
    });
}

int32_t pdfGetImportInfo(Handle document, int32_t key, const char16_t** text) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        const std::optional<std::string> bytes = GetImportInfo(doc, key);
        // An absent entry is stored as an empty text, so the count is 0 for both; only the pointer
        // tells them apart, null for absent and an empty string for present. The count is in
        // UTF-16 units and leaves out the closing zero.
        const std::u16string& value = doc.handedOut->importInfo = BytesToWide(bytes.value_or(""));
        if (text) *text = bytes ? value.c_str() : nullptr;
        return static_cast<int32_t>(value.size());
    });
}

// Decodes through PdfTextToWide() where pdfGetImportInfo() uses BytesToWide(), so the two can
// differ for the same entry. The text is returned by value and needs no place in handedOut, but an
// absent entry looks like an empty one.
std::u16string pdfGetImportInfoText(Handle document, int32_t key) {
    return ReadDocument(document,
                        [&](const TTavroPdfDoc& doc) { return PdfTextToWide(GetImportInfo(doc, key).value_or("")); });
}

std::string pdfImportLanguage(Handle document) {
    return ReadDocument(document, ImportLanguage);
}

const char* GetObjectText(Handle document, int32_t objectNumber) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) -> const char* {
        // Stored with the document because the pointer has to outlive this call; the next call for
        // any object replaces it. An empty text is given out as null.
        doc.handedOut->objectText = GetObjectText(doc, objectNumber);
        return doc.handedOut->objectText.empty() ? nullptr : doc.handedOut->objectText.c_str();
    });
}

int32_t pdfImportLinkCount(Handle document, int32_t page) {
    return ReadDocument(document,
                        [&](const TTavroPdfDoc& doc) { return static_cast<int32_t>(PageLinks(doc, page).size()); });
}

// Asks for the links of the whole page on each call, so a caller who wants all of them does better
// with pdfGetImportLinks(). Valid indexes run from 0 to one below pdfImportLinkCount(); for others
// nothing is written.
int32_t pdfGetImportLink(Handle document, int32_t page, int32_t index, double* x1, double* y1, double* x2, double* y2,
                         int32_t* destinationPage) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        const std::vector<PageLink> links = PageLinks(doc, page);
        if (index < 0 || static_cast<size_t>(index) >= links.size()) return false;
        const PageLink& link = links[static_cast<size_t>(index)];
        if (x1) *x1 = link.rect.x0;
        if (y1) *y1 = link.rect.y0;
        if (x2) *x2 = link.rect.x1;
        if (y2) *y2 = link.rect.y1;
        if (destinationPage) *destinationPage = link.page;
        return true;
    });
}

int32_t pdfGetImportLinks(Handle document, int32_t page, TPageLink* links, int32_t capacity) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        const std::vector<PageLink> found = PageLinks(doc, page);
        // With five links and room for three, three are written and 3 is returned. A null array or
        // a capacity of 0 or less gives 0, so the full number has to come from
        // pdfImportLinkCount().
        const size_t count = links && capacity > 0 ? std::min(found.size(), static_cast<size_t>(capacity)) : 0;
        for (size_t i = 0; i < count; ++i) {
            const PageLink& link = found[i];
            links[i] = {link.rect.x0, link.rect.y0, link.rect.x1, link.rect.y1, link.top, link.page};
        }
        return static_cast<int32_t>(count);
    });
}

}  // namespace tavro
