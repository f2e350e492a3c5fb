#include "app/comments/exchange/file_commands.h"

#include <algorithm>

#include "app/comments/editing/comment_edits.h"
#include "app/comments/exchange/merging.h"
#include "app/comments/exchange/summary.h"
#include "app/comments/exchange/xfdf_reader.h"
#include "app/comments/exchange/xfdf_writer.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/records/marked_words.h"
#include "app/comments/state.h"
#include "app/shell/desktop.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/package.h"
#include "app/shell/services/forms.h"
#include "app/shell/services/tools.h"
#include "platform/base/files.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/mail/mail.h"

namespace rireriredor::comments {
namespace {

constexpr char16_t kExportTitle[] = u"Export Comments", kTextTitle[] = u"Export Highlighted Text",
                   kMailTitle[] = u"FDF via Email", kImportTitle[] = u"Import";
constexpr char kSummaryFolder[] = "summaries";

FileType AllFiles() {
    return {u"All files", u"*.*"};
}

// The document's name with another ending, such that any file system takes it.
std::u16string NameEndingIn(const std::u16string& ending) {
    std::u16string stem = ActiveFileStem();
    const auto isForbidden = [](char16_t unit) {
        return unit < u' ' || std::u16string_view(u"\\/:*?\"<>|").find(unit) != std::u16string_view::npos;
    };
    std::ranges::replace_if(stem, isForbidden, u'_');
    return (stem.empty() ? u"document" : stem) + ending;
}

void WarnOfFailedWrite() {
    Warn(u"The file could not be written. Choose another folder, or see whether the disk is full.", u"Export");
}

bool SaveCommentsXfdf(std::span<const AnnotInfo> records, const std::u16string& path, XfdfReport& report) {
    std::vector<CommentSpec> specs;
    for (const AnnotInfo& record : records) specs.push_back(DescribeComment(ActiveDocument(), record));
    return base::WriteFileSafely(base::EncodeUtf8(path), WriteCommentsXfdf(specs, ActiveFileName(), report));
}

std::u16string FirstLines(const std::vector<std::u16string>& lines) {
    constexpr size_t kMostLines = 12;
    std::u16string text;
    for (size_t i = 0; i < std::min(lines.size(), kMostLines); ++i) text += u"  " + lines[i] + u"\n";
    return lines.size() > kMostLines ? text + u"  ...\n" : text;
}

void TellWhatWasLeftOut(const XfdfReport& report) {
    Inform(base::IntToWide(report.written) + u" comment(s) exported, " + base::IntToWide(report.skipped) +
               u" not exportable:\n" + FirstLines(report.messages),
           kExportTitle);
}

// Takes a copy: the list may be read anew while the dialog is open.
void ExportXfdf(const std::vector<AnnotInfo> records, const std::u16string& ending) {
    const std::optional<std::u16string> path =
        ChooseSaveFile({.title = u"Export Comments (XFDF)",
                        .types = {{u"XFDF comment files (*.xfdf)", u"*.xfdf"}, AllFiles()},
                        .path = NameEndingIn(ending)});
    if (!path) return;
    XfdfReport report;
    if (!SaveCommentsXfdf(records, *path, report)) return WarnOfFailedWrite();
    if (report.skipped) TellWhatWasLeftOut(report);
}

void ExportSelectedComments() {
    std::vector<AnnotInfo> records;
    for (const std::vector<int32_t>& ids : {SelectedComments(), tools::SelectedShapeHandles()}) {
        for (const int32_t id : ids) {
            const AnnotInfo* record = FindComment(id);
            if (record && !std::ranges::count(records, id, &AnnotInfo::id)) records.push_back(*record);
        }
    }
    if (!records.empty())
        return ExportXfdf(records, records.size() > 1 ? u" - selected comments.xfdf" : u" - selected comment.xfdf");
    Inform(
        u"No comment is selected.\n\nClick a comment on the page, or a row in the Comments panel, and then export "
        u"again.",
        u"Export Selected Comment");
}

void ExportHighlightedText() {
    const std::u16string text = BuildHighlightedText(ActiveDocument(), AllComments(), ActiveFileName());
    if (text.empty()) return Inform(u"No highlighted text to export.", kTextTitle);
    const std::optional<std::u16string> path = ChooseSaveFile({.title = kTextTitle,
                                                               .types = {{u"Text files (*.txt)", u"*.txt"}, AllFiles()},
                                                               .path = NameEndingIn(u" - highlighted text.txt")});
    if (path && !WriteUtf8TextFile(*path, text)) WarnOfFailedWrite();
}

void ImportFdf(const std::u16string& path) {
    const forms::ImportedFormData data = forms::ImportFormData(path);
    if (!data.isRead) return Warn(u"The FDF file could not be read.", kImportTitle);
    Inform((data.leftOut.empty() ? u"Form field values imported." : data.leftOut) +
               u"\n\nNote: FDF carries form data; comments in an FDF are not imported. Use XFDF for comments.",
           kImportTitle);
}

// Those of pages that the document does not have are taken out of the list.
void LeaveOutPagesThatAreMissing(std::vector<CommentSpec>& specs, std::vector<std::u16string>& leftOut) {
    const auto isMissing = [](const CommentSpec& spec) { return spec.page < 1 || spec.page > PageCount(); };
    for (const CommentSpec& spec : specs) {
        if (isMissing(spec))
            leftOut.push_back(AnnotTypeName(spec.type) + (u" on page " + base::IntToWide(spec.page)) +
                              u": the document has no such page");
    }
    std::erase_if(specs, isMissing);
}

std::u16string WhatCameIn(const MergedComments& merged) {
    std::u16string text = base::IntToWide(std::ssize(merged.added)) + u" comment(s) imported";
    if (merged.known) text += u", " + base::IntToWide(merged.known) + u" were in the document already";
    if (!merged.renewed.empty())
        text += u" (" + base::IntToWide(std::ssize(merged.renewed)) + u" of them taken over in a newer version)";
    return text + u".";
}

std::u16string ListOfComments(const std::vector<int32_t>& ids, const std::u16string& heading) {
    std::vector<std::u16string> lines;
    for (const int32_t id : ids) {
        if (const AnnotInfo* record = FindComment(id))
            lines.push_back(AnnotTypeName(record->type) + (u" on page " + base::IntToWide(record->page)));
    }
    return lines.empty() ? u"" : u"\n\n" + base::IntToWide(std::ssize(lines)) + heading + u"\n" + FirstLines(lines);
}

// A file does not tell what its sender has deleted.
std::u16string WhatStays(const MergedComments& merged) {
    return ListOfComments(merged.differing,
                          u" comment(s) say something else in the file, but in no newer version. They stay:") +
           ListOfComments(
               merged.absent,
               u" comment(s) of this document are not in the file: deleted there, or never sent. They stay:");
}

void ImportXfdf(const std::u16string& path) {
    std::u16string error;
    std::vector<std::u16string> leftOut;
    MergedComments merged;
    {
        const WaitCursor wait;
        std::vector<CommentSpec> specs = ReadCommentsXfdfFile(path, error, &leftOut);
        LeaveOutPagesThatAreMissing(specs, leftOut);
        if (!specs.empty()) merged = MergeComments(u"Import comments", std::move(specs));
    }
    if (merged.refused) leftOut.push_back(base::IntToWide(merged.refused) + u" that are too small or damaged");
    if (!error.empty()) return Warn(u"Could not import comments:\n" + error, kImportTitle);
    for (const std::vector<int32_t>& handles : {merged.renewed, merged.added}) {
        if (handles.empty()) continue;
        ReadPageOfComment(handles.front());
        BringCommentIntoView(handles.front());
        SetSelectedComment(handles.front());
    }
    const std::u16string rest =
        leftOut.empty() ? u"" : u"\n\n" + base::IntToWide(std::ssize(leftOut)) + u" left out:\n" + FirstLines(leftOut);
    if (merged.added.empty() && !merged.known) {
        return Inform(
            u"The file holds no comments this reader can create\n(text, free text, caret, "
            u"highlight/underline/strikeout/squiggly, square, circle, line, polyline, polygon, ink)." +
                rest,
            kImportTitle);
    }
    if (merged.known || !leftOut.empty()) Inform(WhatCameIn(merged) + rest + WhatStays(merged), kImportTitle);
}

// A path that no tab shows: opening such a path would only go to that tab, with the summary from before.
std::u16string FreeSummaryPath(const std::u16string& extension) {
    const std::u16string first =
        base::DecodeUtf8(base::HandOverFolder(kSummaryFolder)) + u"/" + NameEndingIn(u" - Comments Summary");
    std::u16string path = first + extension;
    const auto showsIt = [&path](const TabInfo& tab) { return tab.path == path || SameFile(tab.path, path); };
    for (int64_t number = 2; std::ranges::any_of(Tabs(), showsIt); ++number)
        path = first + u" (" + base::IntToWide(number) + u")" + extension;
    return path;
}

}  // namespace

void ExportComments(int32_t kind) {
    if (!CommitTyping()) return;
    if (AllComments().empty()) return Inform(u"This document has no comments to export.", kExportTitle);
    if (kind == kExportSelected) return ExportSelectedComments();
    if (kind == kExportHighlightedText) return ExportHighlightedText();
    ExportXfdf(AllComments(), u" - comments.xfdf");
}

void EmailCommentsXfdf() {
    if (!CommitTyping()) return;
    mail::Attachments folder;
    const std::u16string path = folder.FreePath(NameEndingIn(u" - comments.xfdf"));
    XfdfReport report;
    if (path.empty() || !SaveCommentsXfdf(AllComments(), path, report)) return WarnOfFailedWrite();
    if (!report.written) return Inform(u"No exportable comments.", kMailTitle);
    if (!mail::IsMapiAvailable()) return Warn(u"No email program is set up on this computer.", kMailTitle);
    const mail::Message message{u"Comments: " + ActiveFileName(),
                                {path},
                                u"Comments exported from " + ActiveFileName() + u" (XFDF, " +
                                    base::IntToWide(report.written) + u" comment(s))."};
    if (std::u16string error; !mail::SendMailMapi(message, folder, &error) && !error.empty()) Warn(error, kMailTitle);
}

void ImportComments() {
    if (!CommitTyping()) return;
    const std::optional<std::u16string> path =
        ChooseOpenFile({.title = u"Import Comments",
                        .types = {{u"Comment and form data (*.xfdf;*.fdf)", u"*.xfdf;*.fdf"},
                                  {u"XFDF comments (*.xfdf)", u"*.xfdf"},
                                  {u"FDF form data (*.fdf)", u"*.fdf"},
                                  AllFiles()}});
    if (!path || !RequireEditableDocument(kImportTitle)) return;
    if (ExtensionOf(*path) == ".fdf") return ImportFdf(*path);
    ImportXfdf(*path);
}

void SummarizeComments() {
    if (!CommitTyping()) return;
    const std::u16string pdf = FreeSummaryPath(u".pdf"), text = FreeSummaryPath(u".txt");
    const WaitCursor wait;
    const std::vector<AnnotInfo> records = WithMarkedWords(ActiveDocument(), AllComments());
    if (WriteCommentsSummaryPdf(records, ActiveFileName(), pdf)) {
        OpenDocument(pdf);
    } else if (WriteUtf8TextFile(text, BuildCommentsSummaryText(records, ActiveFileName()))) {
        if (!OpenWithDesktop(text)) Inform(u"The summary is here:\n" + text, u"Summarize Comments");
    } else {
        Warn(u"Could not write the comments summary.", u"Summarize Comments");
    }
}

void RemoveOldSummaries() {
    base::RemoveOldHandOvers(kSummaryFolder);
}

}  // namespace rireriredor::comments
