#include "engine/content/reading/hanging_signs.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

namespace tavro {
namespace {

constexpr std::u16string_view kSigns =
    u"()[]{}|/\\\u2016\u2210\u220F\u2211\u221A\u222B\u222E\u22C0\u22C1\u22C2\u22C3\u2308\u2309\u230A\u230B\u27E8\u27E9"
    u"\u2A00\u2A01\u2A02\u2A04\u2A06";

struct InkHeight {
    double top = 0, bottom = 0;  // above the baseline, in parts of the size
    // Brackets and sums are centred on the axis of the formula.
    double Hang() const {
        constexpr double kAxis = 0.25;
        return kAxis - (top + bottom) / 2;
    }
};

InkHeight InkOfFirstGlyph(const TextRun& run) {
    std::vector<TextCode> codes;
    run.font->face->Decode(run.raw.substr(0, run.ByteEnd(0)), codes);
    base::GlyphOutline outline;
    if (codes.size() != 1 || !run.font->face->Outline(codes[0], outline) || outline.points.empty()) return {};
    InkHeight ink{-HUGE_VAL, HUGE_VAL};
    for (size_t i = 1; i < outline.points.size(); i += 2) {
        ink.top = std::max<double>(ink.top, outline.points[i]);
        ink.bottom = std::min<double>(ink.bottom, outline.points[i]);
    }
    return std::isfinite(ink.top + ink.bottom) ? ink : InkHeight{};
}

// Takes the text of a run away. Its glyphs stay, as those of a string whose font knows no characters do.
void TakeText(PageText& page, TextRun& run) {
    std::vector<TextGlyph> glyphs(run.glyphs.begin(), run.glyphs.end());
    for (TextGlyph& glyph : glyphs) glyph.unit = 0;
    page.Store(run, {}, glyphs);
}

// TeX's older fonts lack the quotation marks that open below. It lowers a closing one in front of the quoted text.
void FindLowQuotes(PageText& page) {
    constexpr double kLeast = 0.4, kMost = 0.7, kNear = 0.15, kAlike = 0.1;  // of the size
    for (size_t i = 0; i + 1 < page.runs.size(); ++i) {
        TextRun& quote = page.runs[i];
        const TextRun& quoted = page.runs[i + 1];
        const bool isDouble = quote.text == u"\u201D";
        if ((!isDouble && quote.text != u"\u2019") || !quote.toPage.IsInvertible()) continue;
        const Point way = quote.toPage.Inverted().Apply(Point{quoted.X(), quoted.Y()});
        if (std::abs(way.x - quote.advance) > kNear * quote.fontSize || way.y < kLeast * quote.fontSize ||
            way.y > kMost * quote.fontSize || std::abs(quoted.size - quote.size) > kAlike * quote.size)
            continue;
        // On the line of a word that it touches it closes a quotation, and what stands higher is the mark of a note.
        if (i > 0 && page.runs[i - 1].toPage.IsInvertible()) {
            const TextRun& before = page.runs[i - 1];
            const Point end = before.toPage.Inverted().Apply(Point{quote.X(), quote.Y()});
            if (std::abs(end.x - before.advance) < kNear * before.fontSize && std::abs(end.y) < kNear * before.fontSize)
                continue;
        }
        const std::vector<TextGlyph> glyphs(quote.glyphs.begin(), quote.glyphs.end());
        page.Store(quote, isDouble ? u"\u201E" : u"\u201A", glyphs);
        quote.hang = static_cast<float>(-way.y);
    }
}

}  // namespace

void FindHangingSigns(PageText& page) {
    constexpr double kHighest = 0.1, kDeepest = -0.5;  // of the ink of what hangs
    constexpr double kSamePlace = 0.05;                // of the size
    constexpr size_t kMost = 3;                        // signs in a row
    std::map<std::pair<const RunFont*, std::string_view>, InkHeight> known;
    TextRun* stroke = nullptr;
    InkHeight ofStroke;
    for (TextRun& run : page.runs) {
        TextRun* const above = std::exchange(stroke, nullptr);
        if (run.text.empty() || run.text.size() > kMost || run.text.find_first_not_of(kSigns) != run.text.npos)
            continue;
        if (run.font->face->IsVertical() || run.font->face->AsType3()) continue;
        const auto [place, isNew] = known.try_emplace({run.font, run.raw.substr(0, run.ByteEnd(0))});
        if (isNew) place->second = InkOfFirstGlyph(run);
        const InkHeight& ink = place->second;
        if (ink.top > kHighest || ink.bottom > kDeepest) continue;
        run.hang = static_cast<float>(ink.Hang() * run.fontSize);
        if (run.text != u"|" && run.text != u"\u2016") continue;
        // High strokes are made of several, one below the other. The first stands for them all.
        stroke = &run;
        if (above && above->font == run.font && above->text == run.text && above->toPage.IsInvertible()) {
            const Point way = above->toPage.Inverted().Apply(Point{run.X(), run.Y()});
            const double height = ofStroke.top - ofStroke.bottom, slack = kSamePlace * run.fontSize;
            if (std::abs(way.x) < slack && std::abs(way.y - ofStroke.bottom * run.fontSize) < slack && height > 0) {
                ofStroke.bottom += ink.bottom;
                above->hang = static_cast<float>(ofStroke.Hang() * run.fontSize);
                TakeText(page, run);
                stroke = above;
                continue;
            }
        }
        ofStroke = ink;
    }
    FindLowQuotes(page);
}

}  // namespace tavro
