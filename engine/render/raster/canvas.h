#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <variant>
#include <vector>

#include "engine/render/raster/painter.h"

namespace tavro {

class RenderScratch;

// What content is drawn on: a page, a transparency group, a pattern's cell.
//
// Getting and clearing the memory for all pixels of a page takes longer than painting them. So a canvas only notes its
// marks, and paints them in the end strip by strip into memory that stays in the processor's cache, with the groups
// among them. Only when the notes grow too many does it get all its pixels and paint what it has so far.
class Canvas {
  public:
    struct Group {
        bool isIsolated = false, isKnockout = false;
    };

    // Painting stops soon after `cancel`, which may be null, has become true.
    Canvas(const IntRect& box, Pixel ground, RenderScratch& scratch, const std::atomic<bool>* cancel = nullptr);
    // A transparency group within the parent's box. The parent gets no other marks until it has been placed there.
    Canvas(Canvas& parent, const IntRect& box, Group group);
    ~Canvas();

    const IntRect& Box() const { return box_; }
    const IntRect& Marked() const { return marked_; }  // around all its marks
    bool IsKnockout() const { return group_.isKnockout; }

    // Sets the ink for the marks that follow. Neither its source nor its masks may change any more.
    void Use(Ink ink);
    void Fill(const PolygonList& shape, FillRule rule);
    void FillArea(const IntRect& area);
    // A glyph with its origin at (x, y). `owner` keeps it alive.
    void Stamp(const GlyphBitmap& glyph, int x, int y, const std::shared_ptr<const void>& owner);
    // A finished group. Its pixels take the place of the ink's colour.
    void Place(std::unique_ptr<Canvas> group);

    // Both functions end the drawing: the pixels come as strips from the top, each good for the time of the call, or
    // all in one.
    void Finish(const std::function<void(const Bitmap& strip)>& sink);
    void Finish(Bitmap& result) { Finish(result, box_); }  // uses its memory again
    // Ends the drawing for a part that holds all marks; the result may be larger.
    void Finish(Bitmap& result, const IntRect& part);

  private:
    struct AreaMark {
        EndShares columns, rows;
    };
    struct ShapeMark {
        uint32_t first, count;  // chains of outlines_
        FillRule rule;
    };
    struct GlyphMark {
        const GlyphBitmap* glyph;
        int x, y;
    };
    struct GroupMark {
        std::unique_ptr<Canvas> canvas;
    };
    struct Mark {
        IntRect box;
        uint32_t ink;
        std::variant<AreaMark, ShapeMark, GlyphMark, GroupMark> what;
    };
    struct UsedInk {
        Ink ink;
        size_t marksLeft;  // to be painted
    };

    IntRect Reached(const IntRect& box) const { return box.Intersected(reach_); }
    void Add(Mark mark, size_t noteBytes);
    void Settle();
    void Prepare(Surface& surface, const IntRect& area, const Surface* below) const;
    void PaintStrip(Surface& surface, const IntRect& strip);
    void PaintMark(Mark& mark, const IntRect& area, Surface& surface);
    void PaintGroup(Canvas& group, const IntRect& area, Surface& surface, const Ink& ink);
    void ForgetMarks();
    bool IsCancelled() const { return cancel_ && cancel_->load(std::memory_order_relaxed); }

    const IntRect box_;
    const Pixel ground_;
    RenderScratch& scratch_;
    const std::atomic<bool>* const cancel_;
    Canvas* const parent_ = nullptr;
    const Group group_;
    const bool keepsShape_ = false;

    std::vector<Mark> marks_;
    std::vector<IntRect> blocks_;  // around each few of them: marks that follow each other lie close together
    std::vector<UsedInk> inks_;    // the last one is in use
    IntRect reach_;                // of that one
    Outline outlines_;
    std::vector<std::shared_ptr<const void>> glyphOwners_;
    IntRect marked_;
    size_t noteBytes_ = 0;            // of the lists
    size_t keptBytes_ = 0;            // of the pictures and masks that they keep alive
    std::optional<Surface> settled_;  // what lies under the marks, once the canvas has all its pixels
};

}  // namespace tavro
