#include "engine/api/page_tables.h"

#include "engine/content/reading/placed_words.h"
#include "engine/document/api/api_frame.h"
#include "engine/render/text_of_page.h"

namespace tavro {

int32_t pdfReadTextItems(Handle document, int32_t number, PageTextItems* items) {
    if (!items) return 0;
    *items = {};
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        GraphicsFinder graphics;
        const std::shared_ptr<const PageText> page = TextOfPage(doc, number - 1, true, &graphics);
        if (!page) return false;
        *items = PlaceWords(*page, JoinTextRuns(*page, ReadableRuns(*page)), graphics.Rules());
        items->hasGraphics = graphics.HasFound();
        return true;
    });
}

}  // namespace tavro
