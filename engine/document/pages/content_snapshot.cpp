#include "engine/document/pages/content_snapshot.h"

#include <algorithm>
#include <utility>

#include "engine/document/source/import_source.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// Drawing changes a page's resources and their categories in place, and nothing below those.
IPtr<IPdfDict> CopyOfResources(const IPtr<IPdfDict>& resources) {
    if (!resources) return nullptr;
    const IPtr<IPdfDict> copy = CopyOfDict(resources);
    for (uint32_t i = 0; i < resources->Count(); ++i) {
        const IPtr<IPdfObj> category = resources->ValueAt(i);
        if (category->Type() == kPdfDict) copy->Set(resources->KeyAt(i), CopyOfDict(AsDict(category)));
    }
    return copy;
}

}  // namespace

ContentSnapshot::ContentSnapshot(const TTavroPdfDoc& doc, TTavroPdfPage& page, const ContentSnapshot* earlier)
    : page_(page),
      source_(page.contentPending ? page.source : nullptr),
      drawnOn_(page.drawnOn),
      resourcesObject_(page.resourcesObject),
      resources_(CopyOfResources(AsDict(doc.objects.Get(static_cast<uint32_t>(page.resourcesObject))))),
      otherEntries_(page.otherEntries) {
    if (!page.writer) return;
    text_ = SharedText(page.writer->text, earlier ? earlier->text_ : SharedText());
    std::string text = std::exchange(page.writer->text, {});
    content_ = *page.writer;
    page.writer->text = std::move(text);
}

void ContentSnapshot::Restore(TTavroPdfDoc& doc) const {
    page_.writer = content_ ? std::make_unique<ContentStreamWriter>(*content_) : nullptr;
    if (content_) page_.writer->text = text_.Text();
    page_.drawnOn = drawnOn_;
    page_.resourcesObject = resourcesObject_;
    if (resources_) doc.objects.Store(static_cast<uint32_t>(resourcesObject_), CopyOfResources(resources_));
    page_.otherEntries = otherEntries_;
    page_.contentPending = source_ != nullptr;
    if (!source_) return;
    page_.source = source_;
    // The document lets go of a closed file that no page needs.
    if (!std::ranges::count(doc.import->sources, source_)) doc.import->sources.push_back(source_);
}

}  // namespace tavro
