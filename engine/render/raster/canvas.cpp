/*
 * Notes drawing calls as marks, each cut to the reach of the ink in use and tied to that ink, and
 * paints them later in the order they came. At the end, or when the notes outgrow their limits, it
 * walks strips from top to bottom and gives each mark that meets a strip to a Painter. A group is
 * a canvas of its own that becomes a mark in its parent. Use has to come before the first mark.
 * Each strip is painted once, and downwards, because a mark gives up its content after its last
 * row.
 */
#include "engine/render/raster/canvas.h"

#include "engine/render/content/render_scratch.h"

namespace tavro {

namespace {

constexpr size_t kBlockMarks = 32;
constexpr size_t kFewNoteBytes = 1 << 20;
// Notes that a canvas and those that it is a group in may keep.
constexpr size_t kMaxKeptBytes = 32 << 20;

// A painted group as paint for the surface below.
class GroupSource : public PaintSource {
  public:
    explicit GroupSource(const Surface& group) : group_(group) {}
    void Row(int x, int y, int count, Pixel* pixels) const override {
        std::copy_n(group_.bitmap.At(x, y), count, pixels);
    }
    // False tells that no shape was kept. Otherwise a pixel's offset in the bitmap is also its
    // index in the shape.
    bool Shape(int x, int y, int count, uint8_t* shares) const override {
        if (group_.shape.empty()) return false;
        std::copy_n(group_.shape.data() + (group_.bitmap.At(x, y) - group_.bitmap.pixels.data()), count, shares);
        return true;
    }

