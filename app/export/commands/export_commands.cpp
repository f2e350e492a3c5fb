#include "app/export/commands/export_commands.h"

#include <algorithm>
#include <cstdlib>

#include "app/export/office/sheets.h"
#include "app/export/office/slides.h"
#include "app/export/office/word_package.h"
#include "app/export/targets/evernote.h"
#include "app/export/targets/onenote.h"
#include "app/export/targets/printer_export.h"
#include "app/export/targets/word_conversion.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving.h"
#include "app/shell/documents/working_document.h"
#include "app/shell/package.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/shell.h"

namespace rireriredor::exports {
namespace {

using exports::ExportResult;
using exports::Failure;
using Writer = ExportResult (*)(tavro::Handle document, const std::u16string& path);

constexpr int32_t kSlideDpi = 150, kPagesToCheck = 5;

ExportResult WriteSlides(tavro::Handle document, const std::u16string& path) {
    return exports::WritePptx(document, path, kSlideDpi);
}

ExportResult WriteXps(tavro::Handle document, const std::u16string& path) {
    return exports::ExportToXps(document, ActiveFileName(), path);
}

struct TargetRow {
    const char16_t *extension, *typeName, *title;
    Writer write;  // null: the word processor converts the file on disk
};
constexpr TargetRow kTargets[] = {
    {u".docx", u"Word Document (*.docx)", u"Export to Word", nullptr},
    {u".doc", u"Word 97-2003 Document (*.doc)", u"Export to Word 97-2003", nullptr},
    {u".xlsx", u"Excel Workbook (*.xlsx)", u"Export to Excel", exports::WriteXlsx},
    {u".xml", u"XML Spreadsheet 2003 (*.xml)", u"Export to XML Spreadsheet 2003", exports::WriteXmlSpreadsheet2003},
    {u".pptx", u"PowerPoint Presentation (*.pptx)", u"Export to PowerPoint", WriteSlides},
    {u".xps", u"XPS Document (*.xps)", u"Export to XPS", WriteXps}};

const TargetRow& RowOf(OfficeTarget kind) {
    return kTargets[static_cast<size_t>(kind)];
}

const char* ScriptedTarget() {
    return std::getenv("TR_OFFICE_TARGET");
}

// The file to export from; empty when there is none, or the user gave up.
std::u16string AskSaveBeforeExport(const std::u16string& caption) {
    if (ActivePath().empty()) return {};
    if (IsDocumentDirty()) {
        const Answer answer = AskOrCancel(
            u"The document has unsaved changes.\n\nSave it first so the export includes them?\n"
            u"(No = export the last saved version.)",
            caption);
        if (answer == Answer::Yes ? !SaveDocument() : answer != Answer::No) return {};
    }
    if (base::FileExists(base::EncodeUtf8(ActivePath()))) return ActivePath();
    Warn(u"The document is not on disk:\n" + ActivePath(), caption);
    return {};
}

std::u16string ChooseExportTarget(OfficeTarget kind) {
    if (const char* target = ScriptedTarget(); target && *target) return base::DecodeUtf8(target);
    const TargetRow& row = RowOf(kind);
    return ChooseSaveFile(
               {.title = row.title,
                .types = {{row.typeName, u'*' + std::u16string(row.extension)}, {u"All Files (*.*)", u"*.*"}},
                .path = DefaultExportFileName(ActivePath(), kind)})
        .value_or(u"");
}

// No other thread reads the document meanwhile, and it stays as clean as it was.
template <class Export>
ExportResult FromDocument(const std::u16string& caption, Export run) {
    const WaitCursor waiting;
    EditScope scope(caption);
    if (!scope.IsOpen()) return Failure(u"The document is busy.");
    scope.Cancel();
    return run(ActiveDocument());
}

template <class Export>
ExportResult ThroughProgram(const std::u16string& caption, const std::u16string& text, Export run) {
    ProgressWindow window(caption, text);
    return run([&] { return window.Pump(); });
}

// IDYES: export pictures. IDNO: convert the text all the same.
int AskAboutUnusableText(OfficeTarget kind) {
    if (ScriptedTarget()) return kind == OfficeTarget::Word ? IDYES : IDNO;
    if (kind == OfficeTarget::Word) {
        return ShowMessage(
            u"This PDF carries no usable text mapping (its creator wrote none), so a text conversion can only "
            u"produce fragments.\n\nExport the pages as pictures instead?\n(Yes = picture-based Word file that "
            u"looks like the PDF.  No = try the text conversion anyway.  Cancel = do nothing.)",
            RowOf(kind).title, MB_YESNOCANCEL | MB_ICONQUESTION);
    }
    const int answer = ShowMessage(
        u"This PDF carries no usable text mapping (its creator wrote none), so the conversion can "
        u"only produce fragments.  Continue anyway?\n(Tip: \"To Word\" offers a picture-based export "
        u"that keeps the look.)",
        RowOf(kind).title, MB_OKCANCEL | MB_ICONWARNING);
    return answer == IDOK ? IDNO : IDCANCEL;
}

ExportResult ExportToWord(OfficeTarget kind, const std::u16string& source, const std::u16string& target) {
    const std::u16string caption = RowOf(kind).title;
    const bool lacksText = FromDocument(caption, [](tavro::Handle document) {
                               return ExportResult{.ok = LacksTextMapping(document, kPagesToCheck)};
                           }).ok;
    const int answer = lacksText ? AskAboutUnusableText(kind) : IDNO;
    if (answer == IDYES) {
        return FromDocument(caption, [&](tavro::Handle document) { return exports::WriteDocx(document, target); });
    }
    if (answer != IDNO) return {.cancelled = true};
    const auto convert = [&](const exports::KeepWaiting& pump) {
        return exports::ExportViaWord(source, target, kind == OfficeTarget::Word97, pump);
    };
    ExportResult result = ThroughProgram(caption, u"Converting " + FileNameOfPath(source) + u"...", convert);
    const DocumentFacts* facts = FindDocumentFacts(ActiveDocument());
    if (!result.ok && facts && !facts->password.empty()) {
        result.error +=
            u"\n\nThe word processor cannot read a file that takes a password to open. Make a copy without "
            u"one (Protect, Password Security, Remove Security) and export that.";
    }
    return result;
}

std::u16string Pages(int32_t count) {
    return base::IntToWide(count) + (count == 1 ? u" page" : u" pages");
}

// A result with pages missing is no plain success: it is shown to a script too.
bool IsSilent(const ExportResult& result) {
    return result.cancelled || (result.ok && result.missingPages == 0 && ScriptedTarget());
}

std::u16string MissingPagesLine(const ExportResult& result) {
    return result.missingPages > 0 ? u"\nMissing: " + Pages(result.missingPages) + u" that could not be rendered."
                                   : u"";
}

void ShowExportResult(const ExportResult& result, const std::u16string& caption, const std::u16string& target) {
    if (IsSilent(result)) return;
    if (!result.ok) {
        ReportError(caption + u" failed.\n\n" + result.error, caption);
        return;
    }
    const std::u16string pages = result.pages > 0 ? u"\n(" + Pages(result.pages) + u")" : u"";
    const std::u16string text = u"Written: " + target + pages + MissingPagesLine(result) + u"\n\nOpen it now?";
    if (ShowMessage(text, caption, MB_YESNO | MB_ICONINFORMATION) != IDYES) return;
    ShellExecuteW(MainWindow(), u"open", AbsolutePath(target).c_str(), nullptr, nullptr, SW_SHOWNORMAL);
}

void ShowSendResult(const ExportResult& result, const std::u16string& program) {
    if (IsSilent(result)) return;
    if (result.ok) {
        Inform(u"Sent to " + program + u": " + result.status + MissingPagesLine(result), program);
    } else {
        ReportError(u"Send to " + program + u" failed.\n\n" + result.error, program);
    }
}

bool IsOpenInATab(const std::u16string& path) {
    return std::ranges::any_of(Tabs(), [&](const TabInfo& tab) { return SameFile(tab.path, path); });
}

}  // namespace

void ExportToOffice(OfficeTarget kind) {
    if (!ActiveDocument() || kind > OfficeTarget::Xps) return;
    if (!CommitTyping()) return;
    const TargetRow& row = RowOf(kind);
    std::u16string source;
    if (!row.write && (source = AskSaveBeforeExport(row.title)).empty()) return;
    const std::u16string target = ChooseExportTarget(kind);
    if (target.empty()) return;

    ExportResult result;
    if (IsOpenInATab(target)) {
        result = Failure(u"This file is open in a tab and is not replaced:\n" + target);
    } else if (row.write) {
        result = FromDocument(row.title, [&](tavro::Handle document) { return row.write(document, target); });
    } else {
        result = ExportToWord(kind, source, target);
    }
    ShowExportResult(result, row.title, target);
}

void EvernoteCommand() {
    const std::u16string program = u"Evernote";
    if (!CommitTyping()) return;
    const std::u16string source = AskSaveBeforeExport(program), title = FileNameOfPath(source);
    if (source.empty()) return;
    const auto send = [&](const exports::KeepWaiting& pump) { return exports::SendToEvernote(source, title, pump); };
    ShowSendResult(ThroughProgram(program, u"Sending " + title + u"...", send), program);
}

void OneNoteCommand() {
    const std::u16string program = u"OneNote";
    if (!CommitTyping()) return;
    const std::u16string source = AskSaveBeforeExport(program), title = FileNameOfPath(source);
    if (source.empty()) return;
    const auto send = [&](tavro::Handle document) { return exports::SendToOneNote(document, source, title); };
    ShowSendResult(FromDocument(program, send), program);
}

std::u16string DefaultExportFileName(const std::u16string& path, OfficeTarget kind) {
    const std::u16string name = FileNameOfPath(path);
    const size_t dot = name.rfind(u'.');
    const std::u16string stem = name.empty() ? u"Document" : dot == 0 ? name : name.substr(0, dot);
    return path.substr(0, path.size() - name.size()) + stem + RowOf(kind).extension;
}

bool LacksTextMapping(tavro::Handle document, int32_t pageLimit) {
    constexpr int64_t kLeastToJudge = 40;
    int64_t counted = 0, bad = 0;
    for (int32_t page = 1; page <= std::min(tavro::pdfPageCount(document), pageLimit); ++page) {
        const char16_t* text = nullptr;
        uint32_t length = 0;
        tavro::ExtractPageTextArea(document, page, 0, nullptr, &text, &length);
        for (const char16_t unit : std::u16string_view(text, length)) {
            if (unit == u' ' || unit == u'\t' || unit == u'\n' || unit == u'\r') continue;
            ++counted;
            const bool isPrivate = unit >= 0xE000 && unit <= 0xF8FF;
            if (unit < u' ' || unit == u'\uFFFD' || isPrivate) ++bad;
        }
    }
    return counted >= kLeastToJudge && 10 * bad > counted;
}

}  // namespace rireriredor::exports
