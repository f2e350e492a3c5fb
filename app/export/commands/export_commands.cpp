/*
 * Exports the active document to office formats and XPS, and sends it to Evernote or OneNote. A
 * command first commits what is being typed, then runs its writer in one of three ways: over the
 * pages with a progress window, by way of another program, or through a printer on the thread of
 * the windows. Cancelling travels down to the writers through a callback that returns false, and
 * the outcome comes back as one ExportResult, which a single function per kind of command shows.
 * Where pages are made here, a DiskWatch sits on that callback and corrects the result afterwards.
 */
#include "app/export/commands/export_commands.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "app/export/office/sheets.h"
#include "app/export/office/slides.h"
#include "app/export/office/word_package.h"
#include "app/export/targets/evernote.h"
#include "app/export/targets/office_conversion.h"
#include "app/export/targets/onenote.h"
#include "app/export/targets/printer_export.h"
#include "app/export/word/word_document.h"
#include "app/shell/desktop.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/hidden_comments.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"
#include "engine/api/listings.h"
#include "engine/api/pages.h"
#include "engine/api/save.h"
#include "engine/api/words.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

using exports::ExportResult;
using exports::Failure;
using Writer = ExportResult (*)(tavro::Handle document, const std::u16string& path, const PageProgress& goOn);

constexpr int32_t kSlideDpi = 150, kPagesToCheck = 5;

ExportResult WriteSlides(tavro::Handle document, const std::u16string& path, const PageProgress& goOn) {
    return exports::WritePptx(document, path, kSlideDpi, goOn);
}

struct TargetRow {
    const char16_t *extension, *typeName, *title;
    Writer write;  // null: another program or a printer does it
};
// The value of OfficeTarget is the index of its row, so the rows must keep the order of that type.
// Values beyond the table are refused before a row is looked up.
constexpr TargetRow kTargets[] = {
    {u".docx", u"Word Document (*.docx)", u"Export to Word", nullptr},
    {u".doc", u"Word 97-2003 Document (*.doc)", u"Export to Word 97-2003", nullptr},
    {u".xlsx", u"Excel Workbook (*.xlsx)", u"Export to Excel", exports::WriteXlsx},
    {u".xml", u"XML Spreadsheet 2003 (*.xml)", u"Export to XML Spreadsheet 2003", exports::WriteXmlSpreadsheet2003},
    {u".pptx", u"PowerPoint Presentation (*.pptx)", u"Export to PowerPoint", WriteSlides},
    {u".xps", u"XPS Document (*.xps)", u"Export to XPS", nullptr}};

const TargetRow& RowOf(OfficeTarget kind) {
    return kTargets[static_cast<size_t>(kind)];
}

// A path in this variable stands in for the user: it replaces the save dialog, answers the
// question about unusable text and keeps a plain success silent.
const char* ScriptedTarget() {
    return std::getenv("TR_OFFICE_TARGET");
}

std::u16string ChooseExportTarget(OfficeTarget kind) {
    if (const char* target = ScriptedTarget(); target && *target) return base::DecodePath(target);
    const TargetRow& row = RowOf(kind);
    return ChooseSaveFile(
               {.title = row.title,
                .types = {{row.typeName, u'*' + std::u16string(row.extension)}, {u"All Files (*.*)", u"*.*"}},
                .path = DefaultExportFileName(FolderForCopies() + u'/' + ActiveFileName(), kind)})
        .value_or(u"");
}

// A large document is read from its disk all the time. That may go while its pages are exported, or another program
// write over the file.
class DiskWatch {
  public:
    // Asked before each page: they are made a little ahead. False when there is nothing whole to write.
    bool GoesOn(int32_t page) {
        page_ = page;
        // The page before was made since the last look, so it is doubtful too. A loss noticed at
        // page 5 gives 4, and the export goes on, as pages 1 to 3 are whole. At page 1 or 2 it
        // gives 1, which stops it. The first finding stays.
        if (!HasGaps() && tavro::pdfHasLostItsFile(document_)) firstWithGaps_ = std::max(page - 1, 1);
        return firstWithGaps_ != 1;
    }

