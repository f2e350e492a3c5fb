#include "engine/document/document.h"

#include <algorithm>
#include <atomic>

#include "engine/document/fields.h"
#include "engine/document/pages/page_numbers.h"

namespace tavro {
namespace {

std::atomic<uint32_t> lastSourceId{0};

}  // namespace

ImportSource::ImportSource() : id(++lastSourceId) {}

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
    const SourcePage sourcePage = page->sourcePage;
    if (sourcePage) {
        const auto mapped = pageOfSource_.find(KeyOf(sourcePage));
        if (mapped != pageOfSource_.end() && mapped->second == page) pageOfSource_.erase(mapped);
    }
    if (page->drawnOn) std::erase_if(pageOfSource_, [page](const auto& mapped) { return mapped.second == page; });
    for (const int32_t handle : page->annotations) annots.Find(handle)->page = nullptr;
    pages_.erase(pages_.begin() + index);
    Renumber(index);
    // Another copy of the same page takes its place.
    const auto copy = std::find_if(pages_.begin(), pages_.end(),
                                   [&](const auto& candidate) { return candidate->sourcePage == sourcePage; });
    if (sourcePage && copy != pages_.end()) MapSourcePage(sourcePage, **copy);

    RemovePageFields(*this, index);
    const auto newIndex = [index](int32_t old) { return old == index ? -1 : old > index ? old - 1 : old; };
    RenumberRecords(*this, newIndex);
    TakeFromPageLabels(*this, index);
    for (int32_t& pending : import.pendingPages) pending = newIndex(pending);
    if (openPage > index) --openPage;
    openPage = std::min(openPage, PageCount() - 1);
}

void TTavroPdfDoc::MovePage(int32_t from, int32_t to) {
    if (!PageAt(from) || !PageAt(to) || from == to) return;
    const auto first = pages_.begin() + from, last = pages_.begin() + to;
    if (from < to) {
        std::rotate(first, first + 1, last + 1);
    } else {
        std::rotate(last, first, first + 1);
    }
    Renumber(std::min(from, to));

    const auto newIndex = [from, to](int32_t old) {
        if (old == from) return to;
        if (from < old && old <= to) return old - 1;
        if (to <= old && old < from) return old + 1;
        return old;
    };
    RenumberRecords(*this, newIndex);
    TakeFromPageLabels(*this, from);
    InsertIntoPageLabels(*this, to);
    for (int32_t& pending : import.pendingPages) pending = newIndex(pending);
    if (openPage >= 0) openPage = newIndex(openPage);
}

int32_t TTavroPdfDoc::PageOfSource(SourcePage page) const {
    const auto found = pageOfSource_.find(KeyOf(page));
    return found == pageOfSource_.end() ? -1 : found->second->Index();
}

void TTavroPdfDoc::Renumber(int32_t firstIndex) {
    ++pageChanges;
    for (int32_t i = firstIndex; i < PageCount(); ++i) pages_[static_cast<size_t>(i)]->index_ = i;
}

FieldDescriptor& TTavroPdfDoc::Descriptor(int32_t kind, int32_t index) {
    auto& descriptor = descriptors_[int64_t{kind} << 32 | static_cast<uint32_t>(index)];
    if (!descriptor) descriptor = std::make_unique<FieldDescriptor>(*this, kind, index);
    return *descriptor;
}

void TTavroPdfDoc::Clear() {
    pages_.clear();
    pageOfSource_.clear();
    openPage = -1;
    drawing.openTemplates.clear();

    annots = {};
    forms = {};
    actions = {};
    descriptors_.clear();
    const bool cameFromFiles = import.hasRead;
    if (cameFromFiles) outline = {};
    std::erase_if(layers.layers, [](const LayerRecord& layer) { return layer.importedObject != 0; });
    layers.defaultConfig = {};
    layers.properties = {};
    layers.addedLists.clear();
    if (cameFromFiles) catalog = {};
    catalog.info = {{kInfoProducer, "Tavro PDF Engine"}};
    catalog.embeddedFiles.clear();
    catalog.collection = {};
    resources = {};
    for (FontRecord& font : fonts.fonts) {
        font.object = 0;
        font.usedGlyphs.clear();
    }

    conformance = {};
    signing.signatureWidget = {};
    signing.timeStampServerUrl.clear();
    output.XmpMetadata.clear();

    const uint32_t importFlags = import.flags;
    import = {};
    import.flags = importFlags;
    pendingPageCount = 0;
    cache.Clear();
    drawn.reset();
    objects.Clear();
}

}  // namespace tavro
