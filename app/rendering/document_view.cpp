#include "app/rendering/document_view.h"

#include <algorithm>
#include <utility>

#include "engine/api/render.h"

namespace rireriredor {

namespace {

constexpr int32_t kMargin = 14;  // beside the pages, and between two that lie side by side
constexpr int32_t kLargestSide = 200000;
constexpr int32_t kPartKept = 12;  // this part of the frame
// Positions are 32-bit numbers. What would lie beyond the end is piled up there, and can be reached at a smaller zoom.
constexpr int32_t kLargestPage = 1 << 28, kLongestLayout = 1 << 30;

// The room above and below a row that is shown alone. What fits into the frame has nothing to scroll, so there the gap
// gives way.
int32_t RoomAround(int32_t height, int32_t frame, int32_t gap) {
    return height > frame ? gap : std::min(gap, (frame - height) / 2);
}

}  // namespace

bool DocumentView::Init(tavro::Handle pageCache, PageStore* store, int32_t pageCount, int32_t width, int32_t height,
                        uint32_t background) {
    if (!pageCache || !store || pageCount <= 0) return false;
    store_ = store;
    background_ = background;
    if (const int32_t margin = tavro::PageCacheGetPageOffset(pageCache, 1, 1); margin > 0) gap_ = margin;
    ReadPages(tavro::PageCacheDocument(pageCache), pageCount);
    return SetFrameSize(width, height);
}

void DocumentView::ReadPages(tavro::Handle document, int32_t pageCount) {
    pageCount_ = pageCount;
    SetCurrentPage(currentPage_);
    pages_.assign(static_cast<size_t>(pageCount), {});
    int32_t number = 0;
    for (Page& page : pages_) page.exists = tavro::GetPageGeometry(document, ++number, &page.geometry) != 0;
    DropLayout();
}

void DocumentView::Follow(const DocumentView& main) {
    isFurther_ = true;
    store_ = main.store_;
    pageCount_ = main.pageCount_;
    pages_ = main.pages_;
    mode_ = main.mode_;
    reverse_ = main.reverse_;
    gap_ = main.gap_;
    DropLayout();
}

void DocumentView::SetBackground(uint32_t background) {
    if (std::exchange(background_, background) != background) composed_.reset();
}

bool DocumentView::SetFrameSize(int32_t width, int32_t height) {
    if (width < 1 || width > kLargestSide || height < 1 || height > kLargestSide) return false;
    frameWidth_ = width;
    frameHeight_ = height;
    stride_ = (width * 3 + 3) / 4 * 4;
    frame_.resize(static_cast<size_t>(stride_) * static_cast<size_t>(height));
    DropLayout();
    return true;
}

void DocumentView::SetStage(int32_t width) {
    if (std::exchange(stageWidth_, width) != width) DropLayout();
}

void DocumentView::SetLayoutMode(LayoutMode mode) {
    if (std::exchange(mode_, mode) != mode) DropLayout();
}

void DocumentView::SetReverse(bool reverse) {
    if (std::exchange(reverse_, reverse) != reverse) DropLayout();
}

void DocumentView::SetCurrentPage(int32_t page) {
    currentPage_ = std::clamp(page, 1, std::max(pageCount_, 1));
}

int32_t DocumentView::SetScrollX(int32_t x) {
    return scrollX_ = std::max(0, std::min(x, scrollXMax_));
}

int32_t DocumentView::ScrollMax() const {
    if (mode_ != LayoutMode::SinglePage) return scrollMax_;
    const Page* page = PageOf(currentPage_);
    return page ? std::max(0, page->height + 2 * RoomAround(page->height, frameHeight_, gap_) - frameHeight_) : 0;
}

void DocumentView::DropLayout() {
    zoom_ = -1;
    rows_.clear();
    composed_.reset();
}

// ---- Layout

void DocumentView::Relayout(int32_t rotation, float zoom) {
    rotation = NormalizeRotation(rotation);
    if (!(zoom > 0)) zoom = 1;
    for (Page& page : pages_) {
        if (!page.exists) continue;
        page.width = std::min(tavro::PagePixels(page.geometry.Width(), zoom), kLargestPage);
        page.height = std::min(tavro::PagePixels(page.geometry.Height(), zoom), kLargestPage);
        if (rotation % 180) std::swap(page.width, page.height);
    }
    BuildRows();
    rotation_ = rotation;
    zoom_ = zoom;
    composed_.reset();
    scrollX_ = std::min(scrollX_, scrollXMax_);
}

void DocumentView::BuildRows() {
    std::vector<int32_t> order(pages_.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = static_cast<int32_t>(i) + 1;
    if (reverse_) std::reverse(order.begin(), order.end());

    rows_.clear();
    scrollXMax_ = 0;
    int32_t y = ShowsOneSpread(mode_) ? 0 : gap_;
    for (size_t i = 0; i < order.size();) {
        LayoutRow row;
        const bool isCover = i == 0 && HasCover(mode_);
        if (!isCover) row.leftPage = order[i++];
        if (HasTwoPagesInARow(mode_) && i < order.size()) row.rightPage = order[i++];

        // The right page lies a pixel lower, so that a scroll position tells the two apart.
        const Page *left = PageOf(row.leftPage), *right = PageOf(row.rightPage);
        row.height = std::max(left ? left->height : 0, right ? right->height + (left ? 1 : 0) : 0);
        const int32_t around = RoomAround(row.height, frameHeight_, gap_);
        row.scrollTop = mode_ == LayoutMode::SinglePage ? around : y;
        row.top = row.scrollTop + (ShowsOneSpread(mode_) ? around : 0);
        row.extent = row.height + (ShowsOneSpread(mode_) ? 2 * around : gap_);
        y = std::min(y + row.extent, kLongestLayout);
        PlaceRow(row);
        rows_.push_back(row);
    }
    scrollMax_ = std::max(0, y - frameHeight_);
    if (ShowsOneSpread(mode_) && !rows_.empty()) {
        scrollMax_ = rows_.back().scrollTop + std::max(0, rows_.back().extent - frameHeight_);
    }
}

void DocumentView::PlaceRow(LayoutRow& row) {
    Page* left = row.leftPage ? &pages_[static_cast<size_t>(row.leftPage) - 1] : nullptr;
    Page* right = row.rightPage ? &pages_[static_cast<size_t>(row.rightPage) - 1] : nullptr;
    // A page that stands alone keeps the place for its neighbour.
    const int32_t leftWidth = left ? left->width : right->width;
    const int32_t rightWidth = !HasTwoPagesInARow(mode_) ? 0 : kMargin + (right ? right->width : left->width);
    const int32_t stage = stageWidth_ > 0 ? stageWidth_ : frameWidth_;
    const int32_t margin = std::max(kMargin, (stage - leftWidth - rightWidth) / 2);
    scrollXMax_ = std::max(scrollXMax_, margin + leftWidth + rightWidth + kMargin - frameWidth_);

    const auto place = [&](Page& page, int32_t x, int32_t down) {
        page.left = x;
        page.top = row.top + down;
        page.row = static_cast<int32_t>(rows_.size());
        page.scrollTarget = row.scrollTop + down;
    };
    if (left) place(*left, margin, 0);
    if (right) place(*right, margin + leftWidth + kMargin, left ? 1 : 0);
}

const DocumentView::Page* DocumentView::PageOf(int32_t page) const {
    if (page < 1 || static_cast<size_t>(page) > pages_.size()) return nullptr;
    const Page& found = pages_[static_cast<size_t>(page) - 1];
    return found.width > 0 && found.height > 0 ? &found : nullptr;
}

// ---- What stands where

int32_t DocumentView::RowAt(int32_t scroll) const {
    if (rows_.empty()) return -1;
    if (mode_ == LayoutMode::SinglePage) {
        return currentPage_ <= static_cast<int32_t>(pages_.size()) ? pages_[static_cast<size_t>(currentPage_) - 1].row
                                                                   : -1;
    }
    const auto after = std::upper_bound(rows_.begin(), rows_.end(), scroll, [](int32_t position, const LayoutRow& row) {
        return position < row.scrollTop;
    });
    return std::max(0, static_cast<int32_t>(after - rows_.begin()) - 1);
}

int32_t DocumentView::ViewTop(int32_t scroll) const {
    const int32_t row = ShowsOneSpread(mode_) ? RowAt(scroll) : -1;
    if (row < 0) return scroll;
    const LayoutRow& r = rows_[static_cast<size_t>(row)];
    return r.scrollTop + std::min(std::max(0, r.extent - frameHeight_), std::max(0, scroll - r.scrollTop));
}

int32_t DocumentView::PageAt(int32_t scroll) const {
    if (mode_ == LayoutMode::SinglePage) return currentPage_;
    const int32_t index = RowAt(scroll);
    if (index < 0) return 1;
    const LayoutRow& row = rows_[static_cast<size_t>(index)];
    if (!row.leftPage) return row.rightPage;
    const bool isRight = row.rightPage && scroll == pages_[static_cast<size_t>(row.rightPage) - 1].scrollTarget;
    return isRight ? row.rightPage : row.leftPage;
}

bool DocumentView::Geometry(int32_t page, tavro::PageGeometry* geometry) const {
    if (page < 1 || page > pageCount_ || !pages_[static_cast<size_t>(page) - 1].exists) return false;
    *geometry = pages_[static_cast<size_t>(page) - 1].geometry;
    return true;
}

bool DocumentView::PageRect(int32_t page, int32_t scroll, RECT* rect) const {
    const Page* found = PageOf(page);
    if (!found) return false;
    const int32_t x = found->left - scrollX_, y = found->top - ViewTop(scroll);
    if (rect) *rect = {x, y, x + found->width, y + found->height};
    return true;
}

bool DocumentView::PageSizePx(int32_t page, int32_t* width, int32_t* height) const {
    const Page* found = PageOf(page);
    if (found && width) *width = found->width;
    if (found && height) *height = found->height;
    return found;
}

bool DocumentView::PageScrollTarget(int32_t page, int32_t* scroll) const {
    if (page < 1 || static_cast<size_t>(page) > pages_.size()) return false;
    if (scroll) *scroll = pages_[static_cast<size_t>(page) - 1].scrollTarget;
    return true;
}

int32_t DocumentView::ScrollInRowOf(int32_t page, int32_t scroll) const {
    const Page* found = PageOf(page);
    if (ShowsOneSpread(mode_) && found && found->row >= 0) {
        const LayoutRow& row = rows_[static_cast<size_t>(found->row)];
        scroll = std::clamp(scroll, row.scrollTop, row.scrollTop + std::max(0, row.extent - frameHeight_));
    }
    return std::clamp(scroll, 0, ScrollMax());
}

int32_t DocumentView::ScreenStep(int32_t scroll, bool down) const {
    const int32_t kept = frameHeight_ / kPartKept, screen = frameHeight_ - kept;
    const int32_t index = !IsContinuous(mode_) ? -1 : RowAt(scroll);
    if (index < 0) return down ? screen : -screen;
    const auto fits = [&](const LayoutRow& row) { return row.height <= frameHeight_; };
    const auto end = [](const LayoutRow& row) { return row.top + row.height; };
    const auto margin = [&](const LayoutRow& row) { return fits(row) ? kept : 0; };  // without it a page counts as seen
    auto row = rows_.begin() + index;
    if (down) {
        while (row != rows_.end() && end(*row) <= scroll + frameHeight_ + margin(*row)) ++row;
        return row != rows_.end() && fits(*row) && row->top > scroll ? row->scrollTop - scroll : screen;
    }
    if (row != rows_.begin() && row->top >= scroll - margin(*row)) --row;
    if (!fits(*row)) return -screen;
    const int32_t bottom = end(*row);
    while (row != rows_.begin() && bottom - (row - 1)->top <= frameHeight_) --row;
    return (row == rows_.begin() ? 0 : row->scrollTop) - scroll;
}

void DocumentView::VisiblePages(int32_t scroll, std::vector<int32_t>* pages) const {
    pages->clear();
    const int32_t first = RowAt(scroll), viewTop = ViewTop(scroll);
    if (first < 0) return;
    const bool isContinuous = IsContinuous(mode_);
    const size_t end = isContinuous ? rows_.size() : static_cast<size_t>(first) + 1;
    for (size_t i = static_cast<size_t>(first); i < end; ++i) {
        const LayoutRow& row = rows_[i];
        if (row.top - viewTop >= frameHeight_) break;
        if (row.top - viewTop + row.height <= 0) continue;
        if (row.leftPage) pages->push_back(row.leftPage);
        if (row.rightPage) pages->push_back(row.rightPage);
    }
}

bool DocumentView::GetRow(int32_t index, LayoutRow* row) const {
    if (index < 0 || static_cast<size_t>(index) >= rows_.size()) return false;
    *row = rows_[static_cast<size_t>(index)];
    return true;
}

int32_t DocumentView::PageAtPoint(int32_t x, int32_t y, int32_t scroll) const {
    std::vector<int32_t> pages;
    VisiblePages(scroll, &pages);
    for (int32_t page : pages) {
        RECT rect;
        if (PageRect(page, scroll, &rect) && x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom) {
            return page;
        }
    }
    return 0;
}

std::optional<PageMapping> DocumentView::Mapping(int32_t page, int32_t scroll) const {
    RECT rect;
    if (!PageRect(page, scroll, &rect)) return std::nullopt;
    return PageMapping(PageOf(page)->geometry, rotation_, rect);
}

bool DocumentView::ViewToPage(int32_t page, double x, double y, int32_t scroll, float* pageX, float* pageY) const {
    const std::optional<PageMapping> mapping = Mapping(page, scroll);
    if (!mapping) return false;
    const tavro::Point point = mapping->ToUser(tavro::Point{x, y});
    if (pageX) *pageX = static_cast<float>(point.x);
    if (pageY) *pageY = static_cast<float>(point.y);
    return true;
}

bool DocumentView::PageToView(int32_t page, const tavro::Rect& user, int32_t scroll, RECT* rect) const {
    const std::optional<PageMapping> mapping = Mapping(page, scroll);
    if (mapping && rect) *rect = mapping->ToView(user);
    return mapping.has_value();
}

}  // namespace rireriredor
