/*
 * Judges fonts by the shapes of their letters. A letter is encoded and decoded to get its code,
 * its outline is flattened into straight edges, and level lines through these give the widths of
 * its strokes. From such strokes, boxes and advance widths the code tells serifs, weight, fixed
 * pitch, whether letters are Latin, bars in place of letters, and the scale that fits a
 * substitute. Letters that a font lacks are skipped, and medians keep a few odd glyphs from
 * deciding a measure.
 */
#include "engine/fonts/letter_shapes.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "platform/base/text.h"

namespace tavro {
namespace {

using Edges = std::vector<std::pair<Point, Point>>;

// Straight edges of a glyph, curves as a few of them.
Edges EdgesOf(const base::GlyphOutline& outline) {
    constexpr int kParts = 4;
    Edges edges;
    Point start, at;
    size_t next = 0;
    const auto take = [&] {
        next += 2;
        return Point{outline.points[next - 2], outline.points[next - 1]};
    };
    const auto lineTo = [&](Point to) {
        edges.emplace_back(at, to);
        at = to;
    };
    for (const base::OutlineVerb verb : outline.verbs) {
        if (verb == base::OutlineVerb::Move) {
            // A contour is closed before the next one begins, and the last one after the loop.
            // Counting crossings needs closed contours, and even a lone Move thereby gives an
            // edge.
            if (next > 0) lineTo(start);
            start = at = take();
        } else if (verb == base::OutlineVerb::Line) {
            lineTo(take());
        } else {
            // The points are taken from left to right in the order of the outline. A quadratic
            // curve has one control point, and `two` merely repeats it.
            const Point from = at, one = take(), two = verb == base::OutlineVerb::Cubic ? take() : one, to = take();
            for (int i = 1; i <= kParts; ++i) {
                const double t = static_cast<double>(i) / kParts, u = 1 - t;
                const auto curve = [&](double a, double b, double c, double d) {
                    return verb == base::OutlineVerb::Cubic
                               ? u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d
                               : u * u * a + 2 * u * t * b + t * t * d;
                };
                lineTo({curve(from.x, one.x, two.x, to.x), curve(from.y, one.y, two.y, to.y)});
            }
        }
    }
    if (next > 0) lineTo(start);
    return edges;
}

// The stretches of a level line that lie within the glyph.
std::vector<double> StrokesAt(const Edges& edges, double y) {
    std::vector<std::pair<double, int>> crossings;
    for (const auto& [from, to] : edges) {
        // An end that lies on the line counts as below it, so a corner there is crossed once, not
        // twice. Level edges are skipped too, which keeps the division below from being by zero.
        if ((from.y <= y) == (to.y <= y)) continue;
        crossings.emplace_back(from.x + (y - from.y) / (to.y - from.y) * (to.x - from.x), to.y > from.y ? 1 : -1);
    }
    std::ranges::sort(crossings);
    std::vector<double> strokes;
    for (size_t i = 0, winding = 0; i + 1 < crossings.size(); ++i) {
        const bool goesOn = winding != 0;  // into a part that overlaps
        // A step of -1 wraps around in the unsigned sum, which does no harm as it is only compared
        // with 0. Crossings at 0, 1, 2 and 3 with steps +1, +1, -1, -1 give one stroke of width 3,
        // not two that overlap.
        winding += static_cast<size_t>(crossings[i].second);
        if (winding == 0) continue;
        if (!goesOn) strokes.push_back(0);
        strokes.back() += crossings[i + 1].first - crossings[i].first;
    }
    return strokes;
}

double InkAt(const Edges& edges, double y) {
    const std::vector<double> strokes = StrokesAt(edges, y);
    return std::accumulate(strokes.begin(), strokes.end(), 0.0);
}

// Goes through the font's own encoding and back. Nothing when the font can't encode the letter or
// its bytes don't decode to exactly one code.
std::optional<TextCode> CodeOf(const PageFont& font, char16_t letter) {
    std::string bytes;
    std::vector<TextCode> codes;
    if (!font.Encode({&letter, 1}, bytes)) return {};
    font.Decode(bytes, codes);
    return codes.size() == 1 ? std::optional(codes[0]) : std::nullopt;
}

std::optional<Edges> LetterOf(const PageFont& font, char16_t letter) {
    const std::optional<TextCode> code = CodeOf(font, letter);
    base::GlyphOutline outline;
    if (!code || !font.Outline(*code, outline) || outline.verbs.empty()) return {};
    return EdgesOf(outline);
}

// Whether a font has bitmaps for glyphs: these are measured in dots.
bool IsOfBitmaps(const PageFont& font) {
    constexpr double kUsualUnit = 0.002;
    return font.AsType3() && std::abs(font.AsType3()->fontMatrix.a) > kUsualUnit;
}

// Needs at least one edge, which LetterOf ensures. The start of each edge is enough, since in
// closed contours every point starts one.
Rect BoxOf(const Edges& edges) {
    Rect box{edges[0].first.x, edges[0].first.y, edges[0].first.x, edges[0].first.y};
    for (const auto& [from, to] : edges) box = box.United({from.x, from.y, from.x, from.y});
    return box;
}

// Reorders the numbers and must not get an empty list. Of an even count it takes the upper of the
// two in the middle: the third of four.
double Middle(std::vector<double>& numbers) {
    const auto middle = numbers.begin() + static_cast<ptrdiff_t>(numbers.size() / 2);
    std::ranges::nth_element(numbers, middle);
    return *middle;
}

// How much thinner round letters are at their top and bottom than at their sides.
std::optional<double> ContrastOf(const PageFont& font) {
    std::vector<double> contrasts;
    for (const char16_t letter : std::u16string_view(u"oOecdbpqCDGQ0")) {
        std::optional<Edges> edges = LetterOf(font, letter);
        if (!edges) continue;
        const Rect box = BoxOf(*edges);
        const std::vector<double> sides = StrokesAt(*edges, box.y0 + 0.4 * box.Height());
        // With x and y swapped, a level line at the middle of the box's width runs down through
        // the letter, so the same function measures the top and bottom strokes. The box was taken
        // before the swap, hence its x here.
        for (auto& [from, to] : *edges) std::swap(from.x, from.y), std::swap(to.x, to.y);
        const std::vector<double> ends = StrokesAt(*edges, (box.x0 + box.x1) / 2);
        if (!sides.empty() && !ends.empty()) {
            // The thinnest end against the thickest side: 0.03 over 0.1 gives 0.3, while even
            // strokes come near 1.
            contrasts.push_back(std::ranges::min(ends) / std::ranges::max(sides));
        }
    }
    return contrasts.empty() ? std::nullopt : std::optional(Middle(contrasts));
}

// Whether a glyph is made of rectangles beside each other. One in another is the frame of a letter that is missing.
bool IsOfBars(const base::GlyphOutline& outline) {
    constexpr int kMostPoints = 5;
    std::vector<Rect> boxes;
    int points = 0;
    for (size_t i = 0; i < outline.verbs.size(); ++i) {
        // One point per verb holds because the first curve ends the function. Five points allow
        // four corners and a return to the first.
        const Point to{outline.points[2 * i], outline.points[2 * i + 1]};
        if (outline.verbs[i] == base::OutlineVerb::Move) {
            boxes.push_back({to.x, to.y, to.x, to.y});
            points = 0;
        } else if (outline.verbs[i] != base::OutlineVerb::Line) {
            return false;
        }
        const Point from = points > 0 ? Point{outline.points[2 * i - 2], outline.points[2 * i - 1]} : to;
        if (++points > kMostPoints || (from.x != to.x && from.y != to.y)) return false;
        boxes.back() = boxes.back().United({to.x, to.y, to.x, to.y});
    }
    return std::ranges::adjacent_find(boxes, [](const Rect& one, const Rect& other) {
               const Rect both = one.United(other);
               return both == one || both == other;
           }) == boxes.end();
}

// Compares the first narrow and the first wide letter that the font can encode: 0.6 and 0.6 are
// fixed, 0.25 and 0.8 are not. If either is missing its width is 0, and the answer is false.
bool IsFixedPitch(const PageFont& font) {
    constexpr double kRounding = 0.002;
    const auto widthOfFirst = [&](std::u16string_view letters) {
        for (const char16_t letter : letters)
            if (const std::optional<TextCode> code = CodeOf(font, letter)) return code->width;
        return 0.0;
    };
    const double narrow = widthOfFirst(u"iltjfrI1"), wide = widthOfFirst(u"mwMWNOhnd");
    return narrow > 0 && std::abs(wide - narrow) <= kRounding * wide;
}

PageFont::LetterLook LookOf(const PageFont& font) {
    // Letters that stand on upright stems, those with a single one first
    constexpr std::u16string_view kLetters = u"liIrTfFPnmhHkpqNMK";
    constexpr size_t kWithOneStem = 8;
    constexpr double kFoot = 0.02, kStem = 0.25, kWider = 1.45;  // of the size; how much wider a stem with serifs ends
    constexpr double kBold = 0.112, kSansContrast = 0.54;
    PageFont::LetterLook look;
    look.isFixedPitch = IsFixedPitch(font);
    // Sizes in dots can't be held against limits in parts of the em, so stem and weight keep their
    // defaults.
    if (IsOfBitmaps(font)) {
        look.hasSerifs = true;
        return look;
    }
    int with = 0, without = 0;
    std::vector<double> stems;
    for (size_t i = 0; i < kLetters.size(); ++i) {
        const std::optional<Edges> edges = LetterOf(font, kLetters[i]);
        const double stem = edges ? InkAt(*edges, kStem) : 0;
        if (stem <= 0) continue;
        // A serif widens the foot: with a stem of 0.1, more than 0.145 of ink near the line counts
        // as one.
        ++(InkAt(*edges, kFoot) > kWider * stem ? with : without);
        // Ink is summed over the whole line, so letters with two stems would give a double width
        // here.
        if (i < kWithOneStem) stems.push_back(stem);
    }
    const std::optional<double> contrast = ContrastOf(font);
    // Slanted small letters end in a curve, and typewriters have serifs on even strokes.
    if (with + without > 0 || contrast) {
        // Serifs on more than a third of the letters suffice: 7 with and 11 without pass, 6 and 12
        // don't. Strong contrast suffices by itself.
        look.hasSerifs = (contrast && *contrast < kSansContrast) || 2 * with > without;
    }
    if (!stems.empty()) look.stem = Middle(stems);
    if (!stems.empty()) look.isBold = look.stem > kBold;
    return look;
}

}  // namespace

// Measured once per font, and other threads wait for the result. What LookOf calls must not ask
// for the look of the same font, since that would wait for itself.
const PageFont::LetterLook& PageFont::LookOfLetters() const {
    std::call_once(isLookKnown_, [&] { look_ = LookOf(*this); });
    return look_;
}

bool AreLatin(const PageFont& font) {
    constexpr double kHeight = 0.2, kLeastShare = 0.62;  // of the size, and of the letters
    constexpr size_t kLeast = 8;
    constexpr std::u16string_view kWithOneStroke = u"cfilrtFILPTY", kWithTwo = u"abdhnopquADHNORU";
    size_t known = 0, alike = 0;
    const auto count = [&](std::u16string_view letters, size_t strokes) {
        for (const char16_t letter : letters) {
            const std::optional<TextCode> code = CodeOf(font, letter);
            const std::optional<Edges> edges = LetterOf(font, letter);
            // The code may be read here because LetterOf succeeds only when CodeOf does. Guessed
            // text proves nothing about the shapes, so it isn't counted.
            if (!edges || font.IsTextGuessed(code->code)) continue;
            ++known;
            alike += StrokesAt(*edges, kHeight).size() == strokes;
        }
    };
    count(kWithOneStroke, 1);
    count(kWithTwo, 2);
    // With all 28 letters known, 18 must have the expected count of strokes, as 0.62 of 28 is
    // 17.36.
    return known < kLeast || static_cast<double>(alike) > kLeastShare * static_cast<double>(known);
}

double ScaleToMatch(const PageFont& font, const SubstituteFont& other, char16_t letter) {
    constexpr double kLeast = 0.8, kMost = 1.25;
    const bool isDigit = letter >= u'0' && letter <= u'9', isCapital = base::FoldCase(letter) != letter;
    std::vector<double> scales;
    for (const char16_t like : std::u16string_view(isDigit     ? u"0123456789"
                                                   : isCapital ? u"HIETLNMDBPRKFXZ"
                                                               : u"xzuvwnrmeaoscs")) {
        const std::optional<Edges> own = LetterOf(font, like);
        base::GlyphOutline outline;
        if (!own || !other.Outline({&like, 1}, 0, outline) || outline.verbs.empty()) continue;
        // Compares the tops above the base line, not the full heights: 0.55 against 0.5 gives 1.1.
        scales.push_back(BoxOf(*own).y1 / BoxOf(EdgesOf(outline)).y1);
    }
    const double scale = scales.empty() ? 1 : Middle(scales);
    return scale >= kLeast && scale <= kMost ? scale : 1;  // else its small letters are drawn as capitals
}

// A single letter with another shape settles it as false; letters without an outline don't count
// either way.
bool AreBars(const PageFont& font) {
    constexpr int kFewest = 2;
    int bars = 0;
    // "I", "i" and "l" are bars in other fonts, too.
    for (const char16_t letter : std::u16string_view(u"0123456789ABCDEFGHJKLMNOPQRSTUVWXYZabcdefghjkmnopqrstuvwxyz")) {
        const std::optional<TextCode> code = CodeOf(font, letter);
        base::GlyphOutline outline;
        if (!code || !font.Outline(*code, outline) || outline.verbs.empty()) continue;
        if (!IsOfBars(outline)) return false;
        ++bars;
    }
    return bars >= kFewest;
}

}  // namespace tavro