    ExportResult Judge(ExportResult result) {
        constexpr char16_t kReason[] =
            u"The file of this document has been changed by another program, or could not be read.";
        // This stop came from the watch and not from the user. As a cancelled result it would pass
        // in silence, so it becomes a failure with a reason.
        if (result.cancelled && firstWithGaps_ == 1) return Failure(kReason);
        if (!result.ok) return result;
        // No further page asks after the last one, so a loss while it was made is found only here.
        // Without any page asked for there is nothing to judge.
        if (!HasGaps() && page_ > 0 && tavro::pdfHasLostItsFile(document_)) firstWithGaps_ = page_;
        if (!HasGaps()) return result;
        const int32_t last = tavro::pdfPageCount(document_);
        // With 7 pages, a loss from page 4 reads "Pages 4 to 7", and one at page 7 alone reads
        // "Page 7".
        const std::u16string pages =
            firstWithGaps_ == last ? u"Page " : u"Pages " + base::IntToWide(firstWithGaps_) + u" to ";
        result.flaw = pages + base::IntToWide(last) + u" may have gaps. " + kReason;
        return result;
    }

  private:
    bool HasGaps() const { return firstWithGaps_ > 0; }

    const tavro::Handle document_ = ActiveDocument();
    int32_t page_ = 0, firstWithGaps_ = 0;
};

PageProgress Reporting(Progress& progress, DiskWatch& disk, std::function<bool()> goOn) {
    // The callback holds references to the progress and the watch, so both must outlive the writer
    // that calls it. When page 3 is announced, 2 pages count as done. If the watch says stop, the
    // user's side is not asked any more.
    return [&progress, &disk, goOn = std::move(goOn)](int32_t page, int32_t count) {
        progress.Report(u"Exporting page " + base::IntToWide(page) + u" of " + base::IntToWide(count) + u"...",
                        page - 1, count);
        return disk.GoesOn(page) && goOn();
    };
}

// The document is only read: it stays as clean as it was.
ExportResult InBackground(const std::u16string& caption, const std::u16string& text,
                          const std::function<ExportResult(Progress&)>& run) {
    ExportResult result;
    // The result is read right after this call, so the call must not return before the work has
    // ended.
    RunWithProgress(caption, text, [&](Progress& progress) { result = run(progress); });
    return result;
}

ExportResult WritePages(const std::u16string& caption, const std::u16string& target, Writer write) {
    DiskWatch disk;
    // The document is looked up when the lambda is made, not when the work runs. The watch judges
    // after the writer has ended, since the argument is evaluated before the call.
    return disk.Judge(InBackground(caption, u"", [&, document = ActiveDocument()](Progress& progress) {
        return write(document, target, Reporting(progress, disk, [&] { return !progress.Cancelled(); }));
    }));
}

ExportResult ThroughProgram(const std::u16string& caption, const std::u16string& text,
                            const std::function<ExportResult(const KeepWaiting&)>& run) {
    return InBackground(caption, text, [&](Progress& progress) { return run([&] { return !progress.Cancelled(); }); });
}

// Printing stays on the thread of the windows.
ExportResult ThroughPrinter(const std::u16string& caption,
                            const std::function<ExportResult(const PageProgress&)>& run) {
    EditScope scope(caption);  // keeps the page store still
    if (!scope.IsOpen()) return Failure(u"The document is busy.");
    scope.Cancel();
    ProgressWindow window(caption, u"");
    DiskWatch disk;
    // This thread is busy with the printing, so waiting messages are handled once before each
    // page. That is also where the user's cancelling is noticed.
    return disk.Judge(run(Reporting(window, disk, [&] { return window.Pump(); })));
}

// Yes: export pictures. No: convert the text all the same.
Answer AskAboutUnusableText(OfficeTarget kind) {
    // Pictures can be had only for the newer Word format, so a script gets them there and the text
    // elsewhere.
    if (ScriptedTarget()) return kind == OfficeTarget::Word ? Answer::Yes : Answer::No;
    if (kind == OfficeTarget::Word) {
        return AskOrCancel(
            u"Many letters of this PDF do not say which characters they are, so its text can be converted only in "
            u"part.\n\nExport the pages as pictures instead?\n(Yes: a Word file that looks like the PDF. No: the "
            u"text as far as it goes.)",
            RowOf(kind).title);
    }
    const bool goesOn = Confirm(
        u"Many letters of this PDF do not say which characters they are, so its text can be converted only in part. "
        u"Continue anyway?\n\n\"To Word\" can export the pages as pictures, which keeps the look.",
        RowOf(kind).title);
    // There is no way with pictures here, so consent is passed on as No, which ExportToWord takes
    // as "convert the text".
    return goesOn ? Answer::No : Answer::Cancel;
}

// What another program is to get of the active document, in a file of the same name.
class CopyForProgram {
  public:
    using Writer = std::function<bool(const std::u16string& path, std::u16string* error)>;
    // The copy is written at once, and the result tells whether there is one. A writer that fails
    // without an error text was stopped by the user, so that counts as cancelled.
    explicit CopyForProgram(const Writer& write) {
        if (folder_.Path().empty()) {
            result_ = Failure(u"There is no temporary folder.");
        } else if (!write(Path(), &result_.error)) {
            result_.cancelled = result_.error.empty();
        } else {
            result_.ok = true;
        }
    }

