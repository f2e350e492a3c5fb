#include "app/pages/ocr/ocr_commands.h"

#include <algorithm>
#include <numeric>

#include "app/pages/common/page_edits.h"
#include "app/pages/ocr/languages.h"
#include "app/pages/ocr/ocr_run.h"
#include "app/rendering/page_objects.h"
#include "app/shell/package.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"
#include "engine/api/text.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

constexpr size_t kPagesWithoutAsking = 20;
constexpr int32_t kProbedFirstPages = 8, kLettersOfAText = 8, kLettersOfAStamp = 150;

std::string recogniser;

bool FindRecogniserOrWarn(const std::u16string& ending, const std::u16string& caption) {
    if (!HasRecogniser()) LookForRecogniser();
    if (!HasRecogniser())
        Warn(u"The program Tesseract, which recognises text, is not installed" + ending +
                 u" The package tesseract-ocr brings it.",
             caption);
    return HasRecogniser();
}

OcrOptions OptionsFor(const std::u16string& language, int32_t dpi) {
    return {.recogniser = recogniser,
            .language = base::EncodeUtf8(language.empty() ? kUsualOcrLanguage : language),
            .dpi = dpi};
}

std::u16string PagesText(int64_t count) {
    return base::IntToWide(count) + (count == 1 ? u" page" : u" pages");
}

void WarnOfNothing(const OcrResult& result, const std::u16string& whenCancelled, const std::u16string& caption) {
    const std::u16string code = base::DecodeUtf8(result.missingLanguage);
    if (!code.empty()) {
        std::string package = "tesseract-ocr-" + result.missingLanguage;
        std::ranges::replace(package, '_', '-');
        Warn(u"The language \"" + code + u"\" is not installed. The package " + base::DecodeUtf8(package) +
                 u" brings it.",
             caption);
    } else if (result.cancelled) {
        Warn(whenCancelled, caption);
    } else if (result.pagesWithoutWords > 0 && result.firstError.empty()) {
        Warn(u"No further word was found that could be read with certainty. Nothing was added.", caption);
    } else {
        Warn(u"No text could be recognised.\n" + result.firstError, caption);
    }
}

void Report(const OcrResult& result, int64_t leftOut, const std::u16string& caption) {
    if (result.pagesWritten == 0) return WarnOfNothing(result, u"OCR cancelled -- no page was changed.", caption);
    std::u16string text = u"Recognised " + base::IntToWide(result.pagesWritten) + u" page(s), " +
                          base::IntToWide(result.wordsWritten) + u" words added as searchable text.";
    if (leftOut > 0) text += u"\n\nLeft out, because they have text already: " + PagesText(leftOut) + u".";
    if (result.wordsLeftOut > 0) {
        text += u"\n\nLeft out, because they were too unclear: " + base::IntToWide(result.wordsLeftOut) +
                (result.wordsLeftOut == 1 ? u" word" : u" words");
        if (result.numbersLeftOut > 0) text += u", " + base::IntToWide(result.numbersLeftOut) + u" with digits";
        text += u".";
    }
    if (result.pagesWithoutWords > 0) {
        text += u"\n\nWithout a word that could be read with certainty: " + PagesText(result.pagesWithoutWords) + u".";
    }
    if (result.cancelled) text += u"\n\nCancelled -- the remaining pages were not processed.";
    if (!result.firstError.empty()) text += u"\n\nSome pages failed: " + result.firstError;
    Inform(text, caption);
}

int64_t LettersOf(int32_t page) {
    const char16_t* text = nullptr;
    uint32_t length = 0;
    const bool isRead = tavro::ExtractPageTextArea(ActiveDocument(), page, 0, nullptr, &text, &length);
    return isRead ? std::count_if(text, text + length, base::IsLetterOrDigit) : 0;
}

bool HasText(int32_t page) {
    return LettersOf(page) >= kLettersOfAText;
}

