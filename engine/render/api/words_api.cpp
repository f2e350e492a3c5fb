/*
 * Gives callers outside the engine a page's words and a way to delete its invisible text. Each
 * function takes a page number counted from 1, lowers it by one for the engine, and works inside
 * the callback of ReadDocument or ChangeDocument.
 */
#include "engine/api/words.h"

#include "engine/content/editing/invisible_text.h"
#include "engine/content/reading/page_words.h"
#include "engine/document/api/api_frame.h"
#include "engine/render/text_of_page.h"

namespace tavro {

int32_t pdfReadShownPage(Handle document, int32_t number, TShownPage* facts, WordCallback callback, void* userData) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        GraphicsFinder graphics;
        // This call also feeds `graphics`, so HasFound has its answer only afterwards.
        const std::shared_ptr<const PageText> page = TextOfPage(doc, number - 1, true, &graphics);
        if (!page) return false;
        const std::vector<int32_t> runs = ReadableRuns(*page);
        if (facts) {
            const GlyphCount count = CountGlyphs(*page, runs);
            *facts = {count.all, count.unreadable, graphics.HasFound()};
        }
        // Facts and callback are both optional: without a callback the facts are filled in and no
        // words are gathered.
        if (!callback) return true;
        ForEachWord(*page, JoinTextRuns(*page, runs), [&](const PageWord& word) {
            // The struct is a local that points into `word`, so the callback must copy whatever it
            // wants to keep.
            const TShownWord shown{word.text.data(),  static_cast<int32_t>(word.text.size()),
                                   word.followsBlank, word.start.x,
                                   word.start.y,      word.end.x,
                                   word.end.y,        word.size,
                                   word.isInvisible};
            callback(userData, &shown);
        });
        return true;
    });
}

int32_t pdfDeleteInvisibleText(Handle document, int32_t page) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return DeleteInvisibleText(doc, page - 1); });
}

}  // namespace tavro