    // The copy bears the name of the active file, in a folder of its own. That folder belongs to
    // this object, which must be kept until the other program is done with the file.
    std::u16string Path() const { return InFolder(base::DecodePath(folder_.Path()), ActiveFileName()); }
    const ExportResult& Result() const { return result_; }

  private:
    const base::TemporaryFolder folder_;
    ExportResult result_;
};

// Goes in two steps: the pages are written as a .docx in a temporary folder, and Word turns that
// into the old format. The first step has the document and its pages, the second only the file in
// between.
ExportResult ExportToOldWord(const std::u16string& target) {
    const std::u16string caption = RowOf(OfficeTarget::Word97).title;
    if (exports::IsOfficeFakeMode()) return exports::WriteTextDocx({u"(Word 97-2003 format requested)"}, target);
    if (!exports::IsOfficeInstalled()) return exports::ConvertToOldWord({}, target);
    const base::TemporaryFolder folder;
    if (folder.Path().empty()) return Failure(u"There is no temporary folder.");
    const std::string document = base::JoinPath(folder.Path(), "document.docx");
    const ExportResult written = WritePages(caption, base::DecodePath(document), exports::WriteWordDocument);
    // A failure or a cancelling in the first step is the outcome of the whole, and Word is not
    // started.
    if (!written.ok) return written;
    ExportResult result = ThroughProgram(caption, u"Converting " + ActiveFileName() + u"...",
                                         [&](const exports::KeepWaiting& keepWaiting) {
                                             return exports::ConvertToOldWord(document, target, keepWaiting);
                                         });
    // The count of pages, the advice and the flaw were found while the PDF was read, so they are
    // carried over. Success or error is that of the conversion.
    result.pages = written.pages;
    result.advice = written.advice;
    result.flaw = written.flaw;
    return result;
}

ExportResult ExportToWord(OfficeTarget kind, const std::u16string& target) {
    // The user is asked only if the first pages have mostly unusable text. Otherwise the answer is
    // No from the start.
    const Answer answer = LacksTextMapping(ActiveDocument(), kPagesToCheck) ? AskAboutUnusableText(kind) : Answer::No;
    // Yes comes only for the newer format, so the pictures need no way through the old one.
    if (answer == Answer::Yes) return WritePages(RowOf(kind).title, target, exports::WriteDocx);
    if (answer != Answer::No) return {.cancelled = true};
    if (kind == OfficeTarget::Word97) return ExportToOldWord(target);
    return WritePages(RowOf(kind).title, target, exports::WriteWordDocument);
}

std::u16string Pages(int32_t count) {
    return base::IntToWide(count) + (count == 1 ? u" page" : u" pages");
}

// A result with pages missing is no plain success: it is shown to a script too.
bool IsSilent(const ExportResult& result) {
    // Failures are shown in every case, also to a script. For a script a success is silent only if
    // no page is missing and no flaw is noted.
    return result.cancelled || (result.ok && result.missingPages == 0 && result.flaw.empty() && ScriptedTarget());
}

std::u16string MissingPagesLine(const ExportResult& result) {
    return (result.missingPages > 0 ? u"\nMissing: " + Pages(result.missingPages) + u" that could not be rendered."
                                    : u"") +
           (result.flaw.empty() ? u"" : u"\n\n" + result.flaw);
}

void ShowExportResult(const ExportResult& result, const std::u16string& caption, const std::u16string& target) {
    if (IsSilent(result)) return;
    if (!result.ok) {
        ReportError(caption + u" failed.\n\n" + result.error, caption);
        return;
    }
    // A count of 0 is left out, so a writer that does not count its pages causes no odd line.
    const std::u16string pages = result.pages > 0 ? u"\n(" + Pages(result.pages) + u")" : u"";
    const std::u16string text = u"Written: " + target + pages + MissingPagesLine(result) +
                                (result.advice.empty() ? u"" : u"\n\n" + result.advice) + u"\n\nOpen it now?";
    if (!Ask(text, caption, Tone::Information)) return;
    if (!OpenWithDesktop(AbsolutePath(target)))
        Warn(u"No program on this computer opens files of this kind. The file is here:\n" + ShownPath(target), caption);
}

void ShowSendResult(const ExportResult& result, const std::u16string& program) {
    if (IsSilent(result)) return;
    if (result.ok) {
        Inform(u"Sent to " + program + u": " + result.status + MissingPagesLine(result), program);
    } else {
        ReportError(u"Send to " + program + u" failed.\n\n" + result.error, program);
    }
}

}  // namespace