bool ShowsImageOver(double share, int32_t page) {
    PageObjectList images;
    LoadPageObjects(ActiveDocument(), images, page, static_cast<uint32_t>(PageObjectKind::Image));
    const tavro::Rect shown = GeometryOf(ActiveDocument(), page).VisibleBox();
    return std::ranges::any_of(images.objects, [&](const PageObject& image) {
        const tavro::Rect seen = shown.Intersected({image.minX, image.minY, image.maxX, image.maxY});
        return !seen.IsEmpty() && seen.Width() * seen.Height() > share * shown.Width() * shown.Height();
    });
}

// A stamp or a page number on a scanned page is no reason to leave it out.
bool IsScan(int32_t page) {
    const int64_t letters = LettersOf(page);
    if (letters < kLettersOfAText || letters > kLettersOfAStamp) return letters < kLettersOfAText;
    return ShowsImageOver(0.5, page);
}

// Enough to tell what kind of document it is.
std::vector<int32_t> ProbedPages() {
    const int32_t count = PageCount();
    std::vector<int32_t> pages(static_cast<size_t>(std::min(count, kProbedFirstPages)));
    std::iota(pages.begin(), pages.end(), 1);
    if (count > kProbedFirstPages) pages.insert(pages.end(), {count / 2 + 1, count});
    return pages;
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
    std::u16string range = base::IntToWide(CurrentPage()),
                   language = ReadSettingString(kOcrLanguageSetting, kUsualOcrLanguage);
    Dialog dialog(u"Quick Recognition (OCR)");
    dialog.Choice(u"Recognise", {u"Current page", u"All pages", u"Page range (below)"}, which);
    dialog.Text(kPageRangeLabel, range).EnabledIf([&] { return which == kRange; });
    dialog.Text(u"Language (tesseract code)", LanguageProposals(), language);
    dialog.Choice(u"Resolution", {u"200 dpi (fast)", u"300 dpi (accurate)"}, isAccurate);
    dialog.Note(u"Adds an invisible, searchable text layer over each page image.");
    dialog.Buttons(u"Recognise");
    PageList pages;
    dialog.check = [&] {
        const std::u16string wanted = which == kRange      ? range
                                      : which == kAllPages ? u""
                                                           : base::IntToWide(CurrentPage());
        return ReadPageRange(dialog, wanted, PageCount(), pages);
    };
    if (!dialog.Run()) return;

    const size_t leftOut = std::erase_if(pages, [](int32_t page) { return !IsScan(page); });
    if (pages.empty()) {
        const std::u16string who = leftOut == 1 ? u"The page has" : u"All these pages have";
        return Inform(who + u" text already, so there is nothing to recognise.", caption);
    }
    const std::u16string question = u"Recognise " + base::IntToWide(std::ssize(pages)) +
                                    u" pages? This runs tesseract once per page and can take a while.";
    if (pages.size() > kPagesWithoutAsking && !Ask(question, caption)) return;
    if (!PrepareForPageEdit(caption)) return;
    const OcrResult result = RunOcr(pages, OptionsFor(language, isAccurate == 1 ? 300 : 200));
    if (result.pagesWritten > 0) WriteSettingString(kOcrLanguageSetting, language);  // it is installed
    Report(result, static_cast<int64_t>(leftOut), caption);
}

bool ProbeForText() {
    return std::ranges::any_of(ProbedPages(), HasText);
}

bool ProbeForImages() {
    return std::ranges::any_of(ProbedPages(), [](int32_t page) { return ShowsImageOver(0, page); });
}

bool MakeDocumentSearchable() {
    const std::u16string caption = u"Make searchable";
    std::optional<PageList> pages = ParsePageRange({}, PageCount());
    if (!pages || !FindRecogniserOrWarn(u", so the document cannot be made searchable.", caption)) return false;
    std::erase_if(*pages, [](int32_t page) { return !IsScan(page) || !ShowsImageOver(0, page); });
    if (pages->empty() || !PrepareForPageEdit(caption)) return false;
    const OcrResult result = RunOcr(*pages, OptionsFor(ReadSettingString(kOcrLanguageSetting, kUsualOcrLanguage), 200));
    if (result.pagesWritten == 0) WarnOfNothing(result, u"OCR cancelled -- the document was not changed.", caption);
    return result.wordsWritten > 0;
}

}  // namespace rireriredor::pages
