/*
 * Runs text recognition for the user, either from a dialog or for a whole document on behalf of
 * Find, and tells how it went. Both ways first make sure that Tesseract is there, then drop the
 * pages that need no recognition, prepare the document for an edit and hand the rest to RunOcr.
 * The path of the program is kept for the session, and the language comes from the settings. The
 * functions that build text turn counts and page lists into the sentences of the messages.
 */
#include "app/pages/ocr/ocr_commands.h"

#include <algorithm>
#include <chrono>
#include <optional>

#include "app/pages/common/page_edits.h"
#include "app/pages/ocr/languages.h"
#include "app/pages/ocr/ocr_run.h"
#include "app/pages/ocr/scanned_pages.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// Exactly 20 pages still run without a question; 21 ask.
constexpr size_t kPagesWithoutAsking = 20;

// The path of Tesseract, empty as long as none was found. LookForRecogniser sets it and OptionsFor
// copies it into each run, so it has to be found before RunOcr is called.
std::string recogniser;

// Searches again only while none is known, so a Tesseract installed in the meantime is found
// without a restart. `ending` finishes the first sentence of the warning and brings its own full
// stop.
bool FindRecogniserOrWarn(const std::u16string& ending, const std::u16string& caption) {
    if (!HasRecogniser()) LookForRecogniser();
    if (!HasRecogniser())
        Warn(u"The program Tesseract, which recognises text, is not installed" + ending +
                 u" The package tesseract-ocr brings it.",
             caption);
    return HasRecogniser();
}

// Accepts a name or a code, and takes the usual language for an empty text. Callers that want only
// the language code pass 0 for the dpi.
OcrOptions OptionsFor(const std::u16string& language, int32_t dpi) {
    return {.recogniser = recogniser,
            .language = LanguageCode(language.empty() ? kUsualOcrLanguage : language),
            .dpi = dpi};
}

std::u16string PagesText(int64_t count) {
    return base::IntToWide(count) + (count == 1 ? u" page" : u" pages");
}

// "page 3", "pages 1-4, 9".
std::u16string Listed(const PageList& pages) {
    constexpr size_t kMostRanges = 10;
    std::u16string text;
    size_t ranges = 0;
    for (size_t first = 0, next = 0; first < pages.size(); first = next) {
        // The eleventh range ends the list, which keeps the message short for a long document with
        // scattered pages.
        if (++ranges > kMostRanges) return u"pages " + text + u" and others";
        // Moves `next` one past the run of consecutive pages. For 1, 2, 3, 4, 9 it stops at index
        // 4, which gives "1-4", and then at 5, which gives "9" alone. This relies on ascending
        // order.
        for (next = first + 1; next < pages.size() && pages[next] == pages[next - 1] + 1;) ++next;
        text += (text.empty() ? u"" : u", ") + base::IntToWide(pages[first]);
        if (next > first + 1) text += u"-" + base::IntToWide(pages[next - 1]);
    }
    return (pages.size() == 1 ? u"page " : u"pages ") + text;
}

// Gives, for example, "12 words, 3 with digits, on pages 1-4, 9."
std::u16string Told(const UnclearWords& words) {
    std::u16string text = base::IntToWide(words.words) + (words.words == 1 ? u" word" : u" words");
    if (words.withDigits > 0) text += u", " + base::IntToWide(words.withDigits) + u" with digits";
    return text + u", on " + Listed(words.pages) + u".";
}

// Names a package only for languages in the table, as for others there may be none. Package names
// have hyphens where codes have underscores: "chi_sim" is in "tesseract-ocr-chi-sim".
std::u16string NotInstalledText(const std::string& language) {
    const std::u16string start = u"The language \"" + base::DecodeUtf8(language) + u"\" is not installed. ";
    if (!IsKnownLanguage(language)) return start + u"The list of languages shows those that are.";
    std::string package = "tesseract-ocr-" + language;
    std::ranges::replace(package, '_', '-');
    return start + u"The package " + base::DecodeUtf8(package) + u" brings it.";
}

