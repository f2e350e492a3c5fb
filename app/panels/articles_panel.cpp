/*
 * Lists the article threads of the active document and steps through the beads of one thread as
 * its row is activated. Threads() reads the listing once and keeps it until ForgetThreads() drops
 * it together with the reading position. Fill() makes one row per thread in the same order, so a
 * row number serves as the thread index in ShowNextBead().
 */
#include "app/panels/articles_panel.h"

#include "app/shell/package.h"
#include "platform/base/numbers.h"

namespace rireriredor::panels {
namespace {

constexpr int kRoomAboveBead = 24;

std::u16string BeadSummary(const std::vector<tavro::TArticleListing::Bead>& beads) {
    if (beads.empty()) return u"no beads";
    const std::u16string count = base::IntToWide(beads.size()) + (beads.size() == 1 ? u" bead" : u" beads");
    return beads[0].page > 0 ? count + u", from page " + base::IntToWide(static_cast<size_t>(beads[0].page)) : count;
}

}  // namespace

ArticlesPanel::ArticlesPanel() : NavigationPanel({{u"Article"}, {u"Beads"}}) {
    list_.onActivate = [this](int row) { ShowNextBead(static_cast<size_t>(row)); };
}

const std::vector<tavro::TArticleListing>& ArticlesPanel::Threads() {
    if (!threads_) threads_ = tavro::pdfListImportArticles(ActiveDocument());
    return *threads_;
}

void ArticlesPanel::ForgetThreads() {
    threads_.reset();
    activatedThread_.reset();
}

void ArticlesPanel::Fill() {
    std::vector<PanelRow> rows;
    for (const auto& [title, beads] : Threads()) {
        rows.push_back(
            {title.empty() ? u"Untitled article " + base::IntToWide(rows.size() + 1) : title, BeadSummary(beads)});
    }
    if (rows.empty())
        rows.push_back({u"Articles", HasDocument() ? u"This document has no articles." : u"No document is open."});
    ShowRows(std::move(rows));
}

void ArticlesPanel::ShowNextBead(size_t thread) {
    if (thread >= Threads().size() || Threads()[thread].beads.empty()) return;
    const auto& beads = Threads()[thread].beads;
    // With three beads, repeated activation gives 0, 1, 2, 0; turning to another thread starts at
    // its bead 0.
    activatedBead_ = activatedThread_ == thread ? (activatedBead_ + 1) % beads.size() : 0;
    activatedThread_ = thread;
    const auto [page, box] = beads[activatedBead_];
    // The position has already moved on, so a bead without a page is passed at the next
    // activation.
    if (page < 1) return;
    GoToPage(page);
    RECT shown;
    // A bead whose top is at 300 scrolls by 276 and ends up 24 below the upper edge.
    if (PageToClientRect(page, box, shown) && (shown.top < 0 || shown.top > kRoomAboveBead)) {
        ScrollToY(ScrollY() + shown.top - kRoomAboveBead);
    }
}

}  // namespace rireriredor::panels
