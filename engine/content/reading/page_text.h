#pragma once

#include <algorithm>
#include <cstdint>
#include <deque>
#include <memory>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/content/operators/content_ops.h"
#include "engine/fonts/page_font.h"

namespace tavro {

// A font of a page with the measures of its lines, in parts of the font size.
struct RunFont {
    std::shared_ptr<const PageFont> face;
    int32_t tableObject = 0;  // its number when it stands in the document's own table
    double em = 1;            // how large its letters are: Type 3 fonts may be drawn to any scale
    double ascent = 0, descent = 0;
    bool isOfExtGState = false;  // selected by gs somewhere, so that the last Tf need not name it
    bool isEmpty = false;        // its letters draw nothing: design tools lay such a text over drawn ones
};

struct TextGlyph {
    float start, end;  // along the run, without the spacing behind it
    uint32_t byte;     // where its code begins in the run's bytes
    uint32_t unit;     // and its characters in the run's text; it may have none
};

// One shown string. What it points to lives as long as the PageText that it is in. A run has a space of its own: the
// baseline begins at (0, 0), goes the way in which the text is written along x, and letters rise along y. Lengths in it
// are text space units.
struct TextRun {
    std::u16string_view text;
    std::string_view raw;
    std::span<const TextGlyph> glyphs;
    const RunFont* font = nullptr;
    Matrix toPage;        // from the run's space to the page's user space
    double fontSize = 0;  // not negative
    double advance = 0;   // how far it moves the text that follows
    float size = 0;       // of its letters on the page
    float scale = 0;      // of lengths along it on the page
    float stretch = 1;    // how wide its letters are against those of the font
    float hang = 0;       // how far the baseline of its line is below its own

    int32_t OpSeq = 0;        // the text-showing operator, counted from 1 over the page and its forms
    int32_t opIndex = -1;     // that operator among the page's own operations; -1 within a form
    int32_t itemIndex = 0;    // among the ShownItems of that operator
    int32_t actualText = -1;  // in PageText::actualTexts
    uint32_t color = 0;       // 0x00BBGGRR, when TextOptions asked for it
    // Which way the run's line is read, where marked content says so.
    enum class Order : uint8_t { Unknown, FromLeft, FromRight } lineOrder = Order::Unknown;
    int32_t annotation = 0;      // the annotation or field that shows it, counted from 1; 0 for the page itself
    bool isOfDrawing = false;    // and that is a stamp, a shape, ink, a callout
    bool isHidden = false;       // in a layer that does not show
    bool isInvisible = false;    // without paint or opacity, as the recognised text of a scan is
    bool isWatermark = false;    // as its marked content says
    bool isOutlined = false;     // filled and stroked, which makes it bolder than its font
    bool isHollow = false;       // with a line around nothing, or around white
    const Rect* clip = nullptr;  // the box around what the clipping path shows; null for all

    double X() const { return toPage.e; }
    double Y() const { return toPage.f; }
    Point At(double along, double above) const { return toPage.Apply(Point{along, above}); }

    // Where the characters and the code of a glyph end.
    size_t UnitEnd(size_t glyph) const { return glyph + 1 < glyphs.size() ? glyphs[glyph + 1].unit : text.size(); }
    size_t ByteEnd(size_t glyph) const { return glyph + 1 < glyphs.size() ? glyphs[glyph + 1].byte : raw.size(); }
    size_t GlyphOfUnit(size_t unit) const {
        return static_cast<size_t>(std::ranges::upper_bound(glyphs, unit, {}, &TextGlyph::unit) - glyphs.begin()) - 1;
    }
};

// Where a unit of a run's text begins and ends along the run. The letters of a ligature share its width.
struct CharExtent {
    double start, end;
};
CharExtent CharOffsetInRun(const TextRun& run, size_t unit);

// What a letter of a run stands for: fonts of signs have codes of their own, and a square that is drawn hollow is an
// empty box.
char16_t MeaningOfSign(const TextRun& run, char16_t unit);

// Whether the file says what other glyphs of the font mean, but not this one: its code alone tells little.
bool IsTextGuessed(const TextRun& run, size_t unit);

// Marked content that says what its glyphs stand for.
struct ActualText {
    int32_t opIndex = -1;  // of the page's own BDC that holds the text; -1 when it stands elsewhere
    size_t firstRun = 0, endRun = 0;
    bool differs = false;  // from what the fonts say; the runs have the actual text then
    // One right-to-left letter behind a glyph that shows nothing: it stands there, wherever its own glyphs are drawn.
    bool standsAtFirst = false;
};

// What a page shows as text, its forms included, in the order in which it is drawn. Immutable once made.
struct PageText {
    std::vector<TextRun> runs;
    std::vector<ActualText> actualTexts;
    struct WhiteBox {
        Rect box;
        int32_t annotation;  // as runs count them: it hides the page and those before
    };
    std::vector<WhiteBox> whiteBoxes;
    // Fields that are on, if they were asked for. Those that tick a letter of the page, such as a square, aren't here:
    // that letter is kTick.
    std::vector<Rect> ticks;
    Rect visibleBox;
    bool hasRightToLeft = false;  // Hebrew, Arabic and their like

    PageText() = default;
    PageText(const PageText&) = delete;
    PageText& operator=(const PageText&) = delete;

    const TextRun& Run(int32_t index) const { return runs[static_cast<size_t>(index)]; }
    // Gives a run its characters and glyphs.
    void Store(TextRun& run, std::u16string_view text, std::span<const TextGlyph> glyphs);

    // What the runs point into
    std::pmr::monotonic_buffer_resource memory;
    std::vector<std::shared_ptr<const PsrContent>> contents;
    std::deque<RunFont> fonts;
    std::deque<Rect> clips;
};

}  // namespace tavro
