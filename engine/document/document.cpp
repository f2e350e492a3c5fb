#include "engine/document/document.h"

#include <algorithm>
#include <atomic>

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
    page->id_ = ++lastPageId_;
    page->owner_ = this;
    ++pageChanges;
    pages_.push_back(std::move(page));
    TTavroPdfPage& added = *pages_.back();
    if (added.sourcePage) MapSourcePage(added.sourcePage, added);
    return added;
}

void TTavroPdfDoc::RemovePage(int32_t index) {
    TTavroPdfPage* page = PageAt(index);
    if (!page) return;
    page->stoodForSource_ = PageOfSource(page->sourcePage) == index;
    page->indexBeforeRemoval_ = index;
    page->index_ = -1;
    page->owner_ = nullptr;
    removedPages_.push_back(std::move(pages_[static_cast<size_t>(index)]));
    pages_.erase(pages_.begin() + index);
    if (page->stoodForSource_) {
        // Another copy of the same page takes its place.
        const auto copy =
            std::ranges::find(pages_, page->sourcePage, [](const auto& each) { return each->sourcePage; });
        if (copy != pages_.end()) MapSourcePage(page->sourcePage, **copy);
    }
    const int32_t open = openPage > index ? openPage - 1 : std::min(openPage, PageCount() - 1);
    Renumber(index, [number = index + 1, id = page->id_](int32_t old) {
        return old == number ? -id : old > number ? old - 1 : old;
    });
    openPage = open;
}

bool TTavroPdfDoc::RestorePage(TTavroPdfPage& page, int32_t index) {
    const auto removed = std::ranges::find(removedPages_, &page, &std::unique_ptr<TTavroPdfPage>::get);
    if (removed == removedPages_.end()) return false;
    index = std::min(index < 0 ? page.indexBeforeRemoval_ : index, PageCount());
    pages_.insert(pages_.begin() + index, std::move(*removed));
    removedPages_.erase(removed);
    page.owner_ = this;
    if (page.stoodForSource_) pageOfSource_[KeyOf(page.sourcePage)] = &page;
    if (page.sourcePage) MapSourcePage(page.sourcePage, page);
    Renumber(index, [number = index + 1, id = page.id_](int32_t old) {
        return old == -id ? number : old >= number ? old + 1 : old;
    });
    return true;
}

void TTavroPdfDoc::MovePage(int32_t from, int32_t to) {
    if (!PageAt(from) || !PageAt(to) || from == to) return;
    const auto first = pages_.begin() + from, last = pages_.begin() + to;
    if (from < to) {
        std::rotate(first, first + 1, last + 1);
    } else {
        std::rotate(last, first, first + 1);
    }
    Renumber(std::min(from, to), [source = from + 1, target = to + 1](int32_t old) {
        if (old == source) return target;
        if (source < old && old <= target) return old - 1;
        if (target <= old && old < source) return old + 1;
        return old;
    });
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

void TTavroPdfDoc::Renumber(int32_t firstIndex, const PageNumberMap& newNumber) {
    ++pageChanges;
    for (int32_t i = firstIndex; i < PageCount(); ++i) pages_[static_cast<size_t>(i)]->index_ = i;
    RenumberRecords(*this, newNumber);
    UpdatePageLabels(*this);
    if (openPage >= 0) openPage = newNumber(openPage + 1) - 1;
}

FieldDescriptor& TTavroPdfDoc::Descriptor(int32_t kind, int32_t index) {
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
    const bool cameFromFiles = import->hasRead;
    if (cameFromFiles) *outline = {};
    std::erase_if(layers->layers, [](const LayerRecord& layer) { return layer.importedObject != 0; });
    for (LayerRecord& layer : layers->layers) layer.authoredObject = 0;
    for (OCMDRecord& membership : layers->memberships) membership.object = 0;
    layers->defaultConfig = {};
    layers->properties = {};
    layers->addedLists.clear();
    if (cameFromFiles) *catalog = {};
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

    const uint32_t importFlags = import->flags;
    *import = {};
    import->flags = importFlags;
    pendingPageCount = 0;
    cache.Clear();
    drawn.reset();
    objects.Clear();
}

}  // namespace tavro
