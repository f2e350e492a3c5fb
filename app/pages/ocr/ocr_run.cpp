#include "app/pages/ocr/ocr_run.h"

#include <algorithm>

#include "app/pages/common/page_edits.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

constexpr int32_t kInvisibleText = 3, kFilledText = 0;
constexpr double kSmallestFont = 2, kNoWidth = 0.01;

// Writes a word as high as its box, and stretched to the box's width.
bool WriteWord(tavro::Handle document, const OcrWord& word, double pageHeight) {
    const double size = std::max(word.box.Height(), kSmallestFont);
    if (tavro::SetFont(document, u"Helvetica", 0, size, true) < 0) return false;
    const double natural = tavro::pdfTextWidth(document, word.text.c_str());
    const double stretch = natural > kNoWidth && word.box.Width() > kNoWidth ? word.box.Width() / natural : 1;
    const double matrix[] = {stretch, 0, 0, 1, word.box.x0, pageHeight - word.box.y1 + kOcrDescent * size};
    return tavro::pdfWriteTextMatrix(document, matrix, word.text.c_str());
}

void WriteOcrWords(tavro::Handle document, const OcrPageResult& page, OcrResult& result) {
    const PageDrawing drawing(document, page.page);
    if (!drawing.IsOpen()) return;
    const double height = GeometryOf(document, page.page).Height();
    tavro::pdfSetTextRenderMode(document, kInvisibleText);
    for (const OcrWord& word : page.words) result.wordsWritten += WriteWord(document, word, height);
    tavro::pdfSetTextRenderMode(document, kFilledText);
    ++result.pagesWritten;
}

void WritePages(const std::vector<OcrPageResult>& pages, OcrResult& result) {
    const WaitCursor wait;
    EditScope scope(u"OCR", pages[0].page);
    for (const OcrPageResult& page : pages) {
        scope.AddPage(page.page);
        WriteOcrWords(ActiveDocument(), page, result);
    }
    if (result.pagesWritten == 0) return scope.Cancel();
    // An older undo step would put the content back as it was without the words.
    if (result.wordsWritten > 0) DropUndoHistory();
}

}  // namespace

OcrResult RunOcr(const PageList& pages, const OcrOptions& options) {
    OcrResult result;
    if (!IsLanguageCode(options.language)) {
        result.firstError = u"The language code is not valid: " + base::DecodeUtf8(options.language);
        return result;
    }
    const tavro::Handle document = ActiveDocument();
    const uint64_t serial = DocumentSerial();
    std::vector<OcrPageResult> read;
    result.cancelled = !RunWithProgress(u"Quick Recognition (OCR)", u"", [&](Progress& progress) {
        const int64_t total = std::ssize(pages);
        for (int64_t done = 0; done < total && !progress.Cancelled(); ++done) {
            const int32_t number = pages[static_cast<size_t>(done)];
            const std::u16string text = u"Recognising page " + base::IntToWide(number) + u"  (" +
                                        base::IntToWide(done + 1) + u" of " + base::IntToWide(total) + u")...";
            progress.Report(text, done, total > 1 ? total : 0);
            OcrPageResult page = RecognisePage(document, number, options, progress.CancelFlag());
            if (result.firstError.empty()) result.firstError = page.error;
            if (page.isRead) read.push_back(std::move(page));
        }
    });
    result.cancelled |= DocumentSerial() != serial;
    if (!read.empty() && DocumentSerial() == serial) WritePages(read, result);
    return result;
}

}  // namespace rireriredor::pages
