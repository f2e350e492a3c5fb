/*
 * Draws a part of a page twice, without and with some extra appearances, and answers questions
 * about them by comparing the two pictures pixel by pixel. SignedPage's constructor prepares what
 * both drawings share: content, layers, pixel matrix and the other annotations nearby;
 * AreasOfForms then says where to look and Draw renders there. Questions about an appearance by
 * itself go through DrawAlone instead, which puts it on a blank page and measures ink against its
 * commonest colour. Where a picture would be too large, IsSeen and Uncovers say yes, while
 * AreAlike, IsStroke, IsMarked, IsBlank and ShowsOnlyItsText say no.
 */
#include "engine/sign/reading/page_pictures.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <map>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/content/operators/cached_values.h"
#include "engine/content/operators/text_state.h"
#include "engine/content/reading/text_interpreter.h"
#include "engine/render/annotation_appearances.h"

namespace tavro {
namespace {

// Colours up to this distance apart count as the same: a pixel that differs by 8 is unchanged, one
// that differs by 9 is seen.
constexpr int kTraces = 8;
// In pixels, about 5800 by 5800. It bounds a single picture, and in ShowsOnlyItsText also the sum
// of the letter boxes gone through.
constexpr int64_t kLargestPicture = int64_t{32} << 20;
constexpr double kMargin = 40;  // points: as much as tells a rule from a dash

// Most empty fields draw nothing, or a frame.
bool CanHideThings(const ExtraForm& form) {
    constexpr double kThinStroke = 4;  // points
    const auto content = ParseContentOps(form.source.GetDecodedStream(form.form));
    // Goes by the operators alone, without drawing, so a yes means no more than that something may
    // be hidden. A change of matrix or graphics state counts too, since either can make a thin
    // stroke a broad one: a width of 1 under a scale of 10 covers 10 points.
    return std::ranges::any_of(content->ops, [](const PsrOp& op) {
        return (op.op >= PsrOperator::Fill && op.op <= PsrOperator::CloseFillStrokeEvenOdd) || ShowsText(op.op) ||
               op.op == PsrOperator::Shading || op.op == PsrOperator::XObject || op.op == PsrOperator::InlineImage ||
               op.op == PsrOperator::Concat || op.op == PsrOperator::ExtGState ||
               (op.op == PsrOperator::LineWidth && !op.operands.empty() && op.operands[0].Number() > kThinStroke);
    });
}

bool DrawsOnlyLetters(const ObjectSource& source, const IPtr<IPdfStreamObj>& form, const Rect& box) {
    const auto content = ParseContentOps(source.GetDecodedStream(form));
    return std::ranges::none_of(content->ops, [&](const PsrOp& op) {
        // A rectangle passes as a ground if it is at least half as wide as the box: in a box of
        // 100, a width of 50 or of -50 passes and 49 does not. Concat is refused below, as
        // operands after it would no longer be in the box's units.
        if (op.op == PsrOperator::Rectangle)
            return op.operands.size() != 4 || std::abs(op.operands[2].Number()) < box.Width() / 2;
        return op.op == PsrOperator::MoveTo || op.op == PsrOperator::Shading || op.op == PsrOperator::XObject ||
               op.op == PsrOperator::InlineImage || op.op == PsrOperator::Concat;
    });
}

// What else a form draws; null when that is nothing, or when its text may stand in other forms.
IPtr<IPdfStreamObj> WithoutText(const ObjectSource& source, const IPtr<IPdfStreamObj>& form) {
    // Copies the decoded content in stretches, from the end of one operator that shows text to the
    // start of the next, so that graphics state and paths between them stay as they were.
    const std::string content = source.GetDecodedStream(form);
    const auto parsed = ParseContentOps(content);
    std::string rest;
    size_t end = 0;
    bool draws = false;
    for (const PsrOp& op : parsed->ops) {
        if (op.op == PsrOperator::XObject) return nullptr;
        draws |= (op.op >= PsrOperator::Stroke && op.op <= PsrOperator::CloseFillStrokeEvenOdd) ||
                 op.op == PsrOperator::Shading || op.op == PsrOperator::InlineImage;
        if (!ShowsText(op.op)) continue;
        rest += content.substr(end, op.start - end);
        end = op.end;
    }
    // Without anything painted there is nothing to draw a second time, and the caller leaves out
    // its check for strokes.
    if (!draws) return nullptr;
    rest += content.substr(end);
    const IPtr<IPdfStreamObj> result = NewPdfStreamObj();
    // With the same box and matrix the remainder is drawn at the same size and place as the whole
    // form. Filter must not come along, since the data set below is already decoded.
    for (const char* key : {"BBox", "Matrix", "Resources"}) {
        if (form->Has(key)) result->Set(key, form->Get(key));
    }
    result->SetData(rest.data(), rest.size());
    return result;
}

bool IsOfWords(char16_t character) {
    // Setting this bit makes small letters of the ASCII capitals: 0x41 becomes 0x61. Accented
    // letters and other scripts are not counted, so the checks on width and ink pass them by.
    const int lower = character | 0x20;
    return (character >= u'0' && character <= u'9') || (lower >= 'a' && lower <= 'z');
}

// Some letters of a text can be so small, thin or pale beside the others that it reads as another one.
class Evenness {
  public:
    void AddSize(const TextRun& run) {
        // The lengths of the matrix's two axes, so that turned text measures the same as level
        // text. At font size 10, a matrix that halves the width gives 5 along and 10 up; squeezed
        // letters thus show in the widths alone.
        const double along = std::hypot(run.toPage.a, run.toPage.b), up = std::hypot(run.toPage.c, run.toPage.d);
        Add(heights_, run.fontSize * up);
        Add(widths_, run.fontSize * along);
    }
    void AddInk(int ink) { Add(inks_, ink); }
    bool IsGiven() const {
        // The smallest must have at least 0.4 of the largest: beside letters of 12 points, 5
        // passes and 4 does not. A range to which nothing was added passes as well, since its
        // least starts far above its most.
        constexpr double kLeast = 0.4;
        return std::ranges::all_of(std::array{heights_, widths_, inks_},
                                   [](const Range& range) { return range.least >= kLeast * range.most; });
    }