// For a run that wrote no page. The order matters: a missing language explains the failure best,
// and a cancelled run is not reported as a failed one. Pages without words count as a plain
// outcome only if there was no error; otherwise the error is shown.
void WarnOfNothing(const OcrResult& result, const std::u16string& whenCancelled, const std::u16string& caption) {
    if (!result.missingLanguage.empty()) {
        Warn(NotInstalledText(result.missingLanguage), caption);
    } else if (result.cancelled) {
        Warn(whenCancelled, caption);
    } else if (result.pagesWithoutWords > 0 && result.firstError.empty()) {
        Warn(u"No further word was found that could be read with certainty. Nothing was changed.", caption);
    } else {
        Warn(u"No text could be recognised.\n" + result.firstError, caption);
    }
}

void Report(const OcrResult& result, int64_t leftOut, const std::u16string& caption) {
    if (result.pagesWritten == 0) return WarnOfNothing(result, u"OCR cancelled -- no page was changed.", caption);
    std::u16string text = u"Recognised " + base::IntToWide(result.pagesWritten) + u" page(s), " +
                          base::IntToWide(result.wordsWritten) + u" words added as searchable text.";
    if (result.pagesReplaced > 0) {
        text += u"\n\nWhat had been recognised before was replaced: " + PagesText(result.pagesReplaced) + u".";
    }
    if (leftOut > 0) text += u"\n\nLeft out, because they have text already: " + PagesText(leftOut) + u".";
    if (result.unclear.words > 0) text += u"\n\nUnclear, and perhaps wrong: " + Told(result.unclear);
    // Has to follow the sentence on unclear words directly, because "Those" refers to it.
    if (result.unclear.withDigits > 0) text += u" Those with digits have \"?\" behind them.";
    if (result.leftOut.words > 0) {
        text += u"\n\nLeft out, because they were too unclear: " + Told(result.leftOut);
    }
    if (!result.pagesWithUnreadText.empty()) {
        text += u"\n\nMore looks like text there, but could not be read: " + Listed(result.pagesWithUnreadText) + u".";
    }
    if (result.pagesWithoutWords > 0) {
        text += u"\n\nWithout a word that could be read with certainty: " + PagesText(result.pagesWithoutWords) + u".";
    }
    if (result.cancelled) text += u"\n\nCancelled -- the remaining pages were not processed.";
    if (!result.firstError.empty()) text += u"\n\nSome pages failed: " + result.firstError;
    Inform(text, caption);
}

// Leaves out the pages for which the answer is no; how many. Nothing when the user has cancelled.
std::optional<int64_t> KeepPages(PageList& pages, bool (*has)(tavro::Handle document, int32_t page)) {
    const tavro::Handle document = ActiveDocument();
    // Taken before the pages are erased, since both the progress and the result need the original
    // number.
    const size_t count = pages.size();
    const bool isDone = RunWithProgress(
        u"Quick Recognition (OCR)", u"Looking for pictures on the pages...",
        [&](Progress& progress) {
            int64_t done = 0;
            std::erase_if(pages, [&](int32_t page) {
                progress.Report(u"Looking for pictures on the pages...", done++, static_cast<int64_t>(count));
                // After a cancel the remaining pages are kept without looking at them, so that the
                // loop ends quickly. The list is then only partly filtered, and a caller must not
                // use it.
                return !progress.Cancelled() && !has(document, page);
            });
        },
        Appears::WhenItTakesLong);
    return isDone ? std::optional(static_cast<int64_t>(count - pages.size())) : std::nullopt;
}

}  // namespace

void LookForRecogniser() {
    recogniser = FindTesseract();
}

bool HasRecogniser() {
    return !recogniser.empty();
}

