/*
 * Brings pages of another file, or pages made from images, into an open document. For a file, the
 * document's own source is set aside, the pages are imported at the end, the other file is closed
 * and the new pages are moved as one block to their place. The file and buffer calls differ only
 * in the `open` function that they pass to InsertPages.
 */
#include "engine/api/page_assembly.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "engine/api/imports.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/pages/pages.h"
#include "engine/generate/placed_images.h"
#include "engine/import/form_resources.h"
#include "engine/import/opened_source.h"
#include "engine/import/page_import.h"
#include "engine/import/source_facts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// While an OwnSourceAside lives, the document can read from another file without closing its own.
class OwnSourceAside {
  public:
    // Leaves the document without a current source and with the flags for editing, so the other
    // file is not read with the flags of the first.
    explicit OwnSourceAside(TTavroPdfDoc& doc)
        : doc_(doc),
          source_(std::exchange(doc.import->current, nullptr)),
          flags_(std::exchange(doc.import->flags, kImportForEditing)) {}
    // Runs on each way out of InsertPages, so the document gets its source back even when the
    // other file can't be opened.
    ~OwnSourceAside() {
        doc_.import->current = std::move(source_);
        doc_.import->flags = flags_;
    }
    OwnSourceAside(const OwnSourceAside&) = delete;
    OwnSourceAside& operator=(const OwnSourceAside&) = delete;

  private:
    TTavroPdfDoc& doc_;
    std::shared_ptr<ImportSource> source_;
    const uint32_t flags_;
};

// `open` makes the other file the import source. Null `pages` means all.
int32_t InsertPages(TTavroPdfDoc& doc, const std::function<bool()>& open, const int32_t* pages, int32_t pageCount,
                    int32_t position) {
    // Has to come before open(), which replaces the current source.
    const OwnSourceAside aside(doc);
    // -1 means that nothing could be opened; 0 means that the file opened but no page came in.
    if (!doc.isOpen || !open()) return -1;
    const int32_t before = doc.PageCount();
    // A form has to know all names that are in use.
    const bool hasForm = AcroForm(*CurrentSource(doc)) != nullptr;
    if (hasForm) ProcessPendingPages(doc);
    const int32_t wanted = pages ? pageCount : ImportPageCount(doc);
    for (int32_t i = 0; i < wanted; ++i) {
        // A page that fails is skipped. One that succeeds is the last of the document, which is
        // where BringSignatures gets its index from.
        if (ImportPage(doc, pages ? pages[i] : i + 1)) BringSignatures(doc, *CurrentSource(doc), doc.PageCount() - 1);
    }
    // The new pages are processed while their file is still the current source, so this stays
    // ahead of CloseImportFile.
    if (hasForm) ProcessPendingPages(doc);
    CloseOpenPage(doc);
    CloseImportFile(doc);
    // Counts the pages that arrived, not those asked for. With 10 pages before, 3 new ones and
    // position 4, the block at index 10 moves to index 3. Position 0 becomes 1, and 99 becomes 11,
    // which leaves the block at the end.
    const int32_t count = doc.PageCount() - before, first = std::clamp(position, 1, before + 1);
    doc.MovePages(before, count, first - 1);
    return count;
}

}  // namespace

int32_t pdfInsertPagesOfFile(Handle document, const char16_t* path, const char* password, const int32_t* pages,
                             int32_t pageCount, int32_t position) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) -> int32_t {
        // A null path makes `open` fail, so the result is -1.
        const auto open = [&] { return path && OpenImportFile(doc, base::EncodeUtf8(path), ByteArgument(password)); };
        return InsertPages(doc, open, pages, pageCount, position);
    });
}

int32_t pdfInsertPagesOfBuffer(Handle document, const void* bytes, uint64_t length, int32_t position,
                               const int32_t* pages, int32_t pageCount) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) -> int32_t {
        const auto open = [&] { return OpenImportBuffer(doc, {static_cast<const char*>(bytes), bytes ? length : 0}); };
        return InsertPages(doc, open, pages, pageCount, position);
    });
}

int32_t pdfAppendImagePages(Handle document, const void* bytes, uint64_t length, const TImagePageStep& goesOn) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        return AddImagePages(doc, {static_cast<const char*>(bytes), bytes ? length : 0}, goesOn);
    });
}

}  // namespace tavro
