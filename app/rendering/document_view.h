#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "app/rendering/layout_mode.h"
#include "app/rendering/page_mapping.h"
#include "app/rendering/page_store.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"
#include "platform/base/geometry.h"
#include "platform/base/memory.h"

namespace rireriredor {

struct FramePlace;

// Pages side by side; 0 for none.
struct LayoutRow {
    int32_t scrollTop = 0;  // the scroll position at which the row begins
    int32_t top = 0, height = 0;
    int32_t extent = 0;  // with its gaps
    int32_t leftPage = 0, rightPage = 0;
};

struct ComposedFrame {
    const uint8_t* pixels = nullptr;  // blue, green, red; rows from the top
    int32_t width = 0, height = 0, stride = 0;
    int32_t pagesDrawn = 0, pagesExact = 0, pagesPlaceholder = 0, pagesMissing = 0;
};

// How the pages of a document lie in a view, and the picture of what one sees of them. Positions in the frame are
// pixels from its top left corner. The caller keeps the vertical scroll position. Used by the thread of the window.
class DocumentView {
  public:
    // Reads the sizes of the pages; from then on the view asks the engine nothing, so it never waits for a document
    // that is in use. False for a document without pages and for a frame that is too large.
    bool Init(tavro::Handle pageCache, PageStore* store, int32_t pageCount, int32_t width, int32_t height,
              uint32_t background);
    void ReadPages(tavro::Handle document, int32_t pageCount);  // again, after an edit
    void SetStore(PageStore* store) { store_ = store; }         // before the old one goes
    PageStore* Store() const { return store_; }
    // Makes this a further view of the other view's pages, in the same layout. Called in place of Init.
    void Follow(const DocumentView& main);
    void SetBackground(uint32_t background);
    bool SetFrameSize(int32_t width, int32_t height);
    // Pages lie in the middle of this width instead of the frame's: a panel that comes and goes beside them leaves them
    // where they are. 0: of the frame.
    void SetStage(int32_t width);
    void SetLayoutMode(LayoutMode mode);
    void SetReverse(bool reverse);      // the last page first
    void SetCurrentPage(int32_t page);  // shown when pages are shown singly
    int32_t SetScrollX(int32_t x);      // as far as it can go

    LayoutMode Mode() const { return mode_; }
    bool Reverse() const { return reverse_; }
    int32_t CurrentPage() const { return currentPage_; }
    int32_t PageCount() const { return pageCount_; }
    int32_t ScrollX() const { return scrollX_; }
    int32_t ScrollXMax() const { return scrollXMax_; }
    int32_t ScrollMax() const;
    int32_t FrameWidth() const { return frameWidth_; }
    int32_t FrameHeight() const { return frameHeight_; }

    // Lays the pages out. Compose does so by itself when zoom or rotation are new.
    void Relayout(int32_t rotation, float zoom);
    // Puts together what is there; never waits for a page. With `dirty` only that part is drawn, when nothing else has
    // changed. The pixels hold until the next call.
    bool Compose(int32_t scroll, float zoom, int32_t rotation, ComposedFrame* frame, const RECT* dirty = nullptr);
    // Tells the store what is to be seen, so that it renders that first. Compose does so too.
    void ReportVisiblePages(int32_t scroll);
    void ReportNothingVisible();  // of a further view that goes
    void InvertRect(const RECT& rect);
    void TintRect(const RECT& rect, uint8_t red, uint8_t green, uint8_t blue);
    // Tints what lies within four corners, one beside the next.
    void TintQuad(std::span<const POINT, 4> corners, uint8_t red, uint8_t green, uint8_t blue);

    // What stands where, in the layout of the last Compose.
    int32_t RowAt(int32_t scroll) const;    // -1 for none
    int32_t ViewTop(int32_t scroll) const;  // what lies at the top edge of the frame
    int32_t PageAt(int32_t scroll) const;
    bool Geometry(int32_t page, tavro::PageGeometry* geometry) const;
    bool PageRect(int32_t page, int32_t scroll, RECT* rect) const;
    bool PageSizePx(int32_t page, int32_t* width, int32_t* height) const;
    bool PageScrollTarget(int32_t page, int32_t* scroll) const;
    // The nearest position at which the page's row is shown, where rows are shown one at a time.
    int32_t ScrollInRowOf(int32_t page, int32_t scroll) const;
    // What Page Down and Page Up scroll by. Pages that fit into the frame come whole; of longer ones a few lines stay
    // in sight, since one of them may be cut.
    int32_t ScreenStep(int32_t scroll, bool down) const;
    void VisiblePages(int32_t scroll, std::vector<int32_t>* pages) const;
    bool GetRow(int32_t index, LayoutRow* row) const;
    // The page under a point of the frame; 0 for none.
    int32_t PageAtPoint(int32_t x, int32_t y, int32_t scroll) const;

    // Leads between the frame and a page's user space.
    std::optional<PageMapping> Mapping(int32_t page, int32_t scroll) const;
    bool ViewToPage(int32_t page, double x, double y, int32_t scroll, float* pageX, float* pageY) const;
    bool PageToView(int32_t page, const tavro::Rect& user, int32_t scroll, RECT* rect) const;

  private:
    struct Page {
        tavro::PageGeometry geometry;
        bool exists = false;
        int32_t left = 0, top = 0, width = 0, height = 0;
        int32_t row = -1;
        int32_t scrollTarget = 0;
    };
    // What the frame shows; a partial repaint needs the same.
    struct FrameKey {
        int32_t scroll, scrollX, rotation, currentPage;
        float zoom;
        friend bool operator==(const FrameKey&, const FrameKey&) = default;
    };

    const Page* PageOf(int32_t page) const;
    void BuildRows();
    void PlaceRow(LayoutRow& row);
    void DropLayout();
    void DrawPage(int32_t page, int32_t scroll, const RECT& clip, ComposedFrame& counts);
    bool TilesCover(const FramePlace& place, const RECT& clip) const;

    PageStore* store_ = nullptr;
    bool isFurther_ = false;
    int32_t pageCount_ = 0;
    int32_t frameWidth_ = 0, frameHeight_ = 0, stride_ = 0, stageWidth_ = 0;
    uint32_t background_ = 0x808080;
    base::BlockVector<uint8_t> frame_;
    std::optional<FrameKey> composed_;

    LayoutMode mode_ = LayoutMode::Continuous;
    bool reverse_ = false;
    int32_t currentPage_ = 1;
    int32_t gap_ = 8;
    int32_t scrollX_ = 0, scrollXMax_ = 0, scrollMax_ = 0;
    int32_t rotation_ = -1;
    float zoom_ = -1;
    std::vector<Page> pages_;
    std::vector<LayoutRow> rows_;
    std::vector<PageBitmapLookup> tiles_;  // scratch
    std::vector<VisiblePage> visible_;     // scratch
};

}  // namespace rireriredor
