/*
 * Takes pages from a document to a printer or into a PDF file. Either way they are first written
 * as a PDF through SafeSave: for a file that is the result, for a printer it is a job in a
 * temporary folder that SendToPrinter then gets. The PrintChoice goes through all the steps and is
 * changed on the way, since it remembers whether its file name has been used, so one choice can
 * serve several jobs in a row. PrintDocument runs the whole path for the active document: commit
 * typing, ask, tell of differences, print, report.
 */
#include "app/shell/documents/printing/printing.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <optional>
#include <utility>

#include "app/shell/dialogs/messages.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/safe_save.h"
#include "app/shell/documents/tabs/busy.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/paths.h"
#include "app/shell/services/forms.h"
#include "app/shell/shown_names.h"
#include "app/shell/window/bands.h"
#include "engine/api/geometry.h"
#include "engine/api/listings.h"
#include "engine/api/loose_annotations.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"
#include "engine/api/save.h"
#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/printing.h"

namespace rireriredor {
namespace {

// Only the file that was chosen may be replaced: "print-2.pdf" for "print.pdf", or the next number that no file has.
// Nothing when the disk does not say which names are taken.
std::optional<std::u16string> NextFile(PrintChoice& choice, const std::u16string& jobName) {
    // The exchange marks the name as used while it reads the old mark, so the first job gets the
    // chosen file itself and the following ones go on to a numbered name. A choice that names its
    // files by job skips this and leaves the mark alone.
    const bool isChosen = !choice.namesFiles && !std::exchange(choice.isFileTaken, true);
    if (isChosen) return choice.file;
    const std::u16string file =
        choice.namesFiles ? InFolder(FolderOf(choice.file), WithoutPdfExtension(jobName) + u".pdf") : choice.file;
    // The dot is looked for in the file name alone, so that one in a folder's name does not count.
    // Without a dot the number goes to the very end.
    const size_t dot = FileNameOfPath(file).rfind(u'.') == std::u16string::npos ? file.size() : file.rfind(u'.');
    // The question to the disk shares this string and copies the rest, so it holds nothing that
    // ends with this function.
    const auto free = std::make_shared<std::u16string>(file);
    const auto look = [=, isTaken = !choice.namesFiles] {
        const auto exists = [&] { return base::FileExists(base::EncodeUtf8(*free)); };
        // For a chosen file the first round runs without asking the disk: "print.pdf" becomes
        // "print-2.pdf", and if that exists, "print-3.pdf". For files named by job the plain name
        // is tried first. The number goes into the original name each time, so numbers do not pile
        // up.
        for (int32_t number = 2; (number == 2 && isTaken) || exists(); ++number) {
            *free = std::u16string(file).insert(dot, u"-" + base::IntToWide(number));
        }
    };
    if (!base::AskDisk(base::EncodeUtf8(file), look)) return {};
    return *free;
}

// A file has nobody else to make its copies.
std::vector<int32_t> WithCopies(const std::vector<int32_t>& pages, const PrintChoice& choice) {
    std::vector<int32_t> sheets;
    // Two copies of pages 1 and 2 give 1, 2, 1, 2 here, and 1, 1, 2, 2 in the other branch.
    if (choice.copyByCopy) {
        for (int copy = 0; copy < choice.copies; ++copy) sheets.insert(sheets.end(), pages.begin(), pages.end());
    } else {
        for (const int32_t page : pages) sheets.insert(sheets.end(), static_cast<size_t>(choice.copies), page);
    }
    return sheets;
}

bool IsWide(tavro::Handle document, int32_t page) {
    tavro::PageGeometry shown;
    // A page whose geometry cannot be read counts as upright, and so does a square one.
    return tavro::GetPageGeometry(document, page, &shown) && shown.Width() > shown.Height();
}

// A document that a tab shows is no place to print into.
std::optional<PrintChoice> ChoosePaperOrFile(int pageCount = 0, const std::u16string& file = u"print.pdf") {
    // Shared with the question, so that its answer has a place to go even if this function has
    // returned by then.
    const auto answers = std::make_shared<std::atomic<bool>>(false);
    const auto ask = [answers, check = PrintServiceCheck()](Progress&) { *answers = check(); };
    if (!RunOrLeave(u"Print", u"Looking for printers...", ask, Appears::WhenItTakesLong)) return std::nullopt;
    std::optional<PrintChoice> choice = AskHowToPrint(
        MainWindow(), pageCount, file, *answers ? PrintTargets::PrintersAndFiles : PrintTargets::FilesAlone);
    // Only a file is checked. For a printer, and when the user gave up, the reason stays empty and
    // the choice is returned as it is.
    const std::u16string reason = choice && choice->printer.empty() ? WhyNotReplaced(choice->file) : u"";
    if (reason.empty()) return choice;
    Warn(reason, u"Print");
    return std::nullopt;
}

tavro::TPrintSheet SheetOf(const PrintChoice& choice) {
    tavro::TPrintSheet sheet{.isGray = choice.isGray};
    // Without a chosen paper the sheet keeps its default size and margins.
    if (const std::optional<PrintPaper>& paper = choice.paper) {
        sheet.width = paper->width, sheet.height = paper->height;
        sheet.left = paper->left, sheet.top = paper->top, sheet.right = paper->right, sheet.bottom = paper->bottom;
        sheet.hasChosenMargins = paper->hasChosenMargins;
    }
    // Holds for real paper with a single page on each sheet; a file, or several pages on a sheet,
    // leaves it false.
    sheet.isFedUpright = !choice.printer.empty() && !choice.hasSeveralOnASheet;
    return sheet;
}

}  // namespace

bool WritePrintedPages(tavro::Handle document, std::span<const int32_t> pages, const PieceWriter& write,
                       const tavro::TPrintSheet* sheet, int32_t* written) {
    // The engine takes a plain function and a pointer, so the lambda captures nothing and finds
    // the writer through the pointer. The const_cast below only gets it through the void pointer;
    // it is used as const again here.
    const auto take = [](void* writer, const void* bytes, uint64_t length) -> int32_t {
        return (*static_cast<const PieceWriter*>(writer))({static_cast<const char*>(bytes), length});
    };
    return tavro::pdfWritePrintedPages(document, pages.data(), static_cast<int32_t>(pages.size()), take,
                                       const_cast<PieceWriter*>(&write), sheet, written) != 0;
}

ChosenPrinter ChoosePrinter() {
    std::optional<PrintChoice> choice = ChoosePaperOrFile();
    return choice ? std::make_shared<PrintChoice>(std::move(*choice)) : nullptr;
}

bool PrintsIntoNamedFiles(PrintChoice& choice) {
    // An assignment that is also the result: from here on NextFile names each file after its job
    // instead of using the chosen name.
    return choice.namesFiles = choice.printer.empty();
}

ChosenPrinter PrinterAsSetUp(const std::u16string& name) {
    return std::make_shared<PrintChoice>(UsualPrintChoice(name));
}

PrintOutcome PrintPages(tavro::Handle document, PrintChoice& choice, const std::u16string& jobName,
                        const std::function<bool(int32_t done, int32_t count)>& goOn) {
    const std::vector<int32_t> pages = choice.pages(tavro::pdfPageCount(document));
    const auto count = static_cast<int32_t>(pages.size());
    // Returns before NextFile, so a range without pages does not use up the chosen file name.
    if (pages.empty()) return {.problem = u"The document has none of these pages."};
    const bool isFile = choice.printer.empty();
    // Lives to the end of the function, so the job file is still there while SendToPrinter works.
    const base::TemporaryFolder spool;  // the queue gets the job when it is whole
    const std::optional<std::u16string> file = isFile ? NextFile(choice, jobName) : choice.file;
    if (!file) return {.failed = count, .problem = u"The disk of " + ShownName(choice.file) + u" does not answer."};
    const std::u16string target = isFile ? *file : base::DecodeUtf8(spool.Path()) + u"/job.pdf";
    const tavro::TPrintSheet sheet = SheetOf(choice);
    std::atomic<bool> isCancelled = false;
    int32_t written = 0;
    // Asked for each piece that is written and again while the printer gets the job. Once the
    // answer was no it stays no, whatever goOn says later. The count is capped because a file
    // holds its copies as further pages: three pages twice make six, but the progress is out of
    // three.
    const auto mayGoOn = [&] {
        if (!goOn(std::min(written, count), count)) isCancelled = true;
        return !isCancelled;
    };
    std::u16string problem;
    const auto produce = [&](const PieceWriter& write) {
        // Copies are written out for a file alone; a printer's job holds each chosen page once,
        // and SendToPrinter is given the choice with it.
        return WritePrintedPages(
            document, isFile ? WithCopies(pages, choice) : pages,
            [&](std::string_view piece) { return mayGoOn() && write(piece); }, &sheet, &written);
    };
    const DocumentIsBusy busy;
    // The job goes to the printer only after its file was saved whole.
    const bool isDone =
        SafeSave(produce, target, &problem, &isCancelled) &&
        (isFile ||
         SendToPrinter(choice, {jobName, base::EncodeUtf8(target), IsWide(document, pages[0])}, mayGoOn, &problem));
    // Tested before the cancellation, so a job that got through in spite of a late cancel counts
    // as printed. The count is of chosen pages, without copies.
    if (isDone) return {.printed = count, .file = isFile ? target : u""};
    if (isCancelled) return {.aborted = true};
    return {.failed = count, .problem = problem};
}

PrintOutcome PrintPages(tavro::Handle document, PrintChoice& choice, const std::u16string& jobName,
                        ProgressWindow& progress) {
    return PrintPages(document, choice, jobName, [&](int32_t done, int32_t count) {
        // Names the page in work, one after those done: with 2 of 5 done it says page 3. The cap
        // keeps the last report at page 5 of 5.
        progress.Report(u"Printing " + jobName + u": page " + base::IntToWide(std::min(done + 1, count)) + u" of " +
                            base::IntToWide(count),
                        done, count);
        return progress.Pump();
    });
}

// A document may have layers that are made for paper alone, or for the screen, and comments that stay off the paper.
// Nobody sees that before it is printed.
bool AgreesToDifferences(const std::vector<int32_t>& pages) {
    constexpr size_t kMostNames = 5;
    std::vector<std::u16string> onPaper, onScreen;
    for (const tavro::TLayerListing& layer : tavro::pdfListLayers(ActiveDocument())) {
        // A layer that is alike on paper and screen is no difference and is left out.
        if (layer.printed != layer.visible) (layer.printed ? onPaper : onScreen).push_back(layer.name);
    }
    // Taken before comments join the list, as the hint about the Layers panel is of use for layers
    // alone.
    const bool hasLayers = !onPaper.empty() || !onScreen.empty();
    for (const int32_t page : pages) {
        // Stops asking once there are more than five names: the list shows five and then dots, so
        // further pages would not change the text.
        if (onScreen.size() <= kMostNames && tavro::pdfHasCommentsOffPaper(ActiveDocument(), page))
            onScreen.push_back(u"comments on page " + base::IntToWide(page));
    }
    if (onPaper.empty() && onScreen.empty()) return true;
    std::u16string text = u"The print will differ from what you see. This document says so itself.";
    const auto list = [&](const char16_t* heading, const std::vector<std::u16string>& names) {
        if (!names.empty()) text += heading;
        for (size_t i = 0; i < std::min(names.size(), kMostNames); ++i) text += u"\n    " + names[i];
        if (names.size() > kMostNames) text += u"\n    ...";
    };
    list(u"\n\nPrinted, but not shown:", onPaper);
    list(u"\n\nShown, but not printed:", onScreen);
    if (hasLayers) text += u"\n\nA layer that you switch in the Layers panel is printed as it is shown.";
    return Confirm(text, u"Print", Tone::Information);
}

void PrintDocument() {
    const HeldWork held;
    if (!HasDocument() || !CommitTyping()) return;
    std::optional<PrintChoice> choice =
        ChoosePaperOrFile(PageCount(), FileNameOfPath(StemForCopies(ActivePath())) + u"-print.pdf");
    if (!choice || !AgreesToDifferences(choice->pages(PageCount()))) return;
    // The edit scope and the progress window end with this lambda, before the outcome is told.
    const auto print = [&]() -> PrintOutcome {
        EditScope scope(u"Print");  // keeps the page store still
        // An empty outcome has no failure and no problem, so PrintDocument ends without a message.
        if (!scope.IsOpen()) return {};
        scope.Cancel();
        if (tavro::pdfHasOpenPage(ActiveDocument())) tavro::pdfCloseOpenPage(ActiveDocument());
        ProgressWindow progress(u"Print", u"");
        return PrintPages(ActiveDocument(), *choice, ActiveFileName(), progress);
    };
    const PrintOutcome outcome = print();
    if (!outcome.file.empty()) forms::SayInPassing(u"Printed into " + ShownPath(outcome.file));
    // Covers success and a cancel by the user. A problem without failed pages, such as an empty
    // range, is told below without the counts.
    if (!outcome.failed && outcome.problem.empty()) return;
    if (!outcome.failed) return Warn(outcome.problem, u"Print");
    Warn(u"Printed " + base::IntToWide(outcome.printed) + u" of " + base::IntToWide(outcome.printed + outcome.failed) +
             u" pages; " + base::IntToWide(outcome.failed) + u" failed.\n" + outcome.problem,
         u"Print");
}

}  // namespace rireriredor