// The dialog writes into the local variables through references, and its check fills `pages` when
// the user accepts. Nothing in the document is touched until the pages are filtered, a long run is
// confirmed and PrepareForPageEdit has agreed.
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
    // Asked once and kept for the check below, which would otherwise start Tesseract at each
    // attempt to accept.
    const std::vector<Proposal> languages = LanguageProposals();
    dialog.Text(u"Language (tesseract code)", languages, language);
    dialog.Choice(u"Resolution", {u"200 dpi (fast)", u"300 dpi (accurate)"}, isAccurate);
    dialog.Note(u"Adds an invisible, searchable text layer over each page image.");
    dialog.Buttons(u"Recognise");
    PageList pages;
    dialog.check = [&] {
        // Goes through OptionsFor so that "German and English" is checked as "deu+eng", the same
        // code that the run will use.
        const std::optional<std::string> missing = FirstNotInstalled(OptionsFor(language, 0).language, languages);
        if (missing) return dialog.Refuse(NotInstalledText(*missing));
        const std::u16string wanted = which == kRange      ? range
                                      : which == kAllPages ? u""
                                                           : base::IntToWide(CurrentPage());
        return ReadPageRange(dialog, wanted, PageCount(), pages);
    };
    if (!dialog.Run()) return;

    // Of a whole document the pages that were typed are not meant, whatever pictures they have.
    const std::optional<int64_t> leftOut = KeepPages(pages, which == kAllPages ? IsScan : HasPictures);
    // Tests whether there is a value, not whether it is 0: no page left out is the normal case and
    // goes on.
    if (!leftOut) return;
    if (pages.empty()) {
        // No page remains, so the number left out is the number that was asked for.
        const std::u16string who = leftOut == 1 ? u"The page has" : u"All these pages have";
        return Inform(who + u" text already, so there is nothing to recognise.", caption);
    }
    const std::u16string question = u"Recognise " + base::IntToWide(std::ssize(pages)) +
                                    u" pages? This runs tesseract once per page and can take a while.";
    // Comes after the filtering, so that only the pages that will really be recognised count.
    if (pages.size() > kPagesWithoutAsking && !Ask(question, caption)) return;
    if (!PrepareForPageEdit(caption)) return;
    const OcrResult result = RunOcr(pages, OptionsFor(language, isAccurate == 1 ? 300 : 200));
    // Stored as the user typed it, name or code; OptionsFor translates it each time it is read.
    if (result.pagesWritten > 0) WriteSettingString(kOcrLanguageSetting, language);  // it is installed
    Report(result, *leftOut, caption);
}

// False can also mean that time ran out or the user cancelled, so it does not prove that each page
// has text.
bool ProbeForUnreadPages() {
    const tavro::Handle document = ActiveDocument();
    const int32_t count = PageCount();
    bool isFound = false;
    const auto look = [&](Progress& progress) {
        constexpr std::chrono::milliseconds kPatience(150);
        const auto end = std::chrono::steady_clock::now() + kPatience;
        // In steps that get smaller, so that a part of the document is found soon, wherever it is.
        for (int32_t step = count; step > 0; step /= 2) {
            // With 100 pages this looks at page 100, then 100 and 50, then 100, 75, 50 and 25,
            // down to single steps. Some pages are seen again, which costs less than remembering
            // them.
            for (int32_t page = count; page > 0; page -= step) {
                isFound = IsUnread(document, page);
                // The time is checked after a page, so at least one is looked at however slow it
                // is.
                if (isFound || progress.Cancelled() || std::chrono::steady_clock::now() > end) return;
            }
        }
    };
    RunWithProgress(u"Find", u"Looking for pages without text...", look, Appears::WhenItTakesLong);
    return isFound;
}

// The setting may hold a name or a code, so it is made a code first and then a name: "deu+eng"
// gives "German and English".
std::u16string LanguageOfRecognition() {
    return LanguageName(OptionsFor(ReadSettingString(kOcrLanguageSetting, kUsualOcrLanguage), 0).language);
}

bool MakeDocumentSearchable() {
    const std::u16string caption = u"Make searchable";
    PageList pages = AllPages(ActiveDocument());
    if (!FindRecogniserOrWarn(u", so the document cannot be made searchable.", caption)) return false;
    // KeepPages has to run before the test for an empty list, because it is what shortens it.
    // Cancelling, or finding no unread page, ends here without a message from this function.
    if (!KeepPages(pages, IsUnread) || pages.empty() || !PrepareForPageEdit(caption)) return false;
    const OcrResult result = RunOcr(pages, OptionsFor(ReadSettingString(kOcrLanguageSetting, kUsualOcrLanguage), 200));
    // Only a run that wrote nothing is explained. After a success the caller learns from the
    // return value whether there are new words to search.
    if (result.pagesWritten == 0) WarnOfNothing(result, u"OCR cancelled -- the document was not changed.", caption);
    return result.wordsWritten > 0;
}

}  // namespace rireriredor::pages
