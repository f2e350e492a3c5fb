/*
 * Carries out the commands that take comments out of the document and bring them in: XFDF files,
 * also by mail, the highlighted words as text, a summary, and the import. Exports commit
 * unfinished typing and describe the comments together with the words that they mark; XFDF exports
 * then tell what had to be left out. The import parses the file, follows pages that have moved,
 * merges the comments and builds one message from the resulting MergedComments. Long steps run
 * under RunWithProgress, and cancelling one ends the command.
 */
#include "app/comments/exchange/file_commands.h"

#include <algorithm>
#include <functional>
#include <unordered_set>
#include <utility>

#include "app/comments/editing/comment_edits.h"
#include "app/comments/exchange/merging.h"
#include "app/comments/exchange/moved_pages.h"
#include "app/comments/exchange/summary.h"
#include "app/comments/exchange/xfdf_names.h"
#include "app/comments/exchange/xfdf_reader.h"
#include "app/comments/exchange/xfdf_writer.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/records/marked_words.h"
#include "app/comments/state.h"
#include "app/shell/desktop.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/saving/agreed_replacement.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/package.h"
#include "app/shell/services/forms.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/services/tools.h"
#include "app/shell/shown_names.h"
#include "platform/base/files.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/mail/mail.h"

namespace rireriredor::comments {
namespace {

constexpr char16_t kExportTitle[] = u"Export Comments", kTextTitle[] = u"Export Highlighted Text",
                   kMailTitle[] = u"FDF via Email", kImportTitle[] = u"Import", kSummaryTitle[] = u"Summarize Comments";
constexpr char kSummaryFolder[] = "summaries";

FileType AllFiles() {
    return {u"All files", u"*.*"};
}

// The document's name with another ending, such that any file system takes it.
std::u16string NameEndingIn(const std::u16string& ending) {
    std::u16string stem = ActiveFileStem();
    // Control characters and the characters that Windows does not allow in names become
    // underscores: "a/b: draft" turns into "a_b_ draft".
    const auto isForbidden = [](char16_t unit) {
        return unit < u' ' || std::u16string_view(u"\\/:*?\"<>|").find(unit) != std::u16string_view::npos;
    };
    std::ranges::replace_if(stem, isForbidden, u'_');
    return (stem.empty() ? u"document" : stem) + ending;
}

void WarnOfFailedWrite(const std::u16string& reason = {}) {
    Warn(reason.empty() ? u"The file could not be written. Choose another folder, or see whether the disk is full."
                        : reason,
         u"Export");
}

// Says why when it fails.
bool WriteForUser(const std::u16string& path, const base::FileVersion& agreed, std::string_view bytes) {
    std::u16string reason;
    const Written written = WriteExport(path, agreed, bytes, reason);
    // Only Written::No brings a warning. Another outcome than Yes also returns false, but without
    // a message from here.
    if (written == Written::No) WarnOfFailedWrite(reason);
    return written == Written::Yes;
}

// The work on many comments shows how far it is, and can be stopped. False when it was.
bool ForEachComment(const std::u16string& title, const std::u16string& text, size_t count,
                    const std::function<void(size_t index)>& work) {
    const auto all = [&](Progress& progress) {
        // Cancelling takes effect between two comments. What `work` has filled in by then is
        // incomplete, so callers drop it when the result is false.
        for (size_t i = 0; i < count && !progress.Cancelled(); ++i) {
            progress.Report(text, static_cast<int64_t>(i), static_cast<int64_t>(count));
            work(i);
        }
    };
    return RunWithProgress(title, text, all, Appears::WhenItTakesLong);
}

bool IsMark(const AnnotInfo& record) {
    return tavro::IsTextMarkupType(record.type);
}

// The file's text; nothing when the user does not wait for it.
std::optional<std::string> CommentsAsXfdf(std::span<const AnnotInfo> records, XfdfReport& report) {
    // The pictures of stamps may take up half of the largest file, which leaves the other half for
    // the rest.
    constexpr size_t kMostForStamps = kLargestXfdf / 2;
    std::vector<CommentSpec> specs(records.size());
    const auto pictures = std::make_shared<PictureData>();
    MarkedWords words(ActiveDocument());
    size_t forStamps = 0;
    const auto describe = [&, document = ActiveDocument()](size_t i) {
        specs[i] = DescribeComment(document, records[i]);
        if (IsMark(records[i])) specs[i].markedWords = words.Of(records[i]);
        specs[i].pageSum = words.SumOfPage(records[i].page);
        std::string& appearance = specs[i].appearance;
        if (specs[i].type != tavro::kTypeStamp) return;
        // Folding changes the shared pictures. This copy allows it to be taken back when the stamp
        // turns out not to fit.
        const PictureData before = *pictures;
        if (pictures->Fold(appearance)) specs[i].pictures = pictures;
        // What is left after folding is what counts. With room for 10 and 7 used, a stamp of 4
        // loses its picture and adds nothing, while a later one of 3 still fits.
        if (forStamps + appearance.size() > kMostForStamps) {
            appearance.clear();
            *pictures = before;  // the next one of the same picture can't refer to this one
        }
        forStamps += appearance.size();
    };
    if (!ForEachComment(kExportTitle, u"Reading the comments", records.size(), describe)) return std::nullopt;
    std::vector<tavro::TPageFingerprint> pages;
    // The fingerprints go into the file along with the comments. ImportCommentsOfFile reads them
    // back and hands them to FollowMovedPages.
    const auto readPages = [&, document = ActiveDocument()](Progress& progress) {
        pages = ReadFingerprints(document, progress);
    };
    if (!RunWithProgress(kExportTitle, u"Reading the pages", readPages, Appears::WhenItTakesLong)) return std::nullopt;
    for (CommentSpec& spec : specs) {
        // Ids have a meaning in this document alone, so replies and grouped parts also carry the
        // name of the comment that they belong to. It is looked up among all comments, even when
        // that comment is not exported.
        const AnnotInfo* answered = spec.IsReply() || spec.isGrouped ? FindComment(spec.inReplyTo) : nullptr;
        if (answered) spec.answeredName = answered->name;
    }
    return WriteCommentsXfdf(specs, ActiveFileName(), report, pages);
}

std::u16string FirstLines(const std::vector<std::u16string>& lines) {
    constexpr size_t kMostLines = 12;
    std::u16string text;
    // Up to 12 lines are shown in full; of 13, the first 12 are followed by dots.
    for (size_t i = 0; i < std::min(lines.size(), kMostLines); ++i) text += u"  " + lines[i] + u"\n";
    return lines.size() > kMostLines ? text + u"  ...\n" : text;
}

void TellWhatWasLeftOut(const XfdfReport& report, const char16_t* title) {
    if (!report.skipped && !report.plain) return;
    std::u16string text = base::IntToWide(report.written) + u" comment(s) exported";
    if (report.skipped)
        text += u", " + base::IntToWide(report.skipped) + u" not exportable:\n" + FirstLines(report.messages);
    if (report.plain) {
        // The list of skipped comments ends with a line break already, so one more makes a blank
        // line. Without that list the first sentence still needs its full stop.
        text += (report.skipped ? u"\n" : u".\n\n") + base::IntToWide(report.plain) +
                u" of them may look plainer elsewhere: their pictures are too large for such a file.";
    }
    Inform(text, title);
}

// Takes a copy: the list may be read anew while the dialog is open.
void ExportXfdf(const std::vector<AnnotInfo> records, const std::u16string& ending) {
    const std::optional<std::u16string> path =
        ChooseSaveFile({.title = u"Export Comments (XFDF)",
                        .types = {{u"XFDF comment files (*.xfdf)", u"*.xfdf"}, AllFiles()},
                        .path = NameEndingIn(ending)});
    if (!path) return;
    // Read right after the dialog, before the comments are, which can take long. It thus stands
    // for the file that the user agreed to replace, and WriteExport can compare it with what is
    // there at the end.
    const base::FileVersion agreed = VersionNow(*path);
    XfdfReport report;
    const std::optional<std::string> text = CommentsAsXfdf(records, report);
    if (text && WriteForUser(*path, agreed, *text)) TellWhatWasLeftOut(report, kExportTitle);
}

// Exports comments with the parts that belong to them, as the strikeout of a replaced text does.
void ExportSelectedComments() {
    std::unordered_set<int32_t> chosen;
    for (const std::vector<int32_t>& ids : {SelectedComments(), tools::SelectedShapeHandles()}) {
        for (const int32_t id : ids) {
            // WholeOf leads from a part to its comment, so choosing either stroke of a pair
            // exports both. The set absorbs ids that both selections contain.
            if (FindComment(id)) chosen.insert(WholeOf(id));
        }
    }
    std::vector<AnnotInfo> records;
    // Going through the full list keeps its order and takes each comment once, however it was
    // chosen.
    for (const AnnotInfo& record : AllComments()) {
        if (chosen.contains(record.id) || (record.isGrouped && chosen.contains(record.inReplyTo)))
            records.push_back(record);
    }
    // The set holds whole comments, so one comment with its strikeout still gets the file name in
    // the singular.
    if (!records.empty())
        return ExportXfdf(records, chosen.size() > 1 ? u" - selected comments.xfdf" : u" - selected comment.xfdf");
    Inform(
        u"No comment is selected.\n\nClick a comment on the page, or a row in the Comments panel, and then export "
        u"again.",
        u"Export Selected Comment");
}

// A word that is divided at the end of a line is one word, and "well-known" keeps its hyphen: the page's text tells.
class DividedWords {
  public:
    explicit DividedWords(tavro::Handle document) : document_(document) {}