  private:
    struct Range {
        double least = 1e9, most = 0;
    };
    static void Add(Range& range, double value) { range = {std::min(range.least, value), std::max(range.most, value)}; }
    Range heights_, widths_, inks_;
};

// A stroke through a letter makes another one of it. Frames and the lines that one writes on keep clear of its middle.
bool CrossesLetter(const PixelMask& strokes, const PagePictures::Alone& drawn, const TextRun& run,
                   const CharExtent& extent) {
    constexpr double kLow = 0.1, kHigh = 0.7, kInset = 0.1;  // of the font's size
    // Keeps strokes at the letter's sides out of the count. At size 10, a letter 5 wide loses 1 on
    // either side; one only 2 wide loses a quarter, 0.5, so that half of it is always left to look
    // at.
    const double inset = std::min(kInset * run.fontSize, (extent.end - extent.start) / 4);
    const Point low = run.At(extent.start + inset, kLow * run.fontSize),
                high = run.At(extent.end - inset, kHigh * run.fontSize);
    const IntRect& box = drawn.picture.box;
    const IntRect middle =
        IntRect::Around(drawn.toPixels.Apply(Rect{low.x, low.y, high.x, high.y}.Normalised())).Intersected(box);
    size_t crossed = 0;
    for (int y = middle.y0; y < middle.y1; ++y) {
        // The mask counts from the corner of the picture, the rectangle from the origin of the
        // pixel space, hence the subtraction.
        for (int x = middle.x0; x < middle.x1; ++x) crossed += strokes.At(x - box.x0, y - box.y0);
    }
    return crossed > kFewPixels;
}

// A text can be put together out of letters that stand otherwise on the page, "19" for a 91, or lose its beginning.
class LetterOrder {
  public:
    // Keeps state from call to call, so it has to be asked once for each letter that is not blank,
    // in the order of the text, with one object for the whole appearance.
    bool Allows(const TextRun& run, size_t unit, const CharExtent& extent, bool isOutside) {
        const auto isPlain = [](char16_t character) { return character < 0x250; };  // and runs from the left
        const Point at = run.At(extent.start, 0), step{at.x - last_.x, at.y - last_.y};
        const double alongX = run.toPage.a, alongY = run.toPage.b, length = std::hypot(alongX, alongY);
        // The step from the last letter, split into its parts along and across the direction of
        // writing, so that it works for turned text too.
        const double size = run.fontSize * length, forward = (step.x * alongX + step.y * alongY) / length,
                     aside = std::abs(step.x * alongY - step.y * alongX) / length;
        const bool isSameLine = !isFirst_ && aside < size / 2;
        // Letters share a line if they are less than half a size apart across it, and there the
        // next may go back by less than a tenth, as kerning does. For "91" at size 10 with the 9
        // at x = 6 and the 1 at x = 0, the step is -6, beyond the -1 allowed, and the answer is
        // no.
        const bool isInOrder = !isSameLine || !isPlain(run.text[unit]) || !wasPlain_ || forward > -size / 10;
        // The text may run out of the box at its end, but its first letter has to be inside, and a
        // line that has left the box may not come back into it: otherwise letters would be missing
        // at the start or in the middle.
        const bool isBegun = !isFirst_ || !isOutside;
        const bool isBack = isSameLine && wasOutside_ && !isOutside;
        isFirst_ = false;
        last_ = at;
        wasPlain_ = isPlain(run.text[unit]);
        wasOutside_ = isOutside;
        return isInOrder && isBegun && !isBack;
    }

