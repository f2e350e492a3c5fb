#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/cos/object_source.h"
#include "engine/document/api/handle_registry.h"
#include "engine/document/document_lock.h"
#include "engine/document/held.h"
#include "engine/document/message_log.h"
#include "engine/document/object_cache.h"
#include "engine/document/pages/page.h"
#include "engine/document/pages/page_numbers.h"
#include "engine/document/progress.h"
#include "engine/document/source/source_page.h"

namespace tavro {

class ContentSnapshot;

// Declared in engine/document/records, and ImportRecords beside ImportSource.
struct ActionRecords;
struct AnnotDefaults;
struct AnnotList;
struct AuthoringRecords;
struct CatalogRecords;
struct ConformanceRecords;
struct DrawingState;
struct FontRecords;
struct FormRecords;
struct HandedOut;
struct ImportRecords;
struct LayerRecords;
struct OutlineRecords;
struct OutputRecords;
struct ResourceRecords;
struct SigningRecords;

// Names a form field, a widget, signature data or an annotation on the flat API. Lives as long as its document.
class FieldDescriptor : public LObject {
  public:
    FieldDescriptor(TTavroPdfDoc& owner, int32_t descriptorKind, int32_t descriptorIndex);
    ~FieldDescriptor() override;
    TTavroPdfDoc& doc;
    const int32_t kind, index;
};

// A document: an opened file is never edited but copied into one of these, most of it when it is first needed. The
// class keeps the pages, the lock and the lifetimes right; everything else is a record by subject, and what can be done
// with those stands as functions beside them.
class TTavroPdfDoc : public LObject {
  public:
    TTavroPdfDoc();
    ~TTavroPdfDoc() override;

    mutable DocumentLock lock;
    mutable MessageLog messages;
    mutable ObjectCache cache;  // shared by all that look at the document

    // Pages count from 0 here. Whatever else in the document names a page follows when pages come, go or move.
    int32_t PageCount() const { return static_cast<int32_t>(pages_.size()); }
    TTavroPdfPage* PageAt(int32_t index) const {  // null outside
        return index >= 0 && index < PageCount() ? pages_[static_cast<size_t>(index)].get() : nullptr;
    }
    TTavroPdfPage& AppendPage(std::unique_ptr<TTavroPdfPage> page);
    // Pages that go, come back or move together do so in one step: each step looks at all of the document. Indices are
    // ascending.
    //
    // A removed page stays with the document, with its annotations and all else, but has no index and is not saved.
    void RemovePages(std::span<const int32_t> indices);
    // Puts removed pages back, with all that led to them: each at its index, or where it was for -1. False, and nothing
    // done, for any other pages.
    struct PagePlace {
        TTavroPdfPage* page;
        int32_t index = -1;
    };
    bool RestorePages(std::span<const PagePlace> places);
    const std::vector<std::unique_ptr<TTavroPdfPage>>& RemovedPages() const { return removedPages_; }
    void MovePages(int32_t from, int32_t count, int32_t to);  // the first of them gets the index `to`
    // Where a page of a file stands now: the first one, when it is there more than once; -1 when it is not.
    int32_t PageOfSource(SourcePage page) const;
    // Where a page of a file stands, as records name a page that they lead to: from 1; 0 for none; a removed page by
    // its negated id.
    int32_t PageNumberOfSource(SourcePage page) const;
    // A page of a file is shown on this page, as a template. The first mapping of a page stays while that is there.
    void MapSourcePage(SourcePage source, const TTavroPdfPage& page);

    // Grows whenever pages come, go, move, turn or change their size.
    uint64_t pageChanges = 0;

    // Pages whose annotations are still to be imported; can be asked without the lock.
    std::atomic<int32_t> pendingPageCount{0};

    bool isOpen = false;    // between CreateNewPDF and the end of the document
    int32_t openPage = -1;  // the page that is open for drawing
    double defaultWidth = 595, defaultHeight = 842;
    uint32_t flags = 0;

    ObjectTable objects;  // copied from files, or made for the writer
    Held<AnnotList> annots;
    Held<AnnotDefaults> annotDefaults;
    Held<FormRecords> forms;
    Held<ActionRecords> actions;
    Held<OutlineRecords> outline;
    Held<LayerRecords> layers;
    Held<CatalogRecords> catalog;
    Held<ResourceRecords> resources;
    Held<FontRecords> fonts;
    Held<DrawingState> drawing;
    Held<ImportRecords> import;
    Held<OutputRecords> output;
    Held<ConformanceRecords> conformance;
    Held<AuthoringRecords> authoring;
    Held<SigningRecords> signing;
    mutable Held<HandedOut> handedOut;  // by the one thread that asks
    std::unordered_map<int32_t, std::shared_ptr<const ContentSnapshot>> contentSnapshots;  // by their handles
    std::unordered_map<const TTavroPdfPage*, std::vector<int32_t>> snapshotsOfPages;       // from the oldest
    int32_t lastSnapshot = 0;
    ProgressCallbacks progress;
    // Working memory of the renderer, between pictures.
    mutable std::shared_ptr<void> drawn;

    // The handle for a (kind, index) pair: the same one each time.
    FieldDescriptor& Descriptor(int32_t kind, int32_t index);
    // Drops the pages and all that came from files or belongs to pages. Fonts stay for the next document that is built
    // in this one, and so do bookmarks, named destinations, labels and scripts of a document that read no file.
    void Clear();

  private:
    static uint64_t KeyOf(SourcePage page) { return uint64_t{page.source} << 32 | static_cast<uint32_t>(page.index); }
    using PageOrder = std::vector<const TTavroPdfPage*>;
    PageOrder CurrentOrder() const;
    void Renumber(const PageOrder& before);

    std::vector<std::unique_ptr<TTavroPdfPage>> pages_, removedPages_;
    int32_t lastPageId_ = 0;
    std::unordered_map<int64_t, std::unique_ptr<FieldDescriptor>> descriptors_;
    std::unordered_map<uint64_t, const TTavroPdfPage*> pageOfSource_;
};

// Null for an unknown handle and for one of another kind.
inline TTavroPdfDoc* DocFromHandle(Handle handle) {
    return LookupHandle<TTavroPdfDoc>(handle);
}

}  // namespace tavro
