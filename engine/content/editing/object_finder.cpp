/*
 * Works out which object on a page a click takes. The constructor turns strings, whole texts,
 * paths, images and shadings into targets, which are boxes on the page, cut to their clip. At()
 * passes over targets whose box lies too far off and asks each of the others for a claim: a rank,
 * a size and the place where it is hit. The claims are then tried from the best down against what
 * is painted over them, and the first that passes gives the answer. Ranks come before sizes, so a
 * letter wins over a smaller shape around it.
 */
#include "engine/content/editing/object_finder.h"

#include <algorithm>
#include <cmath>

#include "engine/content/finding/text_selection.h"
#include "engine/content/reading/characters.h"

namespace tavro {
namespace {

// Stands in for an image that brings no box of its own, since PDF draws images into this square
// and the matrix gives them their size.
constexpr Rect kUnitSquare{0, 0, 1, 1};
// With a reach of 3, what is up to 12 wide counts as small. ClaimOfPath also divides by it: a line
// is still hit directly up to 3 / 4 = 0.75 from its edge.
constexpr double kSmall = 4;  // times the reach: what is no larger is hit from beside it, too

// How far the ink of a glyph reaches below and above the baseline, in the run's own space. Nothing for a blank.
std::optional<CharExtent> InkOf(const TextRun& run, size_t glyph) {
    const size_t byte = run.glyphs[glyph].byte;
    std::vector<TextCode> codes;
    run.font->face->Decode(run.raw.substr(byte, run.ByteEnd(glyph) - byte), codes);
    base::GlyphOutline outline;
    const Rect line = LineBoxOf(run);
    const std::u16string_view text =
        run.text.substr(run.glyphs[glyph].unit, run.UnitEnd(glyph) - run.glyphs[glyph].unit);
    // A glyph without text is not taken for a blank: all_of holds for an empty text, so without
    // the first test such a glyph would lose its ink.
    const bool isBlank = !text.empty() && std::ranges::all_of(text, IsBlank);
    // Several codes for one glyph, vertical fonts and faces that give no outline fall back to the
    // full height of the line box.
    const bool hasOutline =
        codes.size() == 1 && !run.font->face->IsVertical() && run.font->face->Outline(codes[0], outline);
    if (isBlank || (hasOutline && outline.points.empty())) return {};
    if (!hasOutline) return CharExtent{line.y0, line.y1};
    // The points lie as x, y, x, y, so the odd entries are the heights.
    CharExtent ink{outline.points[1], outline.points[1]};
    for (size_t i = 1; i < outline.points.size(); i += 2) {
        ink = {std::min(ink.start, outline.points[i]), std::max(ink.end, outline.points[i])};
    }
    // Outline heights are in parts of the font size: 0.7 at size 10 reaches 7 above the baseline.
    return CharExtent{ink.start * run.fontSize, ink.end * run.fontSize};
}

// Calls for each line of a path on the page, curves in pieces, and says whether it is drawn: what closes an open
// subpath only bounds its area.
template <class Take>
void ForEachLine(const PsrPathRecord& path, const Matrix& toPage, Take take) {
    constexpr int kCurveV = 0, kCurveY = 1, kCurve = 2, kClose = 3, kLine = 4, kMove = 5, kPieces = 8;
    const float* next = path.points;
    Point start, at;
    // Takes the next point and moves on, so the order of the calls has to be that of the points in
    // the record.
    const auto read = [&] {
        const Point point = toPage.Apply(Point{next[0], next[1]});
        next += 2;
        return point;
    };
    const auto lineTo = [&](Point to) {
        take(at, to, true);
        at = to;
    };
    // A fill closes open subpaths by itself, so the winding count in ClaimOfPath needs this line
    // although no stroke runs along it.
    const auto closeSubpath = [&] {
        if (at != start) take(at, start, false);
    };
    const auto curveTo = [&](Point one, Point other, Point to) {
        // A copy, because lineTo moves the current point with each piece while the curve still
        // begins at the old one.
        const Point from = at;
        for (int i = 1; i <= kPieces; ++i) lineTo(PointOnCurve(from, one, other, to, static_cast<double>(i) / kPieces));
    };
    for (int32_t i = 0; i < path.verbCount; ++i) {
        const int verb = path.verbs[i];
        if (verb == kMove) {
            closeSubpath();
            start = at = read();
        } else if (verb == kLine) {
            lineTo(read());
        } else if (verb == kClose) {
            lineTo(start);
        } else if (verb == kCurve) {
            // Read in declarations of their own, since C++ leaves open in which order the
            // arguments of one call are evaluated, and the points could change places.
            const Point one = read(), other = read();
            curveTo(one, other, read());
        } else if (verb == kCurveV) {
            // The current point serves as the first control point here; in the next case the end
            // point serves as the second.
            const Point other = read();
            curveTo(at, other, read());
        } else if (verb == kCurveY) {
            const Point one = read(), to = read();
            curveTo(one, to, to);
        } else {
            // A rectangle comes as four corners, each put through the matrix, so that it stays
            // right when turned or skewed.
            closeSubpath();
            start = at = read();
            for (int corner = 0; corner < 3; ++corner) lineTo(read());
            lineTo(start);
        }
    }
    closeSubpath();
}

// Projects the point onto the line and keeps the result between its ends. From (0, 0) to (10, 0)
// the point (13, 4) gives a part of 130 / 100 = 1.3, held to 1, and so (10, 0). A line without
// length gives its start.
Point NearestOnLine(Point from, Point to, Point point) {
    const Point way{to.x - from.x, to.y - from.y};
    const double length = way.x * way.x + way.y * way.y;
    const double part = length > 0 ? ((point.x - from.x) * way.x + (point.y - from.y) * way.y) / length : 0;
    const double along = std::clamp(part, 0.0, 1.0);
    return {from.x + along * way.x, from.y + along * way.y};
}

double Distance(Point one, Point other) {
    return std::hypot(one.x - other.x, one.y - other.y);
}

struct PathPaint {
    bool fills, strokes, closes, isEvenOdd;
};
// Works by exclusion: all but S and s fill, all but f and f* stroke. Code 7, for b*, sets all
// four.
PathPaint PaintOf(const PsrPathRecord& path) {
    const int32_t code = path.paint;  // 1 S, 2 B, 3 f, 4 s, 5 b, 6 f*, 7 b*, 9 B*
    return {code != 1 && code != 4, code != 3 && code != 6, code == 4 || code == 5 || code == 7,
            code == 6 || code == 7 || code == 9};
}

}  // namespace

// The targets are worked out once, here, so a changed page needs a new finder. The texts are
// needed only during construction.
ObjectFinder::ObjectFinder(const PageText& page, const DisplayList& objects, const ShownTexts& texts,
                           const VisibleContent& visible)
    : page_(page), objects_(objects), visible_(visible) {
    AddTexts(texts);
    AddOthers();
}

void ObjectFinder::AddTarget(const Rect& box, int32_t object, PsrObjectKind kind, int32_t run) {
    const VisibleContent::Paint* paint = visible_.PaintOf(OpOf(object));
    if (!paint || paint->isHidden) return;
    const Rect seen = box.Intersected(visible_.ClipBoxOf(*paint));
    // A box without width or height stays, as a level hairline has one. Written as a negation, the
    // test also drops boxes whose numbers are not numbers.
    if (!(seen.Width() >= 0 && seen.Height() >= 0)) return;
    const auto f = [](double value) { return static_cast<float>(value); };
    targets_.push_back({f(seen.x0), f(seen.y0), f(seen.x1), f(seen.y1), object, run, kind});
}

// Adds each string, and each text as a whole.
void ObjectFinder::AddTexts(const ShownTexts& texts) {
    // Leads from an operation to its text object. The lookups below count on the operation of a
    // run being the first one of such an object.
    std::vector<int32_t> objectOfOp;
    for (size_t i = 0; i < objects_.commands.size(); ++i) {
        if (objects_.commands[i].kind != kPsrText) continue;
        objectOfOp.resize(std::max(objectOfOp.size(), static_cast<size_t>(objects_.ranges[i].first) + 1), -1);
        objectOfOp[static_cast<size_t>(objects_.ranges[i].first)] = static_cast<int32_t>(i);
    }
    struct Whole {
        Rect box;
        int32_t object;
    };
    std::vector<std::optional<Whole>> wholes(texts.texts.size());
    for (size_t i = 0; i < page_.runs.size(); ++i) {
        const TextRun& run = page_.runs[i];
        // ClaimOfString takes the point back through the inverse of this matrix, so a run without
        // one cannot be a target.
        if (run.opIndex < 0 || run.isHidden || !run.toPage.IsInvertible()) continue;
        const auto op = static_cast<size_t>(run.opIndex);
        const Rect box = run.toPage.Apply(LineBoxOf(run));
        // The ink of signs for music and mathematics reaches further than their font says.
        const Rect reach{box.x0 - run.size, box.y0 - run.size, box.x1 + run.size, box.y1 + run.size};
        // The wide box only lets the string through the first test in At(); ClaimOfString then
        // measures against the letters. Unseen strings are added too, for searches that ask for
        // text.
        AddTarget(reach, objectOfOp[op], PsrObjectKind::Text, static_cast<int32_t>(i));
        const int32_t text = op < texts.textOfOp.size() ? texts.textOfOp[op] : -1;
        if (text < 0) {
            if (!IsUnseen(run)) AddTarget(box, objectOfOp[op], PsrObjectKind::Text);
            continue;
        }
        std::optional<Whole>& whole = wholes[static_cast<size_t>(text)];
        // The whole has no run, so ClaimOfArea handles it: a click between the lines of a text
        // still takes it, but ranks behind a hit on a letter. It stands for the object of its last
        // seen string.
        if (!IsUnseen(run)) whole = {whole ? whole->box.United(box) : box, objectOfOp[op]};
    }
    for (const std::optional<Whole>& whole : wholes) {
        if (whole) AddTarget(whole->box, whole->object, PsrObjectKind::Text);
    }
}

void ObjectFinder::AddOthers() {
    for (size_t i = 0; i < objects_.commands.size(); ++i) {
        const auto& [kind, data] = objects_.commands[i];
        const auto object = static_cast<int32_t>(i);
        const bool isPart = kind == kPsrPath || kind == kPsrXObject || kind == kPsrInlineImage || kind == kPsrShading;
        const VisibleContent::Paint* paint = isPart ? visible_.PaintOf(OpOf(object)) : nullptr;
        if (!paint) continue;
        const Matrix& toPage = visible_.MatrixOf(*paint);
        if (kind == kPsrPath) {
            const auto& path = *static_cast<const PsrPathRecord*>(data);
            // Half the line lies outside the points of the path. It is added after the matrix, so
            // the width is one on the page.
            const double edge = PaintOf(path).strokes ? paint->lineWidth / 2 : 0;
            const Rect box = toPage.Apply(Rect{path.x0, path.y0, path.x1, path.y1});
            AddTarget({box.x0 - edge, box.y0 - edge, box.x1 + edge, box.y1 + edge}, object, PsrObjectKind::Path);
        } else if (kind == kPsrShading) {
            // A shading paints all that its clip leaves open, so the clip is its box.
            AddTarget(visible_.ClipBoxOf(*paint), object, PsrObjectKind::Shading);
        } else {
            const auto* own = kind == kPsrXObject ? static_cast<const float*>(data) : nullptr;
            const Rect box = own ? Rect{own[0], own[1], own[2], own[3]} : kUnitSquare;
            if (box != Rect()) AddTarget(toPage.Apply(box), object, PsrObjectKind::Image);  // else it paints nothing
        }
    }
}

bool ObjectFinder::IsUnseen(const TextRun& run) const {
    const VisibleContent::Paint* paint = visible_.PaintOf(run.opIndex);
    return run.isInvisible || (paint && paint->onlyClips);
}

int32_t ObjectFinder::At(Point point, double reach, PsrObjectKind kind) const {
    std::vector<Claim> claims;
    for (const Target& target : targets_) {
        if (point.x < target.x0 - reach || point.x > target.x1 + reach || point.y < target.y0 - reach ||
            point.y > target.y1 + reach || !IsOfKind(target, kind)) {
            continue;
        }
        const std::optional<Claim> claim = ClaimOf(target, point, reach);
        // Unseen text would otherwise get in the way of clicks on the picture of a scan.
        if (claim && (!IsUnseen(claim->rank) || kind == PsrObjectKind::Text)) claims.push_back(*claim);
    }
    // Each round returns, lowers a claim once or removes one, so the loop ends.
    while (!claims.empty()) {
        const auto best = Best(claims);
        const VisibleContent::Cover cover = visible_.CoverOf(best->op, best->at);
        const bool isImage = cover == VisibleContent::Cover::Image;
        if (cover == VisibleContent::Cover::None || (IsUnseen(best->rank) && isImage)) return best->object;
        // The text of some scans lies below their picture.
        if (isImage && best->rank <= Rank::BesideLetter && kind == PsrObjectKind::Text) {
            // Moves a rank to its unseen counterpart, as InLetter, 1, becomes 1 + 3 = 4,
            // InUnseenLetter. Text in plain sight thus goes first, and when this claim comes up
            // again the picture above no longer rules it out.
            best->rank = static_cast<Rank>(static_cast<int>(best->rank) + static_cast<int>(Rank::OnUnseen));
        } else {
            claims.erase(best);
        }
    }
    return -1;
}

bool ObjectFinder::IsOfKind(const Target& target, PsrObjectKind kind) const {
    // Asking for shadings also finds other objects that are painted with one. The paint is there,
    // because AddTarget takes no object without it.
    return kind == PsrObjectKind::Any || kind == target.kind ||
           (kind == PsrObjectKind::Shading && visible_.PaintOf(OpOf(target.object))->isShading);
}

// The best of some claims, and of those that are equally good the topmost.
std::vector<ObjectFinder::Claim>::iterator ObjectFinder::Best(std::vector<Claim>& claims) {
    // Sizes up to a tenth above the least count as equal. Of 100 and 108 with the same rank the
    // one drawn later wins; 112 loses to 100. The claims must not be empty.
    constexpr double kAlike = 1.1;
    const auto least =
        std::ranges::min_element(claims, {}, [](const Claim& claim) { return std::pair(claim.rank, claim.size); });
    auto best = least;
    for (auto claim = claims.begin(); claim != claims.end(); ++claim) {
        if (claim->rank == least->rank && claim->size <= kAlike * least->size && claim->op > best->op) best = claim;
    }
    return best;
}

std::optional<ObjectFinder::Claim> ObjectFinder::ClaimOf(const Target& target, Point point, double reach) const {
    const VisibleContent::Paint& paint = *visible_.PaintOf(OpOf(target.object));
    std::optional<Claim> claim = target.run >= 0                      ? ClaimOfString(target, point, reach)
                                 : target.kind == PsrObjectKind::Path ? ClaimOfPath(target, point, reach)
                                                                      : ClaimOfArea(target, point, reach);
    // The clip is tested where the object is hit, which can be beside the click. The object and
    // its operation are filled in here for all three kinds of claim.
    if (!claim || !visible_.IsInClip(paint, claim->at)) return {};
    claim->object = target.object;
    claim->op = paint.op;
    return claim;
}

std::optional<ObjectFinder::Claim> ObjectFinder::ClaimOfString(const Target& target, Point point, double reach) const {
    constexpr double kBeside = 0.6, kNearInk = 0.05;  // of the size of the letters
    const TextRun& run = page_.Run(target.run);
    // In the run's own space the letters stand upright side by side, however the text is turned on
    // the page.
    const Point own = run.toPage.Inverted().Apply(point);
    const auto distance = [&](const TextGlyph& glyph) {
        return std::max({glyph.start - own.x, own.x - glyph.end, 0.0});
    };
    const auto nearest = std::ranges::min_element(run.glyphs, {}, distance);
    const Rect line = LineBoxOf(run);
    // Tiny letters are hit from beside them, too.
    const double least = 2 * reach / kSmall, beside = distance(*nearest) * run.scale,
                 above = std::max({line.y0 - own.y, own.y - line.y1, 0.0}) * std::hypot(run.toPage.c, run.toPage.d);
    // At size 10 a click may be 6 beside the string; at size 2 and a reach of 3 it is 1.5, half
    // the reach, rather than 1.2.
    if (beside > std::max(kBeside * run.size, least)) return {};
    const std::optional<CharExtent> ink = InkOf(run, static_cast<size_t>(nearest - run.glyphs.begin()));
    const double near = kNearInk * run.fontSize;
    // Ink may go beyond the line box, so isOn does not ask for above to be 0. A blank has no ink,
    // and a click on it counts as beside a letter at distance 0.
    const bool isInColumn = ink && beside == 0, isInLetter = isInColumn && above == 0,
               isOn = isInColumn && own.y >= ink->start - near && own.y <= ink->end + near;
    if (!isOn && above > least) return {};
    const bool isUnseen = IsUnseen(run);
    const Rank rank = isOn         ? isUnseen ? Rank::OnUnseen : Rank::On
                      : isInLetter ? isUnseen ? Rank::InUnseenLetter : Rank::InLetter
                      : isUnseen   ? Rank::BesideUnseenLetter
                                   : Rank::BesideLetter;
    // The size of a direct hit is that of the letters, else the distance, so that among strings
    // beside the point the nearest wins.
    return Claim{rank, isOn || isInLetter ? run.size : beside + above, 0, 0, point};
}

std::optional<ObjectFinder::Claim> ObjectFinder::ClaimOfPath(const Target& target, Point point, double reach) const {
    const auto& path = *static_cast<const PsrPathRecord*>(objects_.commands[static_cast<size_t>(target.object)].data);
    const VisibleContent::Paint& paint = *visible_.PaintOf(OpOf(target.object));
    const PathPaint how = PaintOf(path);
    double distance = HUGE_VAL;
    Point nearest;
    int winding = 0;
    // One pass finds both the nearest line and how often the path winds around the point.
    ForEachLine(path, visible_.MatrixOf(paint), [&](Point from, Point to, bool isDrawn) {
        const Point on = NearestOnLine(from, to, point);
        const double away = Distance(on, point);
        // A closing line that is not drawn counts only if the path fills or its operator closes
        // it.
        if (away < distance && (isDrawn || how.fills || how.closes)) {
            distance = away;
            nearest = on;
        }
        // Skips lines that do not cross the height of the point. A corner at just that height
        // counts for one side only, and level lines, which would divide by zero below, drop out.
        if ((from.y <= point.y) == (to.y <= point.y)) return;
        const double x = from.x + (point.y - from.y) / (to.y - from.y) * (to.x - from.x);
        if (x > point.x) winding += to.y > from.y ? 1 : -1;
    });
    const double halfLine = how.strokes ? paint.lineWidth / 2 : 0;
    const double least = std::min(target.x1 - target.x0, target.y1 - target.y0);
    const double width = how.fills ? least : std::min(2 * halfLine, least);
    // Two squares, one in the other and drawn the same way round, give 2 inside both: filled by
    // the winding rule, a hole by the even-odd rule.
    const bool isInside = how.isEvenOdd ? winding % 2 != 0 : winding != 0;
    const bool isOn = (how.fills && isInside) || distance <= halfLine + reach / kSmall;
    if (width <= kSmall * reach) {
        if (isOn) return Claim{width <= reach ? Rank::On : Rank::InSmall, width, 0, 0, isInside ? point : nearest};
        if (distance <= halfLine + reach) return Claim{Rank::Near, distance, 0, 0, nearest};
    }
    if (!isOn && !isInside) return {};
    // The inside of an outline without fill counts as well, so a click within an empty frame takes
    // the frame if nothing better is there.
    return Claim{Rank::Around, SizeOf(target), 0, 0, point};
}

// The root of the area is a length: 100 by 80 gives about 89.
double ObjectFinder::SizeOf(const Target& target) {
    return std::sqrt((target.x1 - target.x0) * (target.y1 - target.y0));
}

std::optional<ObjectFinder::Claim> ObjectFinder::ClaimOfArea(const Target& target, Point point, double reach) {
    const double least = std::min(target.x1 - target.x0, target.y1 - target.y0);
    const bool isSmall = target.kind == PsrObjectKind::Image && least <= kSmall * reach;
    const Point at{std::clamp<double>(point.x, target.x0, target.x1),
                   std::clamp<double>(point.y, target.y0, target.y1)};
    // Outside its box only a small image can be hit; whole texts and shadings have to lie under
    // the point.
    if (at != point) return isSmall ? std::optional(Claim{Rank::Near, Distance(at, point), 0, 0, at}) : std::nullopt;
    return Claim{isSmall ? Rank::InSmall : Rank::Around, isSmall ? least : SizeOf(target), 0, 0, at};
}

}  // namespace tavro
