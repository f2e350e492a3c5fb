/*
 * Opens the current page or template for drawing and hands out a builder that turns the caller's
 * coordinates into those of the content. On first use, text that is already there is wrapped in q
 * and Q by SetApart, and the page's drawnOn flag keeps this from happening again until BeginApart
 * clears it. An origin at the top travels as a positive height; a height of 0 means that y runs up
 * from the bottom.
 */
#include "engine/generate/content_builder.h"

#include <utility>

#include "engine/content/operators/content_ops.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/drawing_state.h"

namespace tavro {
namespace {

// How content leaves the graphics state behind it.
struct OpenEnds {
    int surplusRestores = 0;  // Q operators that have no q before them
    int missingRestores = 0;
    bool inText = false;
};

// While scanning, missingRestores is the number of q still open, so a Q counts as surplus only at
// depth 0. "Q Q q" gives 2 surplus and 1 missing.
OpenEnds FindOpenEnds(const PsrContent& content) {
    OpenEnds ends;
    for (const PsrOp& op : content.ops) {
        if (op.op == PsrOperator::Save) ++ends.missingRestores;
        if (op.op == PsrOperator::BeginText) ends.inText = true;
        if (op.op == PsrOperator::EndText) ends.inText = false;
        if (op.op != PsrOperator::Restore) continue;
        if (ends.missingRestores > 0) {
            --ends.missingRestores;
        } else {
            ++ends.surplusRestores;
        }
    }
    return ends;
}

}  // namespace

// The imported bytes themselves stay as they are.
void SetApart(ContentStreamWriter& content) {
    const OpenEnds ends = FindOpenEnds(*ParseContentOps(content.text));
    std::string before, after = "\n";  // many streams end with their last letter
    // One more than the surplus, so that a pair still encloses everything: 2 surplus and 1 missing
    // give 3 q before and 2 Q after, which ends at depth 0.
    for (int i = 0; i <= ends.surplusRestores; ++i) before += "q\n";
    // Q is not allowed inside a text object, so ET has to come first.
    if (ends.inText) after += "ET\n";
    for (int i = 0; i <= ends.missingRestores; ++i) after += "Q\n";
    content.text.insert(0, before);
    content.text += after;
}

ContentBuilder::ContentBuilder(TTavroPdfPage& target, ContentStreamWriter& writer, double heightFromTop)
    : page(target), content(writer), fromTop_(heightFromTop > 0), height_(heightFromTop) {}

Rect ContentBuilder::BoxAt(double x, double y, double width, double height) const {
    // With a height of 800, y 100 and a box 50 high, the corners lie at 700 and 650; Normalised
    // puts them in order.
    const Point from = At(x, y), to = At(x + width, y + height);
    return Rect{from.x, from.y, to.x, to.y}.Normalised();
}

Matrix ContentBuilder::InContent(const Matrix& matrix) const {
    // The flip is its own inverse, so a shift by 10 downwards becomes one by -10 in the content.
    const Matrix flip{1, 0, 0, -1, 0, height_};
    return fromTop_ ? flip * matrix * flip : matrix;
}

void ContentBuilder::Concat(const Matrix& m) {
    content({m.a, m.b, m.c, m.d, m.e, m.f}, "cm");
}

void ContentBuilder::DrawXObjectMatrix(const std::string& name, const Rect& bbox, const Rect& box, const Matrix& turn) {
    // An empty bbox counts as 1 wide, which avoids a division by zero.
    const double sx = box.Width() / (bbox.Width() > 0 ? bbox.Width() : 1);
    const double sy = box.Height() / (bbox.Height() > 0 ? bbox.Height() : 1);
    content({}, "q");
    // `turn` acts first, in the form's own coordinates. The offsets then bring the bbox's corner
    // to the box's: x0 10, scale 0.25 and box.x0 100 give 2.5 + 97.5 = 100.
    Concat(turn * Matrix{sx, 0, 0, sy, box.x0 - sx * bbox.x0, box.y0 - sy * bbox.y0});
    content(name, "Do")({}, "Q");
}

std::optional<ContentBuilder> CurrentContentBuilder(TTavroPdfDoc& doc) {
    TTavroPdfPage* page = CurrentPage(doc);
    if (!page) return std::nullopt;
    ContentStreamWriter& content = ContentWriter(*page);
    if (!std::exchange(page->drawnOn, true)) {
        if (!content.text.empty()) SetApart(content);
        const Rect box = page->mediaBox.value_or(Rect{});
        // Written after the bracket, so that it moves only new content, and once, since a second
        // one would add to it.
        if (box.x0 != 0 || box.y0 != 0) content({1, 0, 0, 1, box.x0, box.y0}, "cm");
    }
    const bool isTemplate = !doc.drawing->openTemplates.empty();
    const double height = isTemplate ? page->height : OpenPageHeight(doc);
    return ContentBuilder(*page, content, doc.drawing->origin == 1 ? height : 0);
}

void BeginApart(TTavroPdfPage& page) {
    ContentStreamWriter& content = ContentWriter(page);
    if (!content.text.empty()) SetApart(content);
    // SetApart has closed each open q, so the tracked state and its stack must start over too.
    // Clearing drawnOn makes the next drawing call bracket the appended text and write the media
    // box offset again.
    content.state = {};
    content.saved.clear();
    page.drawnOn = false;
}

}  // namespace tavro
