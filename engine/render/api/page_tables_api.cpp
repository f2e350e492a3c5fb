/*
 * Reads the placed words of one page, and the marks around them that tell of tables, in one walk
 * over the page. GraphicsAndInk is the observer of that walk and passes what it sees on to two
 * collectors, so rules and ink are ready once the text is read. The annotations' drawings are then
 * added to the ink, and check boxes and known cells are looked for last, since both work on the
 * finished ink.
 */
#include "engine/api/page_tables.h"

#include "engine/api/page_blocks.h"
#include "engine/blocks/drawings/check_boxes.h"
#include "engine/blocks/tables/known_tables.h"
#include "engine/content/reading/corrected_text.h"
#include "engine/content/reading/placed_words.h"
#include "engine/document/api/api_frame.h"
#include "engine/render/page_marks.h"
#include "engine/render/text_of_page.h"

namespace tavro {
namespace {

// Tells both what a page shows.
class GraphicsAndInk final : public ContentObserver {
  public:
    explicit GraphicsAndInk(const Rect& visibleBox) : ink(visibleBox) {}

    void Operation(const PsrOp& op, const TextGState& state, const Matrix& tm, std::span<const TextRun> runs) override {
        graphics.Operation(op, state, tm, runs);
        ink.Operation(op, state, tm, runs);
    }
    void Image(const Matrix& ctm, bool isOpaque) override {
        graphics.Image(ctm, isOpaque);
        ink.Image(ctm, isOpaque);
    }
    void Annotations() override { graphics.Annotations(); }
    void BeginForm(const Matrix& matrix, const std::optional<Rect>& bbox) override { ink.BeginForm(matrix, bbox); }
    void EndForm() override { ink.EndForm(); }
    void HideContent(bool isHidden) override { ink.HideContent(isHidden); }

    GraphicsFinder graphics;
    PageInk ink;
};

}  // namespace

int32_t pdfReadTextItems(Handle document, int32_t number, PageTextItems* items, const std::vector<ContentTag>* tags) {
    if (!items) return 0;
    *items = {};
    // The items are emptied before this, so a failed read leaves no old words in them.
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        const TTavroPdfPage* const record = doc.PageAt(number - 1);
        // A page that is not there gets a box wide enough for anything, only to build the
        // observer; the null text below then ends the call.
        GraphicsAndInk shown(record ? record->Geometry().VisibleBox() : Rect{-1e6, -1e6, 1e6, 1e6});
        const std::shared_ptr<const PageText> page = TextOfPage(doc, number - 1, true, &shown, true, true);
        if (!page) return false;
        const std::vector<int32_t> runs = ReadableRuns(*page);
        *items = PlaceWords(*page, JoinCorrectedRuns(*page, runs), shown.graphics.Rules());
        items->hasGraphics = shown.graphics.HasFound();
        const GlyphCount count = CountGlyphs(*page, runs);
        items->glyphs = count.all;
        items->unreadable = count.unreadable;
        const PageMarks marks = MarksOfPage(doc, number - 1);
        shown.ink.AddAnnotations(marks.drawings, {}, {}, marks.allFields);
        AddCheckBoxes(*items, SheetOf(*items, shown.ink, number), shown.ink, page->ticks);
        // Null tags count as an empty list.
        FindKnownCells(*items, shown.ink, number, tags ? *tags : std::vector<ContentTag>());
        return true;
    });
}

}  // namespace tavro
