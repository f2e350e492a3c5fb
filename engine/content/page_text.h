#pragma once

#include <cmath>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/content/content_ops.h"
#include "engine/document/object_cache.h"
#include "engine/document/page_content.h"
#include "engine/fonts/page_font.h"

namespace tavro {

// One shown string, an operand of a text-showing operator, or one of its codes when they stand far apart. Texts and
// offsets live as long as the PageText they are in. A run has a space of its own: the baseline begins at (0, 0), goes
// the way in which the text is written along x, and letters rise along y. Lengths in it are text space units.
struct TextRun {
    std::u16string_view text;
    const float* offsets = nullptr;  // where each unit of the text begins, and the end: text.size() + 1
    Matrix toPage;                   // from the run's space to the page's user space
    double fontSize = 0;             // not negative
    double advance = 0;              // the length of the run
    const PageFont* font = nullptr;
    std::string_view raw;  // its bytes

    int32_t OpSeq = 0;        // the text-showing operator, counted from 1 over the page and its forms
    int32_t opIndex = -1;     // that operator among the page's own operations; -1 within a form
    int32_t stringIndex = 0;  // among the strings of that operator
    int32_t rawStart = 0;     // where `raw` begins in the string

    double X() const { return toPage.e; }
    double Y() const { return toPage.f; }
    double Size() const { return fontSize * std::hypot(toPage.c, toPage.d); }  // on the page
    Point At(double along, double above) const { return toPage.Apply(Point{along, above}); }
    Point End() const { return At(advance, 0); }
};

// Where each code of a run begins in its bytes and in its text; one more for the end.
struct CodePlace {
    size_t byte, unit;
};
std::vector<CodePlace> CodesOf(const TextRun& run);

// What a page shows as text, its forms included, in the order in which it is drawn. Immutable once made.
struct PageText {
    std::vector<TextRun> runs;
    Rect visibleBox;
    bool hasRightToLeft = false;  // Hebrew, Arabic and their like

    PageText() = default;
    PageText(const PageText&) = delete;
    PageText& operator=(const PageText&) = delete;

    // What the runs point into
    std::pmr::monotonic_buffer_resource memory;
    std::vector<std::shared_ptr<const PsrContent>> contents;
    std::vector<std::shared_ptr<const PageFont>> fonts;
};

// A unit of a script that is written from right to left.
inline bool IsRightToLeft(char16_t unit) {
    return (unit >= 0x0590 && unit <= 0x08FF) || (unit >= 0xFB1D && unit <= 0xFDFF) ||
           (unit >= 0xFE70 && unit <= 0xFEFC);
}

// `ops` are the operations of the page's own content, `above` lies on top of it.
std::shared_ptr<const PageText> CollectTextRuns(const PageContent& page, std::shared_ptr<const PsrContent> ops,
                                                std::span<const ExtraForm> above, ObjectCache& cache);

}  // namespace tavro
