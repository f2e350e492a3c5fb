#include "engine/api/pages.h"

#include <unordered_set>

#include "engine/document/api/api_frame.h"
#include "engine/document/pages/content_snapshot.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/handed_out.h"

namespace tavro {
namespace {

// The open page's value, or the one for new pages.
template <class Value>
auto OfOpenPage(Handle document, Value value) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) { return value(doc, doc.PageAt(doc.openPage)); });
}

// Pages are looked at under the lock of their document, like all else.
template <class Lock, class Call>
int32_t WithPage(Handle handle, Call call) noexcept {
    TTavroPdfDoc* doc = nullptr;
    try {
        auto* page = LookupHandle<TTavroPdfPage>(handle);
        doc = page ? page->Owner() : nullptr;
        if (!doc) return 0;
        const Lock lock(doc->lock);
        return PlainResult(call(*page));
    } catch (...) {
        ReportException(static_cast<LObject*>(doc));
        return 0;
    }
}

int32_t PageNumberOf(Handle handle) {
    return WithPage<ReadLock>(handle, [](const TTavroPdfPage& page) { return page.Index() + 1; });
}

}  // namespace

int32_t pdfPageCount(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return doc.PageCount(); });
}

int32_t pdfAppendPage(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return doc.openPage < 0 && AddPage(doc) != 0; });
}

int32_t EditPage(Handle document, int32_t page) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return !RefuseOpenPage(doc, "EditPage") && EditPage(doc, page); });
}

int32_t pdfCloseOpenPage(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return CloseOpenPage(doc) != 0; });
}

int32_t pdfHasOpenPage(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return doc.isOpen && doc.openPage >= 0; });
}

int32_t pdfDeletePage(Handle document, int32_t page) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return DeletePage(doc, page); });
}

int32_t pdfDeletePages(Handle document, const std::vector<int32_t>& pages) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return DeletePages(doc, pages); });
}

int32_t pdfRestorePage(Handle document, Handle handle, int32_t position) {
    return pdfRestorePages(document, {{position, handle}}) ? PageNumberOf(handle) : 0;
}

int32_t pdfRestorePages(Handle document, const std::vector<TPlacedPage>& pages) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        std::vector<TTavroPdfDoc::PagePlace> places;
        for (const auto& [number, handle] : pages) {
            auto* page = LookupHandle<TTavroPdfPage>(handle);
            if (!page || number < 0) return false;
            places.push_back({page, number - 1});
        }
        return doc.RestorePages(places);
    });
}

int32_t pdfSnapshotPageContent(Handle document, int32_t number) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        TTavroPdfPage* page = doc.PageAt(number - 1);
        if (!page) return 0;
        std::vector<int32_t>& earlier = doc.snapshotsOfPages[page];
        const ContentSnapshot* last = earlier.empty() ? nullptr : doc.contentSnapshots.at(earlier.back()).get();
        doc.contentSnapshots[doc.lastSnapshot + 1] = std::make_shared<ContentSnapshot>(doc, *page, last);
        earlier.push_back(++doc.lastSnapshot);
        return doc.lastSnapshot;
    });
}

int32_t pdfRestorePageContent(Handle document, int32_t snapshot) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const auto found = doc.contentSnapshots.find(snapshot);
        if (found != doc.contentSnapshots.end()) found->second->Restore(doc);
        return found != doc.contentSnapshots.end();
    });
}

int32_t pdfDeleteSnapshot(Handle document, int32_t snapshot) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const auto found = doc.contentSnapshots.find(snapshot);
        if (found == doc.contentSnapshots.end()) return false;
        std::erase(doc.snapshotsOfPages.at(&found->second->Page()), snapshot);
        doc.contentSnapshots.erase(found);
        return true;
    });
}

uint64_t pdfSnapshotBytes(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        std::unordered_set<const std::string*> parts;
        uint64_t bytes = 0;
        for (const auto& [handle, snapshot] : doc.contentSnapshots) {
            for (const SharedText::Part& part : snapshot->Text().Parts()) {
                if (parts.insert(part.get()).second) bytes += part->size();
            }
        }
        return bytes;
    });
}

int32_t pdfHasDeletedPages(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return !doc.RemovedPages().empty(); });
}

int32_t pdfMovePage(Handle document, int32_t from, int32_t to) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return MovePage(doc, from, to); });
}

double pdfPageWidth(Handle document) {
    return OfOpenPage(document, [](const TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return page ? page->width : doc.defaultWidth;
    });
}

double pdfPageHeight(Handle document) {
    return OfOpenPage(document, [](const TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return page ? page->height : doc.defaultHeight;
    });
}

int32_t pdfSetPageWidth(Handle document, double width) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        SetPageWidth(doc, width);
        return true;
    });
}

int32_t pdfSetPageHeight(Handle document, double height) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        SetPageHeight(doc, height);
        return true;
    });
}

int32_t pdfGetPageRotation(Handle document) {
    return OfOpenPage(
        document, [](const TTavroPdfDoc&, const TTavroPdfPage* page) { return page ? page->NormalisedRotation() : 0; });
}

int32_t pdfGetOrigin(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return doc.drawing->origin; });
}

int32_t pdfSetOrigin(Handle document, int32_t origin) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        doc.drawing->origin = origin;
        return true;
    });
}

int32_t GetCurrentPageContent(Handle document, const char** text) {
    if (!text) return 0;
    *text = nullptr;
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        std::string& content = doc.handedOut->pageContent;
        GetPageContent(doc, doc.openPage, content);
        if (!content.empty()) *text = content.c_str();
        return static_cast<int32_t>(content.size());
    });
}

Handle GetPageHandle(Handle document, int32_t page) {
    return ReadDocument(document,
                        [&](const TTavroPdfDoc& doc) -> Handle { return static_cast<LObject*>(doc.PageAt(page - 1)); });
}

int32_t GetPageBox(Handle handle, int32_t type, TPageBox* box) {
    return WithPage<ReadLock>(handle, [&](const TTavroPdfPage& page) {
        const std::optional<Rect>* const boxes[] = {&page.artBox, &page.bleedBox, &page.cropBox, &page.trimBox};
        const bool isPage = type < 0 || type > 3;
        const Rect whole{0, 0, page.width, page.height};
        if (!box || (!isPage && !*boxes[type])) return false;
        const Rect rect = type == kMediaBox ? page.mediaBox.value_or(whole) : isPage ? whole : **boxes[type];
        *box = {static_cast<float>(rect.x0), static_cast<float>(rect.y0), static_cast<float>(rect.x1),
                static_cast<float>(rect.y1)};
        return true;
    });
}

int32_t pdfPageHandleRotation(Handle handle) {
    return WithPage<ReadLock>(handle, [](const TTavroPdfPage& page) { return page.NormalisedRotation(); });
}

int32_t pdfSetPageRotation(Handle handle, int32_t angle) {
    if (angle < 0 || angle > 270 || angle % 90) return 0;
    return WithPage<EditLock>(handle, [&](TTavroPdfPage& page) {
        page.rotation = angle;
        ++page.Owner()->pageChanges;
        return true;
    });
}

}  // namespace tavro
