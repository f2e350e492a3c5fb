/*
 * Frames an edit of page content: it checks that the document can be changed, reports progress,
 * keeps the old content for undo, and opens and closes a page for drawing. KeptContent has to be
 * made before the change, because it takes its snapshots on construction. Its exchange goes
 * through PageSteps, so a long undo shows the same progress window as other work on many pages.
 */
#include "app/pages/common/page_edits.h"

#include <algorithm>
#include <utility>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/busy.h"
#include "app/shell/package.h"
#include "engine/api/documents.h"
#include "engine/api/drawing.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"
#include "platform/base/numbers.h"

namespace rireriredor::pages {

bool PrepareForPageEdit(const std::u16string& caption) {
    if (!HasDocument() || !CommitTyping()) return false;
    // Comes after CommitTyping, so that what was still being typed is settled before the page is
    // closed.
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

// Made only when the window is first needed, so short work never marks the document as busy.
struct PageSteps::Shown {
    explicit Shown(const std::u16string& title) : window(title, u"") {}
    ProgressWindow window;
    const DocumentIsBusy busy;
};

PageSteps::PageSteps(std::u16string title, size_t count)
    : title_(std::move(title)),
      count_(count),
      next_(std::chrono::steady_clock::now() + std::chrono::milliseconds(500)) {}
PageSteps::~PageSteps() = default;

bool PageSteps::Next() {
    const size_t page = ++done_;
    const auto now = std::chrono::steady_clock::now();
    // Nothing is shown in the first half second, and after that at most one report comes every 50
    // ms. A stop is seen only when a report is made, and a call soon after it returns true again,
    // so the caller has to act on the first false.
    if (now < next_) return true;
    next_ = now + std::chrono::milliseconds(50);
    if (!shown_) shown_ = std::make_unique<Shown>(title_);
    shown_->window.Report(u"Page " + base::IntToWide(page) + u" of " + base::IntToWide(count_),
                          static_cast<int64_t>(page), static_cast<int64_t>(count_));
    return shown_->window.Pump();
}

class KeptContent::Snapshots {
  public:
    explicit Snapshots(PageList list) : pages(std::move(list)), document_(ActiveDocument()) {
        for (const int32_t page : pages) handles_.push_back(tavro::pdfSnapshotPageContent(document_, page));
    }
    ~Snapshots() { Release(); }
    Snapshots(const Snapshots&) = delete;
    Snapshots& operator=(const Snapshots&) = delete;

    // Swaps the pages' content with the snapshots, for undo and redo alike. False when the user has stopped it,
    // which he cannot while what is half done is taken back.
    bool Exchange(bool canBeStopped) {
        // A single handle of 0 refuses the exchange before any page is touched.
        if (std::ranges::count(handles_, 0)) return false;
        std::vector<int32_t> others;
        PageSteps steps(u"Pages", pages.size());
        for (const int32_t page : pages) {
            if (!steps.Next() && canBeStopped) break;
            // The present content of all pages is kept before the first one is restored, so a stop
            // in this loop leaves the document as it was.
            others.push_back(tavro::pdfSnapshotPageContent(document_, page));
        }
        const bool isWhole = others.size() == pages.size();
        if (isWhole) {
            for (const int32_t handle : handles_) tavro::pdfRestorePageContent(document_, handle);
            handles_.swap(others);
        }
        // After a whole exchange these are the snapshots just restored, otherwise the ones taken
        // before the stop. Either way `handles_` keeps one for each page.
        for (const int32_t handle : others) tavro::pdfDeleteSnapshot(document_, handle);
        return isWhole;
    }

    const PageList pages;

  private:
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
    // Taken from the active document, like `document_`, so the object has to be made while its
    // document is the active one.
    const std::weak_ptr<int> documentLife_ = LifeOfActiveDocument();
    std::vector<int32_t> handles_;
};

KeptContent::KeptContent(PageList pages) : snapshots_(std::make_shared<Snapshots>(std::move(pages))) {}

void KeptContent::PutBack() const {
    // Since this is an exchange, a second call would bring the failed change back.
    snapshots_->Exchange(false);
}

void KeptContent::PushUndo(const std::u16string& label, uint64_t series, std::function<bool()> exchange) const {
    // The step shares ownership of the snapshots and can outlive this object. One function serves
    // both directions, because each exchange leaves the opposite state behind; `more` runs only
    // after the content was swapped.
    const auto exchangeAll = [snapshots = snapshots_, more = std::move(exchange)] {
        return snapshots->Exchange(true) && (!more || more());
    };
    const int32_t page = snapshots_->pages.size() == 1 ? snapshots_->pages[0] : 0;
    rireriredor::PushUndo({.label = label, .undo = exchangeAll, .redo = exchangeAll, .page = page, .series = series});
}

PageDrawing::PageDrawing(tavro::Handle document, int32_t page)
    : document_(document), isOpen_(tavro::EditPage(document, page)) {
    if (!isOpen_) return;
    tavro::pdfSaveGraphicsState(document_);
    tavro::pdfUseShownCoords(document_);
}

PageDrawing::~PageDrawing() {
    if (!isOpen_) return;
    // The reverse of the constructor's order: the state is restored while the page is still open.
    tavro::pdfRestoreGraphicsState(document_);
    tavro::pdfCloseOpenPage(document_);
}

}  // namespace rireriredor::pages
