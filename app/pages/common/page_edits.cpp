#include "app/pages/common/page_edits.h"

#include <algorithm>
#include <utility>

#include "app/shell/package.h"
#include "engine/api/documents.h"
#include "engine/api/drawing.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"

namespace rireriredor::pages {

bool PrepareForPageEdit(const std::u16string& caption) {
    if (!HasDocument() || !CommitTyping()) return false;
    tavro::pdfCloseOpenPage(ActiveDocument());
    if (tavro::pdfHasDocument(ActiveDocument())) return true;
    Warn(u"The document could not be prepared for editing.\nno document", caption);
    return false;
}

PageList AllPages(tavro::Handle document) {
    return ParsePageRange({}, tavro::pdfPageCount(document)).value_or(PageList());
}

tavro::PageGeometry GeometryOf(tavro::Handle document, int32_t page) {
    tavro::PageGeometry geometry;
    tavro::GetPageGeometry(document, page, &geometry);
    return geometry;
}

class KeptContent::Snapshots {
  public:
    explicit Snapshots(PageList list) : pages(std::move(list)), document_(ActiveDocument()), handles_(Take()) {}
    ~Snapshots() { Release(); }
    Snapshots(const Snapshots&) = delete;
    Snapshots& operator=(const Snapshots&) = delete;

    // Swaps the pages' content with the snapshots, for undo and redo alike.
    bool Exchange() {
        if (std::ranges::count(handles_, 0)) return false;
        std::vector<int32_t> present = Take();
        for (const int32_t handle : handles_) tavro::pdfRestorePageContent(document_, handle);
        Release();
        handles_ = std::move(present);
        return true;
    }

    const PageList pages;

  private:
    std::vector<int32_t> Take() const {
        std::vector<int32_t> handles;
        for (const int32_t page : pages) handles.push_back(tavro::pdfSnapshotPageContent(document_, page));
        return handles;
    }
    // The snapshots of a closed document went with it, and its handle may be another document's by now.
    void Release() const {
        if (documentLife_.expired()) return;
        for (const int32_t handle : handles_) tavro::pdfDeleteSnapshot(document_, handle);
    }
    static std::weak_ptr<int> LifeOfActiveDocument() {
        static PerDocument<std::shared_ptr<int>> life;
        if (!*life) *life = std::make_shared<int>();
        return *life;
    }

    const tavro::Handle document_;
    const std::weak_ptr<int> documentLife_ = LifeOfActiveDocument();
    std::vector<int32_t> handles_;
};

KeptContent::KeptContent(PageList pages) : snapshots_(std::make_shared<Snapshots>(std::move(pages))) {}

void KeptContent::PutBack() const {
    snapshots_->Exchange();
}

void KeptContent::PushUndo(const std::u16string& label, uint64_t series, std::function<bool()> exchange) const {
    const auto exchangeAll = [snapshots = snapshots_, more = std::move(exchange)] {
        return snapshots->Exchange() && (!more || more());
    };
    const int32_t page = snapshots_->pages.size() == 1 ? snapshots_->pages[0] : 0;
    rireriredor::PushUndo({.label = label, .undo = exchangeAll, .redo = exchangeAll, .page = page, .series = series});
}

PageDrawing::PageDrawing(tavro::Handle document, int32_t page)
    : document_(document), isOpen_(tavro::GetPageHandle(document, page) && tavro::EditPage(document, page)) {
    if (!isOpen_) return;
    tavro::pdfSaveGraphicsState(document_);
    tavro::pdfUseShownCoords(document_);
}

PageDrawing::~PageDrawing() {
    if (!isOpen_) return;
    tavro::pdfRestoreGraphicsState(document_);
    tavro::pdfCloseOpenPage(document_);
}

}  // namespace rireriredor::pages
