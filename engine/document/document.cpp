/*
 * Keeps the pages of a document in order and makes whatever names a page by number follow them.
 * Removing, restoring and moving share one pattern: note the old order, rearrange pages_, then let
 * Renumber set the new indices and translate the numbers held in records. Removed pages wait in
 * removedPages_ under their ids, and pageOfSource_ tells which page stands for a page of a file.
 * Clear empties the document for reuse but spares what the next one may need. Callers must hold
 * the lock, as nothing here takes it.
 */
#include "engine/document/document.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <unordered_set>

#include "engine/cos/doc_importer.h"
#include "engine/document/pages/page_labels.h"
#include "engine/document/records/action_records.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/records/authoring_records.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/records/conformance_records.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/font_records.h"
#include "engine/document/records/form_records.h"
#include "engine/document/records/handed_out.h"
#include "engine/document/records/layer_records.h"
#include "engine/document/records/outline_records.h"
#include "engine/document/records/output_records.h"
#include "engine/document/records/resource_records.h"
#include "engine/document/source/import_source.h"

namespace tavro {
namespace {

// Atomic because the counter is shared by all documents, which may be filled in different threads.
// It is raised before use, so the first id is 1.
std::atomic<uint32_t> lastSourceId{0};

}  // namespace

ImportSource::ImportSource() : id(++lastSourceId) {}
ImportSource::~ImportSource() = default;

FieldDescriptor::FieldDescriptor(TTavroPdfDoc& owner, int32_t descriptorKind, int32_t descriptorIndex)
    : doc(owner), kind(descriptorKind), index(descriptorIndex) {
    HandleRegistry::Register(this);
}

FieldDescriptor::~FieldDescriptor() {
    HandleRegistry::Unregister(this);
}

TTavroPdfDoc::TTavroPdfDoc() {
    HandleRegistry::Register(this);
}

TTavroPdfDoc::~TTavroPdfDoc() {
    HandleRegistry::Unregister(this);
}

TTavroPdfPage& TTavroPdfDoc::AppendPage(std::unique_ptr<TTavroPdfPage> page) {
    page->index_ = PageCount();
    // Ids are not reused, even after Clear, because records name a removed page by its negated id.
    page->id_ = ++lastPageId_;
    page->owner_ = this;
    ++pageChanges;
    pages_.push_back(std::move(page));
    TTavroPdfPage& added = *pages_.back();
    // The parameter was moved from above, so only `added` may be used here.
    if (added.sourcePage) MapSourcePage(added.sourcePage, added);
    return added;
}

void TTavroPdfDoc::RemovePages(std::span<const int32_t> indices) {
    // Must be taken before anything moves: Renumber finds the page behind an old number by its
    // place in this list.
    const PageOrder before = CurrentOrder();
    std::unordered_set<uint64_t> orphaned;
    int32_t open = openPage;
    for (const int32_t index : indices) {
        std::unique_ptr<TTavroPdfPage>& page = pages_[static_cast<size_t>(index)];
        page->stoodForSource_ = PageOfSource(page->sourcePage) == index;
        if (page->stoodForSource_) orphaned.insert(KeyOf(page->sourcePage));
        page->indexBeforeRemoval_ = index;
        // Each removed page before the open one shifts it down: with page 5 open, removing 1 and 3
        // gives 3.
        open -= openPage > index;
    }
    for (const int32_t index : indices) {
        std::unique_ptr<TTavroPdfPage>& page = pages_[static_cast<size_t>(index)];
        page->index_ = -1;
        page->owner_ = nullptr;
        // The move leaves a null in pages_, so the remaining indices still fit during the loop.
        // The gaps are closed afterwards.
        removedPages_.push_back(std::move(page));
    }
    std::erase(pages_, nullptr);
    // Another copy of the same page takes its place.
    for (auto page = pages_.begin(); page != pages_.end() && !orphaned.empty(); ++page) {
        // The erase succeeds once for each key, so the first copy left in page order is taken.
        // MapSourcePage accepts it only because the removed page has already lost its owner.
        if (orphaned.erase(KeyOf((*page)->sourcePage))) MapSourcePage((*page)->sourcePage, **page);
    }
    Renumber(before);
    // Set again after Renumber, which leaves -1 when the open page itself was removed. Here the
    // page that moved into its place is opened, or the last one, or -1 when no page is left.
    openPage = std::min(open, PageCount() - 1);
}

bool TTavroPdfDoc::RestorePages(std::span<const PagePlace> places) {
    std::unordered_map<const TTavroPdfPage*, std::unique_ptr<TTavroPdfPage>*> removed;
    for (std::unique_ptr<TTavroPdfPage>& page : removedPages_) removed.emplace(page.get(), &page);
    std::vector<std::unique_ptr<TTavroPdfPage>*> wanted;
    for (const PagePlace& place : places) {
        // Taking the entry out makes a page that is listed twice fail like an unknown one. Nothing
        // has been changed up to here, so returning false leaves the document as it was.
        const auto found = removed.extract(place.page);
        if (!found) return false;
        wanted.push_back(found.mapped());
    }
    const PageOrder before = CurrentOrder();
    std::vector<std::unique_ptr<TTavroPdfPage>> pages;
    pages.reserve(pages_.size() + places.size());
    auto next = pages_.begin();
    for (size_t i = 0; i < places.size(); ++i) {
        TTavroPdfPage* page = places[i].page;
        // Indices refer to the order that results, so pages that stayed are put in until the index
        // is reached. With A and D present, B for 1 and C for 2 give A, B, C, D; an index past the
        // end appends.
        const auto index = static_cast<size_t>(places[i].index < 0 ? page->indexBeforeRemoval_ : places[i].index);
        while (pages.size() < index && next != pages_.end()) pages.push_back(std::move(*next++));
        pages.push_back(std::move(*wanted[i]));
        page->owner_ = this;
        // Written directly, because MapSourcePage would leave the copy that stood in meanwhile.
        if (page->stoodForSource_) pageOfSource_[KeyOf(page->sourcePage)] = page;
        if (page->sourcePage) MapSourcePage(page->sourcePage, *page);
    }
    std::move(next, pages_.end(), std::back_inserter(pages));
    pages_ = std::move(pages);
    std::erase(removedPages_, nullptr);
    Renumber(before);
    return true;
}

void TTavroPdfDoc::MovePages(int32_t from, int32_t count, int32_t to) {
    // Both ends of the block must exist before and after the move; otherwise nothing happens.
    if (count < 1 || !PageAt(from) || !PageAt(from + count - 1) || !PageAt(to) || !PageAt(to + count - 1) || from == to)
        return;
    const PageOrder before = CurrentOrder();
    const auto first = pages_.begin() + from, target = pages_.begin() + to;
    if (from < to) {
        // Moving two pages from 1 to 4 turns A B C D E F into A D E F B C, so B gets index 4. The
        // range ends at target + count because `to` counts in the resulting order.
        std::rotate(first, first + count, target + count);
    } else {
        std::rotate(target, first, first + count);
    }
    Renumber(before);
}

void TTavroPdfDoc::MapSourcePage(SourcePage source, const TTavroPdfPage& page) {
    const TTavroPdfPage*& mapped = pageOfSource_[KeyOf(source)];
    if (!mapped || !mapped->Owner()) mapped = &page;
}

int32_t TTavroPdfDoc::PageOfSource(SourcePage page) const {
    return std::max(PageNumberOfSource(page), 0) - 1;
}

int32_t TTavroPdfDoc::PageNumberOfSource(SourcePage page) const {
    const auto found = pageOfSource_.find(KeyOf(page));
    if (found == pageOfSource_.end()) return 0;
    return found->second->Owner() ? found->second->Index() + 1 : -found->second->Id();
}

TTavroPdfDoc::PageOrder TTavroPdfDoc::CurrentOrder() const {
    PageOrder order;
    order.reserve(pages_.size());
    for (const auto& page : pages_) order.push_back(page.get());
    return order;
}

void TTavroPdfDoc::Renumber(const PageOrder& before) {
    ++pageChanges;
    std::unordered_map<int32_t, const TTavroPdfPage*> cameBack;  // by their ids
    for (int32_t i = 0; i < PageCount(); ++i) {
        TTavroPdfPage& page = *pages_[static_cast<size_t>(i)];
        // A page that was just restored still has index -1. It must be noted before the index is
        // overwritten, since records know it by its negated id.
        if (page.index_ < 0) cameBack.emplace(page.id_, &page);
        page.index_ = i;
    }
    // Translates a number as records hold it. If the page with id 7 was number 3 and is removed, 3
    // becomes -7; when it returns at index 2, -7 becomes 3 again. Numbers of 0 or beyond the old
    // order stay as they are.
    const auto newNumber = [&](int32_t old) {
        if (old < 0) {
            const auto page = cameBack.find(-old);
            return page == cameBack.end() ? old : page->second->index_ + 1;
        }
        if (old == 0 || old > std::ssize(before)) return old;
        const TTavroPdfPage& page = *before[static_cast<size_t>(old) - 1];
        return page.index_ < 0 ? -page.id_ : page.index_ + 1;
    };
    RenumberRecords(*this, newNumber);
    UpdatePageLabels(*this);
    if (openPage >= 0) openPage = std::max(newNumber(openPage + 1), 0) - 1;
}

FieldDescriptor& TTavroPdfDoc::Descriptor(int32_t kind, int32_t index) {
    // The index goes through uint32_t so that a negative one doesn't spread its sign over the kind
    // in the upper half.
    auto& descriptor = descriptors_[int64_t{kind} << 32 | static_cast<uint32_t>(index)];
    if (!descriptor) descriptor = std::make_unique<FieldDescriptor>(*this, kind, index);
    return *descriptor;
}

void TTavroPdfDoc::Clear() {
    contentSnapshots.clear();
    snapshotsOfPages.clear();
    pages_.clear();
    removedPages_.clear();
    pageOfSource_.clear();
    openPage = -1;
    drawing->openTemplates.clear();

    *annots = {};
    *forms = {};
    *actions = {};
    descriptors_.clear();
    // Read now because the import records are reset further down.
    const bool cameFromFiles = import->hasRead;
    if (cameFromFiles) *outline = {};
    // Layers made in this document survive but lose their object numbers, which belong to the
    // table that is emptied below.
    std::erase_if(layers->layers, [](const LayerRecord& layer) { return layer.importedObject != 0; });
    for (LayerRecord& layer : layers->layers) layer.authoredObject = 0;
    for (OCMDRecord& membership : layers->memberships) membership.object = 0;
    layers->defaultConfig = {};
    layers->properties = {};
    layers->addedLists.clear();
    if (cameFromFiles) *catalog = {};
    // Done for every document, also for one that read no file: its other information entries go,
    // and only the producer is left.
    catalog->info = {{kInfoProducer, "RirerIredor"}};
    catalog->embeddedFiles.clear();
    authoring->collection = {};
    authoring->structure = {};
    authoring->parts = {};
    *resources = {};
    for (FontRecord& font : fonts->fonts) {
        font.object = 0;
        font.usedGlyphs.clear();
    }
    for (CMapFontRecord& font : fonts->cmapFonts) font.usedCodes.clear();

    *conformance = {};
    *signing = {};
    output->XmpMetadata.clear();
    output->hasOwnMetadata = false;

    // The flags are settings of the caller, not something read from a file, so they outlive the
    // reset.
    const uint32_t importFlags = import->flags;
    *import = {};
    import->flags = importFlags;
    pendingPageCount = 0;
    cache.Clear();
    drawn.reset();
    objects.Clear();
}

}  // namespace tavro