  private:
    const Surface& group_;
};

// Rules and the cells of tables.
bool IsUprightRectangle(const PolygonList& shape) {
    // A closing point that repeats the first is allowed. p[0] and p[2] are opposite corners, so
    // the other two must be a and b, in either direction. For (0, 0), (4, 0), (4, 3), (0, 3), a is
    // (0, 3) and b is (4, 0).
    const std::vector<Point>& p = shape.points;
    if (shape.contours.size() != 1 || !(p.size() == 4 || (p.size() == 5 && p[4] == p[0]))) return false;
    const Point a{p[0].x, p[2].y}, b{p[2].x, p[0].y};
    return (p[1] == a && p[3] == b) || (p[1] == b && p[3] == a);
}

// How much of the first and the last pixel is covered by what lies between `low` and `high`.
EndShares CoveredEnds(int first, int end, double low, double high) {
    // From 2.25 to 4.5, pixel 2 gets 0.75 * 255 = 191 and pixel 4 gets 128. A pixel wholly inside
    // gets 255.
    const auto share = [&](double pixel) {
        return static_cast<uint8_t>(std::max(std::min(pixel + 1, high) - std::max(pixel, low), 0.0) * 255 + 0.5);
    };
    return {share(first), share(end - 1)};
}

}  // namespace

Canvas::Canvas(const IntRect& box, Pixel ground, RenderScratch& scratch, const std::atomic<bool>* cancel)
    : box_(box.IsEmpty() ? IntRect() : box),
      ground_(ground),
      scratch_(scratch),
      cancel_(cancel),
      group_{.isIsolated = true} {}

Canvas::Canvas(Canvas& parent, const IntRect& box, Group group)
    : box_(box.Intersected(parent.box_)),
      ground_(0),
      scratch_(parent.scratch_),
      cancel_(parent.cancel_),
      parent_(&parent),
      group_(group),
      keepsShape_(parent.IsKnockout() || parent.keepsShape_) {}

Canvas::~Canvas() = default;

// ---- Noting

void Canvas::Use(Ink ink) {
    static const Ink kNone;
    const Ink& last = inks_.empty() ? kNone : inks_.back().ink;
    if (!inks_.empty() && ink == last) return;
    const std::shared_ptr<const Mask>& softMask = ink.compositing.softMask;
    // Only what differs from the last ink is counted. This has to come before the pop below, as
    // `last` refers into inks_.
    size_t bytes = 0;
    if (ink.source && ink.source != last.source) bytes += ink.source->Bytes();
    if (softMask && softMask != last.compositing.softMask) bytes += softMask->shares.size();
    if (ink.clip.mask && ink.clip.mask != last.clip.mask) bytes += ink.clip.mask->Bytes();
    if (!inks_.empty() && inks_.back().marksLeft == 0) inks_.pop_back();  // never used
    reach_ = ink.clip.box.Intersected(box_);
    inks_.push_back({std::move(ink), 0});
    noteBytes_ += sizeof(UsedInk);
    keptBytes_ += bytes;
}

void Canvas::Fill(const PolygonList& shape, FillRule rule) {
    // The bounds stay uncut, so that an edge beyond the box gives full shares where the box ends.
    const Rect bounds = shape.Bounds();
    const IntRect box = Reached(IntRect::Around(bounds));
    if (box.IsEmpty()) return;
    if (IsUprightRectangle(shape)) {
        return Add({box, 0,
                    AreaMark{CoveredEnds(box.x0, box.x1, bounds.x0, bounds.x1),
                             CoveredEnds(box.y0, box.y1, bounds.y0, bounds.y1)}},
                   0);
    }
    const size_t first = outlines_.chains.size(), bytesBefore = outlines_.Bytes();
    AppendOutline(shape, box, outlines_);
    const ShapeMark mark{static_cast<uint32_t>(first), static_cast<uint32_t>(outlines_.chains.size() - first), rule};
    Add({box, 0, mark}, outlines_.Bytes() - bytesBefore);
}

void Canvas::FillArea(const IntRect& area) {
    Add({Reached(area), 0, AreaMark{}}, 0);
}

void Canvas::Stamp(const GlyphBitmap& glyph, int x, int y, const std::shared_ptr<const void>& owner) {
    if (glyphOwners_.empty() || glyphOwners_.back() != owner) glyphOwners_.push_back(owner);
    keptBytes_ += glyph.coverage.size();
    Add({Reached({x + glyph.box.x0, y + glyph.box.y0, x + glyph.box.x1, y + glyph.box.y1}), 0, GlyphMark{&glyph, x, y}},
        0);
}

void Canvas::Place(std::unique_ptr<Canvas> group) {
    // Notes that a settled group still has are painted now, since PaintGroup takes its pixels as
    // they are.
    if (group->settled_) {
        group->Settle();
        keptBytes_ += group->box_.PixelCount() * sizeof(Pixel);
    }
    keptBytes_ += group->keptBytes_;
    const IntRect box = Reached(group->marked_);
    const size_t noteBytes = sizeof(Canvas) + group->noteBytes_;
    Add({box, 0, GroupMark{std::move(group)}}, noteBytes);
}

void Canvas::Add(Mark mark, size_t noteBytes) {
    if (mark.box.IsEmpty()) return;
    mark.ink = static_cast<uint32_t>(inks_.size() - 1);
    ++inks_.back().marksLeft;
    // Block n is for the marks 32n to 32n + 31; PaintStrip finds them by that.
    if (marks_.size() % kBlockMarks == 0) blocks_.emplace_back();
    blocks_.back() = blocks_.back().United(mark.box);
    marked_ = marked_.United(mark.box);
    marks_.push_back(std::move(mark));
    noteBytes_ += sizeof(Mark) + noteBytes;

    // A group's parents keep their notes while it is drawn, so the whole chain counts.
    size_t kept = 0;
    for (const Canvas* canvas = this; canvas; canvas = canvas->parent_) kept += canvas->keptBytes_;
    // Above 1 MiB, notes pay only while there are no pixels yet and they take less than half of
    // what those would: at 4 bytes a pixel, 2000 by 3000 pixels allow 12,000,000 bytes.
    const bool isWorthIt =
        noteBytes_ < kFewNoteBytes || (!settled_ && noteBytes_ < box_.PixelCount() * sizeof(Pixel) / 2);
    if (!isWorthIt || (kept > kMaxKeptBytes && marks_.size() > 1)) Settle();
}

// ---- Painting

void Canvas::Settle() {
    // A non-isolated group blends with the parent's pixels, so these must exist and be up to date
    // first. A later call paints on over the same pixels.
    if (!group_.isIsolated) parent_->Settle();
    if (!settled_) Prepare(settled_.emplace(), box_, group_.isIsolated ? nullptr : &*parent_->settled_);
    for (IntRect strip = FirstStrip(marked_); !strip.IsEmpty(); strip = NextStrip(strip, marked_))
        PaintStrip(*settled_, strip);
    ForgetMarks();
}

void Canvas::Prepare(Surface& surface, const IntRect& area, const Surface* below) const {
    surface.bitmap.Reset(area, ground_);
    // In a knockout group every object stands on what that group started from.
    surface.backdrop = group_.isIsolated ? nullptr : below->isKnockout ? below->backdrop : below;
    surface.isKnockout = group_.isKnockout;
    surface.shape.assign(keepsShape_ ? area.PixelCount() : 0, 0);
}

void Canvas::PaintStrip(Surface& surface, const IntRect& strip) {
    for (size_t block = 0; block < blocks_.size(); ++block) {
        if (blocks_[block].Intersected(strip).IsEmpty()) continue;
        for (size_t i = block * kBlockMarks; i < std::min(marks_.size(), (block + 1) * kBlockMarks); ++i) {
            const IntRect area = marks_[i].box.Intersected(strip);
            if (!area.IsEmpty() && !IsCancelled()) PaintMark(marks_[i], area, surface);
        }
    }
}

void Canvas::PaintMark(Mark& mark, const IntRect& area, Surface& surface) {
    UsedInk& used = inks_[mark.ink];
    if (const auto* glyph = std::get_if<GlyphMark>(&mark.what)) {
        Painter(surface, used.ink).Glyph(*glyph->glyph, glyph->x, glyph->y, area);
    } else if (const auto* shape = std::get_if<ShapeMark>(&mark.what)) {
        Painter painter(surface, used.ink);
        scratch_.rasterizer.Begin(area, outlines_, std::span(outlines_.chains).subspan(shape->first, shape->count),
                                  mark.box);
        scratch_.rasterizer.Finish(shape->rule,
                                   [&](int y, int x0, int x1, uint32_t coverage) { painter.Run(y, x0, x1, coverage); });
    } else if (const auto* group = std::get_if<GroupMark>(&mark.what)) {
        PaintGroup(*group->canvas, area, surface, used.ink);
    } else {
        // A soft end counts only in the strip that holds it: of rows 10 to 20, a strip that ends
        // at 16 gets the first share in row 10 and 255 in row 15.
        const AreaMark& ends = std::get<AreaMark>(mark.what);
        Painter(surface, used.ink)
            .Area(area, ends.columns.Of(mark.box.x0, mark.box.x1, area.x0, area.x1),
                  ends.rows.Of(mark.box.y0, mark.box.y1, area.y0, area.y1));
    }
    if (area.y1 < mark.box.y1) return;
    // What has served goes at once, so that the next picture finds its memory. The ink in use may get more marks.
    mark.what = AreaMark{};
    if (--used.marksLeft == 0 && &used != &inks_.back()) used.ink.source = nullptr;
}

void Canvas::PaintGroup(Canvas& group, const IntRect& area, Surface& surface, const Ink& ink) {
    const auto composite = [&](const Surface& painted) {
        const GroupSource source(painted);
        Painter(surface, ink, &source).Area(area);
    };
    if (group.settled_) return composite(*group.settled_);
    // The strip holds just `area`. `surface` already has the earlier marks there, which is what a
    // non-isolated group blends with. Each level of nesting takes a strip of its own.
    Surface strip = scratch_.TakeStrip();
    group.Prepare(strip, area, &surface);
    group.PaintStrip(strip, area);
    composite(strip);
    scratch_.ReturnStrip(std::move(strip));
}

void Canvas::ForgetMarks() {
    marks_.clear();
    blocks_.clear();
    outlines_.Clear();
    glyphOwners_.clear();
    // The ink in use stays, now at index 0, because reach_ and the next marks depend on it.
    // marked_ stays too, since it also tells of marks already painted.
    if (!inks_.empty()) inks_.erase(inks_.begin(), inks_.end() - 1);
    noteBytes_ = keptBytes_ = 0;
}

void Canvas::Finish(const std::function<void(const Bitmap&)>& sink) {
    if (settled_) {
        Settle();
        if (!IsCancelled()) sink(settled_->bitmap);
        return;
    }
    Surface surface = scratch_.TakeStrip();
    // The strips cover the whole box and not just the marks, so that the sink gets the ground as
    // well. With no surface below, this works for an isolated canvas only.
    for (IntRect strip = FirstStrip(box_); !strip.IsEmpty(); strip = NextStrip(strip, box_)) {
        Prepare(surface, strip, nullptr);
        PaintStrip(surface, strip);
        // A strip that may lack marks is not passed on, but its memory still goes back.
        if (IsCancelled()) break;
        sink(surface.bitmap);
    }
    scratch_.ReturnStrip(std::move(surface));
}

void Canvas::Finish(Bitmap& result, const IntRect& part) {
    if (!settled_) {
        // The caller's bitmap lends its memory. Strips follow marked_ and not `part`, so a mark
        // outside `part` would be painted outside the bitmap.
        settled_.emplace().bitmap = std::move(result);
        Prepare(*settled_, part, nullptr);
    }
    Settle();
    result = std::move(settled_->bitmap);
}

}  // namespace tavro