    // Looks at each blank behind a hyphen and asks the page which spelling it has. "exam- ple"
    // becomes "example" when the page has that word, and "well- known" becomes "well-known" when
    // it has only the one with the hyphen. When neither is found, the text stays as it is.
    std::u16string Join(std::u16string text, int32_t page) {
        constexpr std::u16string_view kHyphens = u"-\u2010\u00AD";
        // The search starts at index 1, so there is a character before the blank to look at.
        for (size_t blank = text.find(u' ', 1); blank != text.npos; blank = text.find(u' ', blank + 1)) {
            if (kHyphens.find(text[blank - 1]) == kHyphens.npos) continue;
            // For the first word rfind returns npos, and npos + 1 is 0, the start of the text. In
            // the same way min turns the npos behind the last word into the length of the text.
            const size_t first = text.rfind(u' ', blank - 1) + 1,
                         end = std::min(text.find(u' ', blank + 1), text.size());
            const std::u16string before = text.substr(first, blank - 1 - first),
                                 after = text.substr(blank + 1, end - blank - 1);
            if (before.empty() || after.empty()) continue;  // a dash, or a minus
            // Between letters the hyphen may be dropped. With a digit on either side, as in "10-
            // 20", only the blank can go, and only when the page has "10-20".
            if (base::IsLetter(before.back()) && base::IsLetter(after.front()) && IsOn(page, before + after)) {
                text.erase(blank - 1, 2);
            } else if (IsOn(page, before + text[blank - 1] + after)) {
                text.erase(blank, 1);
            }
        }
        return text;
    }

