#include "app/pages/ocr/ocr_commands.h"

#include <algorithm>

#include "app/pages/common/page_edits.h"
#include "app/pages/ocr/ocr_run.h"
#include "app/shell/package.h"
#include "app/shell/settings/settings.h"
#include "engine/api/text.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

constexpr char16_t kLanguageSetting[] = u"ocrLang", kEnglish[] = u"eng";
constexpr size_t kPagesWithoutAsking = 20;
constexpr int32_t kProbedFirstPages = 8, kLettersOfAText = 8;

std::string recogniser;

bool FindRecogniserOrWarn(const std::u16string& ending, const std::u16string& caption) {
    if (!HasRecogniser()) LookForRecogniser();
    if (!HasRecogniser()) Warn(u"Tesseract OCR is not installed (looked in PATH)" + ending, caption);
    return HasRecogniser();
}

OcrOptions OptionsFor(const std::u16string& language, int32_t dpi) {
    return {.recogniser = recogniser, .language = base::EncodeUtf8(language.empty() ? kEnglish : language), .dpi = dpi};
}

void WarnOfNothing(const OcrResult& result, const std::u16string& whenCancelled, const std::u16string& caption) {
    Warn(result.cancelled ? whenCancelled : u"OCR produced nothing.\n" + result.firstError, caption);
}

void Report(const OcrResult& result, const std::u16string& caption) {
    if (result.pagesWritten == 0) return WarnOfNothing(result, u"OCR cancelled -- no page was changed.", caption);
    std::u16string text = u"Recognised " + base::IntToWide(result.pagesWritten) + u" page(s), " +
                          base::IntToWide(result.wordsWritten) + u" words added as searchable text.";
    if (result.cancelled) text += u"\n\nCancelled -- the remaining pages were not processed.";
    if (!result.firstError.empty()) text += u"\n\nSome pages failed: " + result.firstError;
    Inform(text, caption);
}

bool HasText(int32_t page) {
    const char16_t* text = nullptr;
    uint32_t length = 0;
    return tavro::ExtractPageTextArea(ActiveDocument(), page, 0, nullptr, &text, &length) &&
           std::count_if(text, text + length, base::IsLetterOrDigit) >= kLettersOfAText;
}

}  // namespace

void LookForRecogniser() {
    recogniser = FindTesseract();
}

bool HasRecogniser() {
    return !recogniser.empty();
}

void QuickRecognitionCommand() {
    enum Which { kCurrentPage, kAllPages, kRange };
    const std::u16string caption = u"Quick Recognition";
    if (!FindRecogniserOrWarn(u".", caption)) return;
    int which = kCurrentPage, isAccurate = 0;
    std::u16string range = base::IntToWide(CurrentPage()), language = ReadSettingString(kLanguageSetting, kEnglish);
    Dialog dialog(u"Quick Recognition (OCR)");
    dialog.Choice(u"Recognise", {u"Current page", u"All pages", u"Page range (below)"}, which);
    dialog.Text(kPageRangeLabel, range).EnabledIf([&] { return which == kRange; });
    dialog.Text(u"Language (tesseract code)", language);
    dialog.Choice(u"Resolution", {u"200 dpi (fast)", u"300 dpi (accurate)"}, isAccurate);
    dialog.Note(u"Adds an invisible, searchable text layer over each page image.");
    dialog.Buttons(u"Recognise");
    if (!dialog.Run()) return;

    if (which != kRange) range = which == kAllPages ? u"" : base::IntToWide(CurrentPage());
    const std::optional<PageList> pages = ParsePageRangeOrWarn(range, caption);
    if (!pages) return;
    WriteSettingString(kLanguageSetting, language);
    const std::u16string question = u"Recognise " + base::IntToWide(std::ssize(*pages)) +
                                    u" pages? This runs tesseract once per page and can take a while.";
    if (pages->size() > kPagesWithoutAsking && !Ask(question, caption)) return;
    if (PrepareForPageEdit(caption)) Report(RunOcr(*pages, OptionsFor(language, isAccurate == 1 ? 300 : 200)), caption);
}

bool ProbeForText() {
    const int32_t count = PageCount();
    for (int32_t page = 1; page <= std::min(count, kProbedFirstPages); ++page) {
        if (HasText(page)) return true;
    }
    return count > kProbedFirstPages && (HasText(count / 2 + 1) || HasText(count));
}

bool MakeDocumentSearchable() {
    const std::u16string caption = u"Make searchable";
    const std::optional<PageList> pages = ParsePageRange({}, PageCount());
    if (!pages || !FindRecogniserOrWarn(u", so the document cannot be made searchable.", caption)) return false;
    if (!PrepareForPageEdit(caption)) return false;
    const OcrResult result = RunOcr(*pages, OptionsFor(ReadSettingString(kLanguageSetting, kEnglish), 200));
    if (result.pagesWritten == 0) {
        WarnOfNothing(result, u"OCR cancelled -- the document was not changed.", caption);
    } else if (result.wordsWritten == 0) {
        Warn(u"OCR found no words on any page.", caption);
    }
    return result.wordsWritten > 0;
}

}  // namespace rireriredor::pages
