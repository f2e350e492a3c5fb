#include "app/pages/ocr/ocr_run.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "app/pages/common/page_edits.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "engine/api/words.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

constexpr int32_t kInvisibleText = 3, kFilledText = 0;
constexpr char16_t kUndoLabel[] = u"Recognize Text";
constexpr double kSmallestFont = 2, kNoWidth = 0.01;

tavro::Point MiddleOf(const tavro::Rect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}

// Leads to where a word belongs on the page, but level: many programs take one that slopes for several.
tavro::Matrix ToPageLevel(const tavro::Matrix& toPage, tavro::Point middle) {
    const tavro::Matrix level{std::round(toPage.a), std::round(toPage.b), std::round(toPage.c), std::round(toPage.d)};
    const tavro::Point from = level.Apply(middle), to = toPage.Apply(middle);
    return level * tavro::Matrix::Translate(to.x - from.x, to.y - from.y);
}

// Writes a word as high as its box, and stretched to the box's length.
bool WriteWord(tavro::Handle document, const OcrWord& word, const tavro::Matrix& toPage, double pageHeight) {
    const tavro::Matrix upright = UprightFrom(word.turn);
    const tavro::Rect box = upright.Apply(word.box);
    const double size = std::max(box.Height(), kSmallestFont);
    if (tavro::SetFont(document, u"Helvetica", 0, size, true) < 0) return false;
    const double natural = tavro::pdfTextWidth(document, word.text.c_str());
    const double stretch = natural > kNoWidth && box.Width() > kNoWidth ? box.Width() / natural : 1;
    const tavro::Matrix m = tavro::Matrix{stretch, 0, 0, -1, box.x0, box.y1 - kOcrDescent * size} * upright.Inverted() *
                            ToPageLevel(toPage, MiddleOf(word.box)) * tavro::Matrix{1, 0, 0, -1, 0, pageHeight};
    const double matrix[] = {m.a, m.b, m.c, m.d, m.e, m.f};
    // The blank tells whoever reads the text back where the word ends: boxes may touch, and gaps have any width.
    return tavro::pdfWriteTextMatrix(document, matrix, (word.text + (word.hasBlankBehind ? u" " : u"")).c_str());
}

// Where a page shows words by itself, y down: a stamp on a scanned page, a form that was filled in.
std::vector<tavro::Rect> PresentWords(tavro::Handle document, int32_t page) {
    struct Found {
        tavro::Matrix toShown;
        std::vector<tavro::Rect> boxes;
    } found{GeometryOf(document, page).UserToShown(), {}};
    const auto add = [](void* data, const tavro::TShownWord* word) {
        if (word->isInvisible) return;
        auto& [toShown, boxes] = *static_cast<Found*>(data);
        const double reach = word->size / 2;
        boxes.push_back(
            toShown.Apply(tavro::Rect{word->startX, word->startY, word->endX, word->endY}.Normalised().United(
                {word->startX - reach, word->startY - reach, word->startX + reach, word->startY + reach})));
    };
    tavro::pdfReadShownPage(document, page, nullptr, add, &found);
    return found.boxes;
}

void Count(const OcrWord& word, int32_t page, UnclearWords& words) {
    ++words.words;
    words.withDigits += word.text.find_first_of(u"0123456789") != word.text.npos;
    if (words.pages.empty() || words.pages.back() != page) words.pages.push_back(page);
}

// The words that could be written.
std::vector<OcrWord> WriteWords(tavro::Handle document, const OcrPageResult& page) {
    std::vector<OcrWord> written;
    const PageDrawing drawing(document, page.page);
    if (!drawing.IsOpen()) return written;
    const double height = GeometryOf(document, page.page).Height();
    tavro::pdfSetTextRenderMode(document, kInvisibleText);
    std::ranges::copy_if(page.words, std::back_inserter(written),
                         [&](const OcrWord& word) { return WriteWord(document, word, page.toPage, height); });
    tavro::pdfSetTextRenderMode(document, kFilledText);
    return written;
}

// Writes what was recognised on a page. What was recognised before stays where nothing new is found.
void WriteOcrWords(tavro::Handle document, OcrPageResult page, OcrResult& result) {
    const KeptContent before({page.page});
    const bool wasRecognised = tavro::pdfDeleteInvisibleText(document, page.page) != 0;
    const std::vector<tavro::Rect> present = PresentWords(document, page.page);
    const auto isPresent = [&](const OcrWord& word) {
        const tavro::Point middle = page.toPage.Apply(MiddleOf(word.box));
        return std::ranges::any_of(present, [&](const tavro::Rect& box) { return box.Contains(middle); });
    };
    std::erase_if(page.words, isPresent);
    std::erase_if(page.leftOut, isPresent);
    const std::vector<OcrWord> written = WriteWords(document, page);
    if (written.empty()) {
        before.PutBack();
        ++result.pagesWithoutWords;
        return;
    }
    ++result.pagesWritten;
    result.pagesReplaced += wasRecognised;
    result.wordsWritten += static_cast<int32_t>(written.size());
    for (const OcrWord& word : written) {
        if (word.isUnclear) Count(word, page.page, result.unclear);
    }
    for (const OcrWord& word : page.leftOut) Count(word, page.page, result.leftOut);
    if (page.hasUnreadText) result.pagesWithUnreadText.push_back(page.page);
}

void WritePages(const std::vector<OcrPageResult>& pages, OcrResult& result) {
    const WaitCursor wait;
    PageList numbers;
    for (const OcrPageResult& page : pages) numbers.push_back(page.page);
    EditScope scope(kUndoLabel, numbers[0]);
    const KeptContent before(numbers);
    for (const OcrPageResult& page : pages) {
        scope.AddPage(page.page);
        WriteOcrWords(ActiveDocument(), page, result);
    }
    if (result.wordsWritten > 0) return before.PushUndo(kUndoLabel);
    before.PutBack();
    scope.Cancel();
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
            if (result.missingLanguage = page.missingLanguage; !result.missingLanguage.empty()) return read.clear();
            if (page.isRead) read.push_back(std::move(page));
        }
    });
    result.cancelled |= DocumentSerial() != serial;
    if (!read.empty() && DocumentSerial() == serial) WritePages(read, result);
    return result;
}

}  // namespace rireriredor::pages