  private:
    bool IsOn(int32_t page, const std::u16string& word) {
        // The paragraphs are read anew only when the page changes, so marks that come page by page
        // cost one reading for each page. The initial 0 is no page number, so the first call reads
        // too.
        if (std::exchange(page_, page) != page) paragraphs_ = reading_aids::ReflowedParagraphs(document_, page);
        return std::ranges::any_of(paragraphs_, [&](const auto& each) { return each.find(word) != each.npos; });
    }

    tavro::Handle document_;
    int32_t page_ = 0;  // that was read last
    std::vector<std::u16string> paragraphs_;
};

// The comments, where those that are wanted have the words that they mark for their contents. Nothing when the user
// does not wait for it.
std::optional<std::vector<AnnotInfo>> ReadMarkedWords(const std::u16string& title, std::vector<AnnotInfo> records,
                                                      bool (*isWanted)(const AnnotInfo&)) {
    MarkedWords words(ActiveDocument());
    DividedWords divided(ActiveDocument());
    const auto read = [&](size_t i) {
        AnnotInfo& mark = records[i];
        // Changes the copy that was passed in. The document's comments keep their contents, and
        // records that are not wanted go through unchanged.
        if (isWanted(mark)) mark.contents = divided.Join(words.Of(mark), mark.page);
    };
    if (!ForEachComment(title, u"Reading the words that are marked", records.size(), read)) return std::nullopt;
    return records;
}

void ExportHighlightedText() {
    // BuildHighlightedText gets the marked words through the contents, so for text marks these
    // take the place of any note that the user wrote.
    const std::optional<std::vector<AnnotInfo>> marks = ReadMarkedWords(kTextTitle, AllComments(), IsMark);
    if (!marks) return;
    const std::u16string text = BuildHighlightedText(*marks, ActiveFileName());
    if (text.empty()) return Inform(u"No highlighted text to export.", kTextTitle);
    const std::optional<std::u16string> path = ChooseSaveFile({.title = kTextTitle,
                                                               .types = {{u"Text files (*.txt)", u"*.txt"}, AllFiles()},
                                                               .path = NameEndingIn(u" - highlighted text.txt")});
    if (path) WriteForUser(*path, VersionNow(*path), Utf8TextFile(text));
}

// Takes comments out of the list whose page has no number here.
void LeaveOutPagesThatAreMissing(std::vector<CommentSpec>& specs, std::vector<std::u16string>& leftOut) {
    const auto isMissing = [](const CommentSpec& spec) { return spec.page < 1 || spec.page > PageCount(); };
    // The entries are collected before the erasure, while page and type can still be read. Page
    // numbers start at 1.
    for (const CommentSpec& spec : specs) {
        if (isMissing(spec))
            leftOut.push_back(AnnotTypeName(spec.type) + (u" on page " + base::IntToWide(spec.page)) +
                              u": the document has no such page");
    }
    std::erase_if(specs, isMissing);
}

std::u16string WhatCameIn(const MergedComments& merged) {
    // Parts are not counted, so a text replacement with its strikeout is one imported comment. An
    // id that is not found counts as a whole.
    const auto isWhole = [](int32_t id) { return !FindComment(id) || !FindComment(id)->IsPart(); };
    std::u16string text = base::IntToWide(std::ranges::count_if(merged.added, isWhole)) + u" comment(s) imported";
    if (merged.known) text += u", " + base::IntToWide(merged.known) + u" were in the document already";
    if (!merged.renewed.empty())
        text += u" (" + base::IntToWide(std::ranges::count_if(merged.renewed, isWhole)) +
                u" of them taken over in a newer version)";
    return text + u".";
}

std::u16string ListOfComments(const std::vector<int32_t>& ids, const std::u16string& heading) {
    std::vector<std::u16string> lines;
    std::unordered_set<int32_t> named;
    for (const int32_t id : ids) {
        const AnnotInfo* record = FindComment(WholeOf(id));
        // A comment and its parts lead to the same whole, and the set lets it through once. Ids
        // without a comment are dropped.
        if (record && named.insert(record->id).second)
            lines.push_back(AnnotTypeName(record->type) + (u" on page " + base::IntToWide(record->page)));
    }
    // Returns an empty text when there is nothing to list, so that the callers can join several of
    // these lists without asking.
    return lines.empty() ? u"" : u"\n\n" + base::IntToWide(std::ssize(lines)) + heading + u"\n" + FirstLines(lines);
}

std::u16string WhatMayBeMisplaced(const MergedComments& merged) {
    return ListOfComments(merged.unsure,
                          u" new comment(s) may belong on another page, since pages have come or gone since the file "
                          u"was made:");
}

std::u16string WhatWasMoved(const MergedComments& merged) {
    return ListOfComments(merged.movedThere,
                          u" comment(s) have been moved in the file, or its pages have. Their place stays:");
}

// The text of the document may be a newer one than that which was marked.
std::u16string WhatLiesOnOtherWords(const MergedComments& merged) {
    // Compares the words that now lie under each new mark with those that the file gives for it,
    // and lists the marks where they differ.
    MarkedWords words(ActiveDocument());
    const auto isOther = [&](const std::pair<int32_t, std::u16string>& mark) {
        const AnnotInfo* record = FindComment(mark.first);
        return record && !AreSameWords(words.Of(*record), mark.second);
    };
    std::vector<int32_t> others;
    for (const auto& mark : merged.marks) {
        if (isOther(mark)) others.push_back(mark.first);
    }
    return ListOfComments(others,
                          u" new mark(s) lie on other words than those that were marked, since the text has "
                          u"changed:");
}

// Whoever has written them would miss them.
std::u16string WhatWasReplaced(const MergedComments& merged) {
    constexpr size_t kLongest = 80;
    std::vector<std::u16string> lines;
    // `words` is what the comment said before the merge. It is put on one line and shortened to 80
    // so that the message stays readable.
    for (const auto& [id, words] : merged.replaced) {
        const AnnotInfo* record = FindComment(id);
        if (record)
            lines.push_back(AnnotTypeName(record->type) + (u" on page " + base::IntToWide(record->page)) + u": " +
                            Shortened(WithLineBreaks(words, u" "), kLongest, u"..."));
    }
    return lines.empty() ? u""
                         : u"\n\n" + base::IntToWide(std::ssize(lines)) +
                               u" comment(s) say something else now. Before, they said:\n" + FirstLines(lines);
}

// A file does not tell what its sender has deleted.
std::u16string WhatStays(const MergedComments& merged) {
    return ListOfComments(merged.differing,
                          u" comment(s) say something else in the file, but in no newer version. They stay:") +
           ListOfComments(
               merged.absent,
               u" comment(s) of this document are not in the file: deleted there, or never sent. They stay:");
}

void ShowFirstOf(const MergedComments& merged) {
    // Both lists are gone through without stopping at the first, so an added comment has the last
    // word: it stays selected even when others were renewed.
    for (const std::vector<int32_t>& handles : {merged.renewed, merged.added}) {
        if (handles.empty()) continue;
        ReadPageOfComment(handles.front());
        BringCommentIntoView(handles.front());
        ChooseComment(handles.front());
    }
}

// A path that no tab shows: opening such a path would only go to that tab, with the summary from before. And none that
// somebody has written on.
std::u16string FreeSummaryPath(const std::u16string& extension) {
    // The names tried are the plain one, then those with " (2)", " (3)" and so on before the
    // extension.
    const std::u16string first =
        base::DecodeUtf8(base::HandOverFolder(kSummaryFolder)) + u"/" + NameEndingIn(u" - Comments Summary");
    std::u16string path = first + extension;
    const auto showsIt = [&path](const TabInfo& tab) { return tab.path == path || SameFile(tab.path, path); };
    // Both lambdas refer to `path`, so each round of the loop tests the name that was just built.
    // SummarizeComments calls RememberAsMade after writing, which is what IsAsMade is asked about
    // here.
    const auto isTaken = [&] {
        return std::ranges::any_of(Tabs(), showsIt) || !base::IsAsMade(base::EncodeUtf8(path));
    };
    for (int64_t number = 2; isTaken(); ++number) path = first + u" (" + base::IntToWide(number) + u")" + extension;
    return path;
}

}  // namespace

void ExportComments(int32_t kind) {
    const HeldWork held;
    if (!CommitTyping()) return;
    if (AllComments().empty()) return Inform(u"This document has no comments to export.", kExportTitle);
    if (kind == kExportSelected) return ExportSelectedComments();
    if (kind == kExportHighlightedText) return ExportHighlightedText();
    // A kind other than the two above exports all comments.
    ExportXfdf(AllComments(), u" - comments.xfdf");
}

void EmailCommentsXfdf() {
    const HeldWork held;
    if (!CommitTyping()) return;
    // Must live until the mail has been sent: the file lies in this folder, which is also passed
    // to SendMailMapi.
    mail::Attachments folder;
    const std::u16string path = folder.FreePath(NameEndingIn(u" - comments.xfdf"));
    XfdfReport report;
    const std::vector<AnnotInfo> records = AllComments();
    const std::optional<std::string> text = CommentsAsXfdf(records, report);
    if (!text) return;
    if (path.empty() || !base::WriteFileSafely(base::EncodeUtf8(path), *text)) return WarnOfFailedWrite();
    // How many comments could be written is known only after the text has been made, so this
    // question cannot come first.
    if (!report.written) return Inform(u"No exportable comments.", kMailTitle);
    if (!mail::IsMapiAvailable()) return Warn(u"No email program is set up on this computer.", kMailTitle);
    TellWhatWasLeftOut(report, kMailTitle);
    const mail::Message message{u"Comments: " + ActiveFileName(),
                                {path},
                                u"Comments exported from " + ActiveFileName() + u" (XFDF, " +
                                    base::IntToWide(report.written) + u" comment(s))."};
    // A failure without a text, for which there is nothing to tell, passes in silence.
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
    std::u16string problem;
    const std::optional<std::string> file = ReadForeignFile(*path, problem);
    if (!file) {
        if (!problem.empty()) Warn(u"Could not import " + ShownPath(*path) + u"\n\n" + problem, kImportTitle);
        return;
    }
    // Opened before both imports, so that form values and comments from one file are undone
    // together.
    const UndoStep step(kImportTitle);
    // The same bytes go to both readers, because an XFDF file can hold form values as well as
    // comments. The import fails only when neither could read them.
    const forms::ImportedFormData values = forms::ImportFormData(*file);
    const ImportedComments comments = ImportCommentsOfFile(*file);
    if (!values.isRead && !comments.isRead) {
        return Warn(ExtensionOf(*path) == ".fdf" ? u"The FDF file could not be read."
                                                 : u"Could not import comments:\n" + comments.text,
                    kImportTitle);
    }
    std::u16string text;
    // News about comments is told whenever there is some. Otherwise, when form values were read, a
    // file without comments does not complain about that; when none were read, it does. Comments
    // that simply came in need no message then, since the first of them is shown and selected.
    if (comments.hasNews || (values.isRead ? comments.isRead && !comments.isEmpty : comments.isEmpty))
        text = comments.text;
    if (values.isRead) {
        // The blank line is for two texts that follow each other; a message about form values
        // alone starts without it.
        text += text.empty() ? u"" : u"\n\n";
        text += values.leftOut.empty() ? u"Form field values imported." : values.leftOut;
    }
    if (values.isFdf)
        text += u"\n\nNote: FDF carries form data; comments in an FDF are not imported. Use XFDF for comments.";
    if (!text.empty()) Inform(text, kImportTitle);
}

ImportedComments ImportCommentsOfFile(std::string_view file) {
    std::u16string error;
    std::vector<std::u16string> leftOut;
    MergedComments merged;
    {
        // The inner block ends the wait cursor before the view moves to a comment and the message
        // is put together.
        const WaitCursor wait;
        std::vector<tavro::TPageFingerprint> pages;
        std::vector<CommentSpec> specs = ParseCommentsXfdf(file, error, &leftOut, &pages);
        if (!error.empty()) return {.text = error};
        // Comments get their final page here, so pages that do not exist can be sorted out only
        // afterwards.
        merged.isCancelled = !FollowMovedPages(specs, pages);
        LeaveOutPagesThatAreMissing(specs, leftOut);
        // The result replaces `merged` as a whole, with an isCancelled of its own. The test below
        // therefore covers a stop in either step.
        if (!merged.isCancelled) merged = MergeComments(u"Import comments", std::move(specs));
    }
    if (merged.isCancelled) return {.isRead = true, .hasNews = true, .text = u"No comment was imported."};
    // These join the list as a single line, however many comments were refused.
    if (merged.refused) leftOut.push_back(base::IntToWide(merged.refused) + u" that are too small or damaged");
    ShowFirstOf(merged);
    // A file whose comments are all known is not empty: the message then says that they were in
    // the document already.
    const bool isEmpty = merged.added.empty() && !merged.known;
    std::u16string text = isEmpty ? u"The file holds no comments this reader can create\n(text, free text, caret, "
                                    u"highlight/underline/strikeout/squiggly, square, circle, line, polyline, polygon, "
                                    u"ink)."
                                  : WhatCameIn(merged);
    if (!leftOut.empty())
        text += u"\n\n" + base::IntToWide(std::ssize(leftOut)) + u" left out:\n" + FirstLines(leftOut);
    // Built apart from the rest because it also counts as news: a comment in a doubtful place must
    // be told even when the import went well otherwise.
    const std::u16string misplaced = WhatMayBeMisplaced(merged) + WhatWasMoved(merged) + WhatLiesOnOtherWords(merged);
    return {.isRead = true,
            .isEmpty = isEmpty,
            .hasNews = merged.known || !leftOut.empty() || !merged.absent.empty() || !misplaced.empty(),
            .text = text + misplaced + WhatWasReplaced(merged) + WhatStays(merged)};
}

void SummarizeComments() {
    const HeldWork held;
    if (!CommitTyping()) return;
    // The second path is for the fallback below, and both are chosen while the active document is
    // still the one to be summarized.
    const std::u16string pdf = FreeSummaryPath(u".pdf"), text = FreeSummaryPath(u".txt");
    // Marks that IsBareMark accepts get the words under them as contents; other comments keep what
    // they say.
    std::optional<std::vector<AnnotInfo>> read = ReadMarkedWords(kSummaryTitle, AllComments(), IsBareMark);
    if (!read) return;
    const std::vector<AnnotInfo>& records = *read;
    bool isWritten = false;
    // The name is copied here, before the work starts, since writing may happen on another thread.
    const auto write = [&, name = ActiveFileName()](Progress& progress) {
        isWritten = WriteCommentsSummaryPdf(records, name, pdf, progress);
    };
    if (!RunWithProgress(kSummaryTitle, u"Writing the summary", write, Appears::WhenItTakesLong)) return;
    if (isWritten) {
        // Noted before the file is opened, where the user could begin to write on it. The next
        // FreeSummaryPath can then tell an untouched summary from one that was changed.
        base::RememberAsMade(base::EncodeUtf8(pdf));
        // The file lies in a hand-over folder that RemoveOldSummaries clears out, not in a place
        // that the user chose, so its tab counts as unsaved.
        if (OpenDocument(pdf)) CountAsUnsaved();
    } else if (WriteUtf8TextFile(text, BuildCommentsSummaryText(records, ActiveFileName()))) {
        // Reached when the PDF could not be written: the same records then go into a text file,
        // which another program opens. When that fails as well, the user is told where the file
        // is.
        base::RememberAsMade(base::EncodeUtf8(text));
        if (!OpenWithDesktop(text)) Inform(u"The summary is here:\n" + ShownPath(text), kSummaryTitle);
    } else {
        Warn(u"Could not write the comments summary.", kSummaryTitle);
    }
}

void RemoveOldSummaries() {
    // This is the folder in which FreeSummaryPath chooses its names.
    base::RemoveOldHandOvers(kSummaryFolder);
}

}  // namespace rireriredor::comments