  private:
    Point last_{};
    bool isFirst_ = true, wasPlain_ = false, wasOutside_ = false;
};

}  // namespace

Rect PlaceOf(const ExtraForm& form) {
    const std::optional<Rect> box = ReadBBox(form.source, form.form);
    return box ? (ReadMatrix(form.source, form.form) * form.toUser).Apply(*box) : Rect();
}

PagePictures::SignedPage::SignedPage(PdfParserContext& file, RenderCache& cache, const Look& look)
    : forms_(look.forms), cache_(cache) {
    if (!ReadPageContent(file, look.page, page_)) return;
    options_ = OptionsForDpi(page_.geometry, 72 * kPixelsPerPoint);
    toPixels_ = page_.geometry.UserToShown() * options_.shownToPixels;
    layers_ = std::make_unique<OptionalContent>(
        page_.source, page_.source.ResolveKeyDict(file.GetCatalog(), "OCProperties"), look.isPrinted);
    // A bare pointer into layers_, which therefore has to live as long as options_ is used for
    // drawing.
    options_.layers = layers_.get();

    // A form has thousands of fields, and few of them here.
    constexpr double kReach = 60;  // points: lines are drawn beyond their rectangles, which may be flat
    // AreaOfForms reads forms_, toPixels_ and options_.area, so all three have to be set by now.
    const Rect area = toPixels_.Inverted().Apply(AreaOfForms(kReach).ToRect());
    const IPtr<IPdfArray> all = page_.source.ResolveKeyArray(page_.page, "Annots"), near = NewPdfArray();
    for (uint32_t i = 0; all && i < all->Size(); ++i) {
        const std::optional<Rect> rect = AnnotRect(page_.source, page_.source.ResolveDict(all->Get(i)));
        const bool isNear =
            rect && rect->x0 < area.x1 && rect->x1 > area.x0 && rect->y0 < area.y1 && rect->y1 > area.y0;
        // The numbers in replaced count the page's whole /Annots, so they are compared with i and
        // not with a place in the shorter array.
        if (isNear && !std::ranges::count(look.replaced, static_cast<int32_t>(i))) near->Append(all->Get(i));
    }
    // The copy takes the shortened /Annots, and the file's own dictionary keeps the full one. Both
    // steps come before the appearances are prepared, or those left out would be drawn as well.
    page_.page = CopyOfDict(page_.page);
    page_.page->Set("Annots", near);
    below_ = PrepareAnnotAppearances(page_, layers_.get(), {.printing = look.isPrinted, .cache = &cache.Values()});
}

std::vector<IntRect> PagePictures::SignedPage::AreasOfForms(double margin) const {
    constexpr size_t kMostAreas = 8;  // for each of them the page's content is gone through
    const int around = Pixels(margin);
    std::vector<IntRect> areas;
    IntRect whole;
    for (const ExtraForm& form : forms_) {
        const IntRect own = IntRect::Around(toPixels_.Apply(PlaceOf(form))).Intersected(options_.area);
        if (own.IsEmpty()) continue;
        IntRect area =
            IntRect{own.x0 - around, own.y0 - around, own.x1 + around, own.y1 + around}.Intersected(options_.area);
        // Works as a test and also lets the area grow, so that later ones in the same pass are
        // compared with the larger rectangle.
        const auto takeOver = [&](const IntRect& other) {
            const bool overlaps = !other.Intersected(area).IsEmpty();
            if (overlaps) area = area.United(other);
            return overlaps;
        };
        // Repeated until a pass takes nothing over: the united rectangle covers corners that
        // neither had before, and can so reach an area that was already passed. In the end no two
        // areas overlap, and no pixel is drawn or counted twice.
        while (std::erase_if(areas, takeOver)) {
        }
        areas.push_back(area);
        whole = whole.United(area);
    }
    return areas.size() > kMostAreas ? std::vector<IntRect>{whole} : areas;
}

IntRect PagePictures::SignedPage::AreaOfForms(double margin) const {
    IntRect whole;
    for (const IntRect& area : AreasOfForms(margin)) whole = whole.United(area);
    return whole;
}

PagePictures::Drawn PagePictures::SignedPage::Draw(const IntRect& area) const {
    Drawn drawn;
    RenderOptions options = options_;
    options.area = area.Intersected(options_.area);
    if (options.area.IsEmpty()) return drawn;
    options.above = below_;
    RenderContentToRgb(page_, options, cache_, drawn.page);
    // The forms go on top of the same things as in the first picture. Nothing else differs between
    // the two, so each difference in colour comes from them.
    options.above.insert(options.above.end(), forms_.begin(), forms_.end());
    RenderContentToRgb(page_, options, cache_, drawn.covered);
    return drawn;
}

std::shared_ptr<const PageText> PagePictures::SignedPage::Text() const {
    return CollectTextRuns(page_, ParseContentOps(page_.content), cache_.Values(),
                           {.above = below_, .layers = layers_.get()});
}

bool PagePictures::Drawn::IsSeenIn(const IntRect& area) const {
    const IntRect part = area.Intersected(page.box);
    for (int y = part.y0; y < part.y1; ++y) {
        for (int x = part.x0; x < part.x1; ++x) {
            if (Distance(*page.At(x, y), *covered.At(x, y)) > kTraces) return true;
        }
    }
    return false;
}

std::optional<PagePictures::Drawn> PagePictures::Draw(const Look& look) {
    const SignedPage page = Open(look);
    const IntRect area = page.AreaOfForms(kMargin);
    if (area.Area() > kLargestPicture) return std::nullopt;
    return page.Draw(area);
}

bool PagePictures::IsSeen(const Look& look) {
    const std::optional<Drawn> drawn = Draw(look);
    return !drawn || drawn->IsSeenIn(drawn->page.box);
}

bool PagePictures::AreAlike(const Look& one, const Look& other) {
    const std::optional<Drawn> a = Draw(one), b = Draw(other);
    // The boxes are compared first, as pixels at the same index are the same spot of the page only
    // if both pictures cover the same area. Looks that fill different areas are therefore not
    // alike, even if neither draws anything.
    return a && b && a->covered.box == b->covered.box &&
           std::ranges::equal(a->covered.pixels, b->covered.pixels,
                              [](Pixel left, Pixel right) { return Distance(left, right) <= kTraces; });
}

bool PagePictures::Uncovers(const Look& was, const std::optional<ExtraForm>& is) {
    if (!std::ranges::any_of(was.forms, CanHideThings)) return false;
    const SignedPage page = Open(was);
    const IntRect area = page.AreaOfForms(kMargin);
    if (area.Area() > kLargestPicture) return true;
    const Drawn before = page.Draw(area);
    Look next = was;
    next.forms.clear();
    if (is) next.forms.push_back(*is);
    // Drawn over the area of the old look, even if the new one lies elsewhere or is absent; the
    // masks below can be combined only if they cover the same pixels.
    const Drawn now = Open(next).Draw(area);
    const PixelMask hidden = InkOf(before.page, before.covered).lost;
    // What was lost under the old look, less what the new one changes too, is what comes to light.
    // Of 500 hidden pixels, 450 that are painted over again drop out, and the other 50 count
    // unless they belong to rules.
    return WithoutRules(hidden.Without(DifferenceOf(now.page, now.covered))).Count() > kFewPixels;
}

bool PagePictures::IsStroke(const Look& look) {
    const std::optional<Drawn> drawn = Draw(look);
    if (!drawn) return false;
    const PixelMask painted = DifferenceOf(drawn->page, drawn->covered, kTraces);
    // Measures the longest unbroken run of painted pixels in each column. A gap sets the height
    // back to 0, so strokes through several lines of text pass, while a filled block does not. The
    // turned mask does the same for lines of text that run upwards.
    const auto isFlat = [](const PixelMask& mask) {
        for (int x = 0; x < mask.width; ++x) {
            for (int y = 0, height = 0; y < mask.height; ++y) {
                height = mask.At(x, y) ? height + 1 : 0;
                if (height > Pixels(kRule)) return false;
            }
        }
        return true;
    };
    return isFlat(painted) || isFlat(painted.Turned());
}

double PagePictures::Alone::InkAt(Point point) const {
    const Point at = toPixels.Apply(point);
    // Rounded down and not merely cut off: -0.5 has to become -1, outside the picture, and not 0,
    // its first column.
    const int x = static_cast<int>(std::floor(at.x)), y = static_cast<int>(std::floor(at.y));
    const IntRect& box = picture.box;
    return x < box.x0 || x >= box.x1 || y < box.y0 || y >= box.y1 ? 0 : Distance(*picture.At(x, y), ground);
}

std::optional<PagePictures::Alone> PagePictures::DrawAlone(const ObjectSource& source,
                                                           const IPtr<IPdfStreamObj>& form) {
    const std::optional<Rect> box = form ? ReadBBox(source, form) : std::nullopt;
    if (!box) return std::nullopt;
    PageContent blank;
    blank.source = source;
    // The blank page is just as large as the form's box after its matrix, so the limit below holds
    // for the size that the form itself asks for.
    blank.geometry = PageGeometry(ReadMatrix(source, form).Apply(*box), {}, 0);
    RenderOptions options = OptionsForDpi(blank.geometry, 72 * kPixelsPerPoint);
    if (options.area.Area() > kLargestPicture) return std::nullopt;
    options.above = {{source, form, {}, {}}};
    Alone drawn;
    ObjectCache values;
    RenderCache cache(values);
    RenderContentToRgb(blank, options, cache, drawn.picture);
    drawn.toPixels = blank.geometry.UserToShown() * options.shownToPixels;
    // The commonest colour is taken for the ground, so that letters on a tinted field are measured
    // against the tint and not against white.
    std::map<Pixel, int> counts;
    for (const Pixel pixel : drawn.picture.pixels) ++counts[pixel];
    const auto most = std::ranges::max_element(counts, {}, [](const auto& colour) { return colour.second; });
    if (most != counts.end()) drawn.ground = most->first;
    return drawn;
}

bool PagePictures::IsMarked(const ObjectSource& source, const IPtr<IPdfStreamObj>& form) {
    const std::optional<Alone> alone = DrawAlone(source, form);
    if (!alone) return false;
    const PixelMask edges = EdgesOf(alone->picture);
    size_t drawn = 0;
    // Looks at the middle half in both directions, 5 to 14 of 20 pixels, where a frame along the
    // border leaves no edges.
    for (int y = edges.height / 4; y < edges.height * 3 / 4; ++y) {
        for (int x = edges.width / 4; x < edges.width * 3 / 4; ++x) drawn += edges.At(x, y);
    }
    return drawn > kFewPixels;
}

bool PagePictures::IsBlank(const ObjectSource& source, const IPtr<IPdfStreamObj>& form) {
    const std::optional<Alone> alone = DrawAlone(source, form);
    constexpr Pixel kPaper = 0xFFFFFFFF;
    // Every pixel has to be exactly white; unlike in the comparisons above, not even a trace of
    // colour is let pass.
    return alone && std::ranges::count(alone->picture.pixels, kPaper) == std::ssize(alone->picture.pixels);
}

bool PagePictures::HasOnlyLetters(const FieldView& widget) {
    const IPtr<IPdfStreamObj> form = AsStream(widget.NormalAppearance());
    const std::optional<Rect> box = form ? ReadBBox(widget.source, form) : std::nullopt;
    return box && DrawsOnlyLetters(widget.source, form, *box);
}

bool PagePictures::ShowsOnlyItsText(const FieldView& widget, Overflow overflow) {
    const IPtr<IPdfStreamObj> form = AsStream(widget.NormalAppearance());
    const std::optional<Rect> box = form ? ReadBBox(widget.source, form) : std::nullopt;
    // Without any appearance there is nothing that could differ from the text; one without a box
    // cannot be placed and is refused.
    if (!box) return !form;
    ObjectCache values;
    const auto text = TextOfAppearance(widget, values);
    // An /ActualText stands in for what is drawn when the text is read, so the letters found would
    // not have to be those that are seen.
    if (!text->actualTexts.empty()) return false;

    const std::optional<Alone> alone = DrawAlone(widget);
    if (!alone) return false;
    const PixelMask edges = EdgesOf(alone->picture);
    // Starts with all edges but those of rules. The loop wipes out the surroundings of each
    // letter, and what is left at the end belongs to none of them.
    PixelMask others = WithoutRules(edges);
    int64_t pixelsLeft = kLargestPicture;  // any number of letters can be as large as they want
    const std::optional<Alone> besides = DrawAlone(widget.source, WithoutText(widget.source, form));
    const PixelMask strokes = besides ? EdgesOf(besides->picture) : PixelMask(0, 0);
    // Slanted letters reach beyond their own width.
    const double slant = HasOnlyLetters(widget) ? 0.25 : 0;  // of the font's size
    LetterOrder order;
    Evenness evenness;
    constexpr int kNarrow = 8;  // pixels
    for (const TextRun& run : text->runs) {
        for (size_t unit = 0; unit < run.text.size(); ++unit) {
            if (run.text[unit] <= u' ' || run.text[unit] == u'\u00A0') continue;
            if (run.isHidden || run.isInvisible) return false;
            const CharExtent extent = CharOffsetInRun(run, unit);
            // From 0.3 of the size below the baseline to a whole size above it, which takes in
            // descenders and accents.
            const Point low = run.At(extent.start, -0.3 * run.fontSize), high = run.At(extent.end, run.fontSize);
            const IntRect letter =
                IntRect::Around(alone->toPixels.Apply(Rect{low.x, low.y, high.x, high.y}.Normalised()));
            const int64_t inside = letter.Intersected(alone->picture.box).Area();
            if ((pixelsLeft -= inside) < 0) return false;
            // Less than half inside counts as cut off: of a letter of 100 pixels, 50 inside are
            // enough and 49 are not. If overflow is allowed, such a letter need not be seen;
            // otherwise it still has to show an edge.
            const bool isOutside = inside < letter.Area() / 2;
            bool isSeen = isOutside && overflow == Overflow::Allowed;
            if (!order.Allows(run, unit, extent, isOutside)) return false;
            // At least a pixel, for soft edges. More is given only where nothing but letters and
            // grounds is drawn; elsewhere the wider reach could wipe out a foreign mark beside a
            // letter.
            const int reach = 1 + Pixels(slant * run.size);
            // A full stop between two digits is as wide as it is drawn.
            const int inset = letter.Width() > kNarrow ? 2 : -1;
            int ink = 0;
            for (int y = std::max(letter.y0 - 1, 0); y < std::min(letter.y1 + 1, edges.height); ++y) {
                for (int x = std::max(letter.x0 - reach, 0); x < std::min(letter.x1 + reach, edges.width); ++x) {
                    others.At(x, y) = 0;
                    // A wide letter has to show an edge away from its sides, where a neighbour's
                    // ink may reach in: of 10 columns, those from 2 to 7 count. A narrow one is
                    // looked for one column beyond its box as well.
                    isSeen |= x >= letter.x0 + inset && x < letter.x1 - inset && edges.At(x, y) != 0;
                    const Pixel* pixel = alone->picture.At(alone->picture.box.x0 + x, alone->picture.box.y0 + y);
                    if (x >= letter.x0 && x < letter.x1) ink = std::max(ink, Distance(*pixel, alone->ground));
                }
            }
            // A digit can be squeezed into a line.
            constexpr double kThinnest = 0.12;
            // At size 10, a letter or digit that takes up less than 1.2 of the line is refused.
            if (IsOfWords(run.text[unit]) && extent.end - extent.start < kThinnest * run.fontSize) return false;
            if (!isOutside) evenness.AddSize(run);
            // Letters that are cut off stay out, as their ink may lie beyond the picture, and so
            // do punctuation marks, whose few pixels can be paler than a letter's without changing
            // what is read.
            if (IsOfWords(run.text[unit]) && !isOutside) evenness.AddInk(ink);
            if (!isSeen || (besides && CrossesLetter(strokes, *besides, run, extent))) return false;
        }
    }
    if (!evenness.IsGiven()) return false;
    // Bevelled and rounded frames are no rules.
    const int frame = Pixels(4);
    size_t drawn = 0;
    for (int y = frame; y < others.height - frame; ++y) {
        for (int x = frame; x < others.width - frame; ++x) drawn += others.At(x, y);
    }
    // A few stray pixels are let pass; more than that means that something besides the text and
    // its frame is drawn.
    return drawn <= kFewPixels;
}

}  // namespace tavro