void ExportToOffice(OfficeTarget kind) {
    // The bound is checked here because RowOf indexes the table without a check.
    if (!ActiveDocument() || static_cast<size_t>(kind) >= std::size(kTargets)) return;
    const HeldWork held;
    // What is still being typed is not in the document yet and would be missing from the export.
    // If it cannot be committed, the command ends.
    if (!CommitTyping()) return;
    const TargetRow& row = RowOf(kind);
    const std::u16string target = ChooseExportTarget(kind);
    if (target.empty()) return;

    ExportResult result;
    // Whether the target may be replaced is settled before any page is made, so no long export is
    // lost at its end.
    if (const std::u16string reason = WhyNotReplaced(target); !reason.empty()) {
        result = Failure(reason);
    } else if (kind == OfficeTarget::Word || kind == OfficeTarget::Word97) {
        result = ExportToWord(kind, target);
    } else if (row.write) {
        result = WritePages(row.title, target, row.write);
    } else {
        // Only the .xps row gets here: both Word formats were taken above, though their writer is
        // null too, and the other rows have one.
        result = ThroughPrinter(row.title, [&](const PageProgress& goOn) {
            return exports::ExportToXps(ActiveDocument(), ActiveFileName(), target, goOn);
        });
    }
    ShowExportResult(result, row.title, target);
}

void EvernoteCommand() {
    const std::u16string program = u"Evernote";
    const HeldWork held;
    if (!CommitTyping()) return;
    // Serves both ways below, with the file itself or with a copy. The title is taken from the
    // active document in either case.
    const auto send = [&](const std::u16string& path) {
        return ThroughProgram(program, u"Sending " + ShownName(ActivePath()) + u"...",
                              [&, title = ActiveFileName()](const exports::KeepWaiting& keepWaiting) {
                                  return exports::SendToEvernote(path, title, keepWaiting);
                              });
    };
    // The file itself, whose signatures hold, when it has all that the tab shows.
    if (!MayHandOutComments(std::array{ActiveTab()}, program)) return;
    // Unsaved changes, switched layers or a file that differs from what the tab shows each make a
    // copy necessary.
    const bool isFileEnough =
        !IsDocumentDirty() && !tavro::pdfHasSwitchedLayers(ActiveDocument()) && IsFileAsShown(ActiveTab());
    if (isFileEnough) return ShowSendResult(send(ActivePath()), program);
    const CopyForProgram copy([](const std::u16string& path, std::u16string* error) {
        return WriteTabCopy(ActiveTab(), path, error, Layers::AsShown);
    });
    // A copy that failed or was cancelled goes straight to the message. The object lives to the
    // end of the function, so its folder outlasts the sending.
    ShowSendResult(copy.Result().ok ? send(copy.Path()) : copy.Result(), program);
}

void OneNoteCommand() {
    const std::u16string program = u"OneNote";
    const HeldWork held;
    if (!CommitTyping()) return;
    const auto send = [&](const PageProgress& goOn) {
        return exports::SendToOneNote(ActiveDocument(), ActivePath(), ActiveFileName(), goOn);
    };
    // The pages are made under a DiskWatch, so a file that is lost on the way is named as a flaw
    // even when the sending succeeds.
    ShowSendResult(ThroughPrinter(program, send), program);
}

std::u16string DefaultExportFileName(const std::u16string& path, OfficeTarget kind) {
    // Without a path, an export to Excel is offered as "Document.xlsx".
    return (path.empty() ? u"Document" : StemForCopies(path)) + RowOf(kind).extension;
}

// Adds up the letters of the first pages and judges the sums, so a single page with few letters
// does not decide. A document with 12 letters on these pages is below the least of 40 and passes
// as readable, whatever they are.
bool LacksTextMapping(tavro::Handle document, int32_t pageLimit) {
    constexpr int64_t kLeastToJudge = 40;
    int64_t glyphs = 0, unreadable = 0;
    // A limit of 5 on a document of 3 pages reads 3, and one without pages gives false.
    for (int32_t page = 1; page <= std::min(tavro::pdfPageCount(document), pageLimit); ++page) {
        // The facts start from zero for each page, so the counts of the page before are not added
        // twice.
        tavro::TShownPage facts{};
        tavro::pdfReadShownPage(document, page, &facts, nullptr, nullptr);
        glyphs += facts.glyphs;
        unreadable += facts.unreadable;
    }
    return glyphs >= kLeastToJudge && tavro::LacksCharacters(glyphs, unreadable);
}

}  // namespace rireriredor::exports
