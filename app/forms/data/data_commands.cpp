/*
 * Moves form values between the shown document and files: export to FDF, XFDF or CSV, by mail too,
 * import with the comments of the same file, and sheets with a row for each form. The commands
 * first end the edit of the field being typed in and give up if that fails, so that no value on
 * the screen is left out. File dialogs come before the work, and the model is fetched again after
 * them. Sheets are built in memory and written in one go at the end, so cancelling earlier leaves
 * the target as it was.
 */
#include "app/forms/data/data_commands.h"

#include <algorithm>
#include <chrono>

#include "app/forms/active_form.h"
#include "app/forms/data/form_data.h"
#include "app/forms/data/kept_sheet.h"
#include "app/forms/field_editor.h"
#include "app/forms/model/field_values.h"
#include "app/forms/notice.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/saving/agreed_replacement.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "app/shell/services/comments.h"
#include "app/shell/shown_names.h"
#include "engine/api/documents.h"
#include "engine/api/form_data_import.h"
#include "engine/api/imports.h"
#include "engine/api/pages.h"
#include "platform/base/files.h"
#include "platform/base/foreign_text.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/mail/mail.h"

namespace rireriredor::forms {
namespace {

constexpr char16_t kExportTitle[] = u"Export Form Data", kImportTitle[] = u"Import Form Data",
                   kSheetTitle[] = u"Form to sheet";
constexpr char16_t kExportFailed[] = u"The form data could not be written to that location.";
constexpr char16_t kSheetFailed[] = u"The sheet could not be written.";

FileTypes SheetTypes() {
    return {{u"CSV sheet (*.csv)", u"*.csv"}};
}

// The form with the value that is being typed committed. Null when a script refuses that value.
const FormModel* FormToWrite() {
    // The edit has to end first, since committing a value can change the model. Null also when the
    // document has no fields.
    return EndFieldEdit() ? EnsureFormModel() : nullptr;
}

// Says why when it fails.
bool WriteForUser(const std::u16string& path, const base::FileVersion& agreed, const std::string& bytes,
                  const char16_t* failed, const char16_t* title) {
    std::u16string reason;
    const Written written = WriteExport(path, agreed, bytes, reason);
    const std::u16string advice = u" Choose another folder, or see whether the disk is full.";
    // Only an outright failure is reported here, with the writer's own reason if it gave one.
    // Callers need no warning of their own; they just stop on false.
    if (written == Written::No) Warn(reason.empty() ? failed + advice : reason, title);
    return written == Written::Yes;
}

// Reads the fields of a file, as the tab shows them when it is open in one.
std::optional<FormModel> ReadFieldsOfFile(const std::u16string& path, OpenResult& result, bool& isDamaged) {
    // Set for the way out through an open tab, where OpenWorking does not get to set it.
    result = OpenResult::Opened;
    for (const TabInfo& tab : Tabs()) {
        // A tab may hold values that have not been saved yet, and these are the ones wanted.
        if (SameFile(tab.path, path)) return ReadFormFields(tab.document);
    }
    WorkingDocument file;
    result = OpenWorking(path, false, file, nullptr, {}, Accept::Unasked);
    if (result != OpenResult::Opened) return {};
    FormModel fields = ReadFormFields(file.document);
    // Both the fields and the damage must be taken before the file is closed. The model outlives
    // its document, so callers may only read what it holds.
    isDamaged = !DamageOf(file).empty();
    CloseWorking(file);
    return fields;
}

using Values = std::vector<std::pair<std::u16string, std::u16string>>;

// Gives nothing for an empty list, so callers can join several lists without testing them. Nine
// values give eight lines and one of dots.
std::u16string Listed(const std::u16string& title, const Values& values) {
    constexpr size_t kMostLines = 8, kLongestValue = 60;
    std::u16string text = values.empty() ? u"" : u"\n\n" + title;
    for (size_t i = 0; i < std::min(values.size(), kMostLines); ++i) {
        text += u"\n  " + base::OneLine(values[i].first) + u": " + base::OneLine(values[i].second, kLongestValue);
    }
    return values.size() > kMostLines ? text + u"\n  ..." : text;
}

std::u16string WhatWasLeftOut(const tavro::TImportedData& data, const Values& tooLong) {
    const bool isAllThere = data.refused.empty() && data.unknown.empty();
    // Silent when every value found its place. Values that are empty in the file but filled here
    // also count as found, because WantsEmptied asks about them separately.
    if (isAllThere && tooLong.empty() && (data.fieldCount > 0 || !data.filled.empty())) return {};
    if (!data.fieldCount && isAllThere) return u"The file holds no form data.";
    // The first sentence depends on what was taken: with 5 fields filled and only some texts too
    // long, it says that the data was imported, and the list of long ones follows.
    return (!data.fieldCount ? u"No value was imported: the document has no field that takes one of the file."
            : isAllThere     ? u"The form data was imported."
                             : u"The form data was imported, but for some values.") +
           Listed(u"Not offered by their fields:", data.refused) + Listed(u"Not in this form:", data.unknown) +
           Listed(u"Longer than the boxes of their fields:", tooLong);
}

// Shows the progress of work on the window's thread that is mostly over in a moment.
class ProgressOfMany {
  public:
    ProgressOfMany(const char16_t* title, int64_t count) : title_(title), count_(count) {}

    // Called before each file. The window can only open here, so one slow file shows none until
    // the next begins, and work that ends within a second stays without it.
    bool Begin(const std::u16string& text) {  // the next one; false once the user has cancelled
        constexpr std::chrono::seconds kPatience(1);
        if (!window_ && std::chrono::steady_clock::now() - begin_ > kPatience) window_.emplace(title_, text);
        // Reported before counting, so the number is that of finished files: 2 when the third
        // begins.
        if (window_) window_->Report(text, done_, count_);
        ++done_;
        return !window_ || window_->Pump();
    }

  private:
    const char16_t* const title_;
    const int64_t count_;
    int64_t done_ = 0;
    const std::chrono::steady_clock::time_point begin_ = std::chrono::steady_clock::now();
    std::optional<ProgressWindow> window_;
};

// What there is to say of some files, a line for each.
struct Notes {
    void Add(const std::u16string& file, const std::u16string& note) {
        constexpr int kMostNamed = 10;
        // Ten files are named, the eleventh adds a line of dots, and later ones are only counted.
        if (++count > kMostNamed + 1) return;
        text += u"\n  " + (count > kMostNamed ? u"..." : ShownName(file) + u": " + note);
    }
    std::u16string text;
    int count = 0;
};

std::u16string Listed(const std::vector<std::u16string>& names) {
    constexpr size_t kMostNames = 5;
    std::u16string text;
    for (size_t i = 0; i < std::min(names.size(), kMostNames); ++i) text += (i ? u", " : u"") + base::OneLine(names[i]);
    return names.size() > kMostNames ? text + u" ..." : text;
}

// Whether the user wants the file's empty values as well, where this form has filled ones.
bool WantsEmptied(const Values& filled) {
    const std::u16string count = base::IntToWide(std::ssize(filled));
    // Enter declines, so a hasty key press does not empty fields that the user has filled in.
    return Ask(count + u" field(s) are filled in here and empty in the file." +
                   Listed(u"They keep their values:", filled) + u"\n\nEmpty them too?",
               kImportTitle, Tone::Question, Enter::Declines);
}

}  // namespace

void ExportFormDataToFile() {
    // In the order of the file types below, as the dialog puts the choice into `format`.
    enum Format : int { kXfdf, kFdf, kCsv };
    if (!FormToWrite()) return;
    int format = kXfdf;
    const std::optional<std::u16string> path =
        ChooseSaveFile({.types = {{u"XFDF form data (*.xfdf)", u"*.xfdf"},
                                  {u"FDF form data (*.fdf)", u"*.fdf"},
                                  {u"CSV (comma separated values) (*.csv)", u"*.csv"}},
                        .path = ActiveFileStem() + u".xfdf",
                        .type = &format});
    // Fetched anew, because the pointer from before the dialog may no longer be valid. Null after
    // a cancelled dialog as well.
    const FormModel* model = path ? EnsureFormModel() : nullptr;
    if (!model) return;
    const std::string bytes = format == kFdf   ? WriteFormsFdf(*model, ActiveFileName())
                              : format == kCsv ? CsvHeaderRow(*model) + CsvValueRow(*model, *model)
                                               : WriteFormsXfdf(*model, ActiveFileName());
    WriteForUser(*path, VersionNow(*path), bytes, kExportFailed, kExportTitle);
}

void ExportFormDataByMail() {
    const FormModel* model = FormToWrite();
    if (!model) return;
    if (!mail::IsMapiAvailable()) return Warn(u"No email program is set up on this computer.", kExportTitle);
    // Has to live until the mail has been handed over, as it holds the attached file.
    mail::Attachments folder;
    const std::u16string path = folder.FreePath(ActiveFileStem() + u".xfdf");
    if (path.empty() || !base::WriteFileSafely(base::EncodeUtf8(path), WriteFormsXfdf(*model, ActiveFileName()))) {
        return Warn(kExportFailed, kExportTitle);
    }
    std::u16string error;
    // A failure without a text ends silently.
    if (!mail::SendMailMapi({u"Form data: " + ActiveFileName(), {path}}, folder, &error) && !error.empty()) {
        Warn(error, kExportTitle);
    }
}

void ImportFormDataCommand() {
    if (!EndFieldEdit()) return;
    const std::optional<std::u16string> path =
        ChooseOpenFile({.types = {{u"Forms Data Format (*.fdf;*.xfdf)", u"*.fdf;*.xfdf"}, {u"All files", u"*.*"}}});
    if (!path) return;
    std::u16string problem;
    const std::optional<std::string> file = ReadForeignFile(*path, problem);
    // Without a file and without a problem to tell, the command just ends.
    if (!file) {
        if (!problem.empty()) Warn(u"Could not import " + ShownPath(*path) + u"\n\n" + problem, kImportTitle);
        return;
    }
    // Spans the values and the comments, which come from the same file.
    const UndoStep step(u"Import form data");
    const ImportedFormData data = ImportFormDataFdf(*file);
    const comments::ImportedComments comments = comments::ImportCommentsOf(*file);
    // A file may hold only values or only comments, so it is refused only when neither could be
    // read.
    if (!data.isRead && !comments.isRead)
        return Warn(u"The file could not be read as FDF or XFDF form data.", kImportTitle);
    std::u16string text = data.leftOut;
    // The result for comments is left out when there were none and nothing is new, so that a file
    // of mere values does not mention them.
    if (comments.isRead && (comments.hasNews || !comments.isEmpty))
        text += (text.empty() ? u"" : u"\n\n") + comments.text;
    if (!text.empty()) Inform(text, kImportTitle);
}

// Imports in up to two passes. The first leaves fields alone that are filled here but empty in the
// file; if there are such fields and the user agrees, the second empties them.
ImportedFormData ImportFormDataFdf(std::string_view file) {
    FlushPendingPages(ActiveDocument());  // a widget that /Fields does not list may still turn up
    tavro::TImportedData data;
    Values tooLong;
    bool isRead = false;
    const auto import = [&](tavro::TImportOfEmptyValues emptyValues) {
        const auto read = [&] {
            return tavro::ImportFDFBuffer(ActiveDocument(), file.data(), file.size(), &data, emptyValues) != 0;
        };
        // Without a form the file is still read, so that `data` can tell which of its values have
        // no place here.
        if (!EnsureFormModel()) return read();  // there is nothing to change
        EditForm(u"Import form data", 0, [&](FormModel& model, FieldScripts&) {
            isRead = read();
            // False makes EditForm cancel its scope, which is right only because no field was set.
            if (!isRead || data.fieldCount == 0) return false;
            // The engine has written the values past the model, so every field is brought up to
            // date before the changed ones are looked at.
            for (FormField& field : model.fields) RefreshField(model, field);
            for (const FormField& field : model.fields) {
                if (!field.changed) continue;
                // Other programs are to read an amount as this one does.
                if (field.numberFormat && field.type == tavro::kFieldText) SetFieldText(model, field, field.value);
                // A text beyond what the boxes may hold is always listed. One that merely exceeds
                // the visible room is listed only if the field does not scroll, as a scrolling one
                // can still show it all.
                const bool mayScroll = !(field.flags & tavro::kFieldFlagDoNotScroll);
                const bool fits =
                    !IsLongerThanItsBoxes(field) && (mayScroll || DoesFitItsBoxes(model, field, field.value));
                if (!fits) tooLong.emplace_back(field.name, field.value);
            }
            return true;
        });
        // EditForm's own answer is not used: it is false for a readable file that fits no field,
        // and that file still counts as read.
        return isRead;
    };
    const UndoStep step(u"Import form data");
    if (!import(tavro::kLeaveWhatIsFilled)) return {};
    // Worded before the second pass, which writes into the same `data` and `tooLong`.
    const std::u16string leftOut = WhatWasLeftOut(data, tooLong);
    if (!data.filled.empty() && WantsEmptied(data.filled)) import(tavro::kEmptyWhatIsFilled);
    return {.isRead = true, .isFdf = data.isFdf, .leftOut = leftOut};
}

void AppendFormToSheet() {
    if (!FormToWrite()) return;
    // An existing file is extended, not replaced, so the dialog does not ask about replacing it.
    const std::optional<std::u16string> path =
        ChooseSaveFile({.types = SheetTypes(), .path = ActiveFileStem() + u".csv", .asksToReplace = false});
    const FormModel* model = path && MayPartFromOtherNames(*path, kSheetTitle) ? EnsureFormModel() : nullptr;
    if (!model) return;
    // Taken before the file is read, so that it cannot stand for contents newer than those the row
    // is added to.
    const base::FileVersion agreed = VersionNow(*path);
    std::u16string problem;
    std::optional<std::string> sheet = ReadForeignFile(*path, problem);
    // A file that does not exist yet counts as an empty sheet. Its reason is told apart by its
    // text; with any other reason `sheet` stays empty and nothing is written.
    if (problem == WhyNotOpened(OpenResult::Missing)) sheet.emplace();
    if (!sheet) {  // writing it now would lose the rows that it has
        if (!problem.empty()) Warn(kSheetFailed + (u"\n\n" + problem), kSheetTitle);
        return;
    }
    // Checked before the row is added, so that a workbook of another format is not overwritten
    // with text.
    if (!IsSheetOfText(*sheet)) {
        return Warn(
            kSheetFailed + (u"\n\n" + ShownName(*path)) +
                u" is no sheet of text, but a file of another kind. Save it as CSV first, or choose another name.",
            kSheetTitle);
    }
    // Null when the encoding of the sheet cannot hold the new row. Giving up here keeps the file
    // as it is.
    const std::optional<GrownSheet> grown = SheetWithRow(*sheet, *model, ActiveFileName());
    if (!grown) {
        return Warn(
            kSheetFailed + (u"\n\n" + ShownName(*path)) +
                u" is not in UTF-8, and has no known way to write all letters of the new row. Save it as CSV in "
                u"UTF-8 first, or choose another name.",
            kSheetTitle);
    }
    if (!WriteForUser(*path, agreed, grown->text, kSheetFailed, kSheetTitle)) return;
    const std::vector<std::u16string>& headings = grown->newHeadings;
    ShowNotice(u"A row was added to " + FileNameOfPath(*path) +
               (headings.empty() ? u"." : u", and headings for answers that had none: " + Listed(headings)));
}

// The form that is shown comes first, where there is one, and its columns too.
void CombineFormsToSheet() {
    if (!EndFieldEdit()) return;
    const std::vector<std::u16string> files = ChooseOpenFiles({.types = {{u"PDF forms (*.pdf)", u"*.pdf"}}});
    if (files.empty()) return;
    const std::optional<std::u16string> path = ChooseSaveFile({.types = SheetTypes(), .path = u"forms_combined.csv"});
    if (!path) return;
    // Taken before the forms are read, which can last a while.
    const base::FileVersion agreed = VersionNow(*path);
    CombinedSheet sheet;
    Notes others, skipped;
    bool hasForms = false;
    const auto add = [&](const std::u16string& file, const FormModel& form) {
        const std::vector<std::u16string> columns = sheet.Add(FileNameOfPath(file), form);
        // The first form with fields brings nothing but new columns, so it is not noted. If it has
        // Name and Date, a second one with Name and City is noted for City. Forms without fields
        // do not count as the first.
        if (std::exchange(hasForms, hasForms || !form.fields.empty()) && !columns.empty())
            others.Add(file, Listed(columns));
    };
    const FormModel* active = EnsureFormModel();
    if (active) add(ActivePath(), *active);
    ProgressOfMany progress(kSheetTitle, std::ssize(files));
    for (const std::u16string& file : files) {
        if (!progress.Begin(u"Reading " + ShownName(file) + u"...")) return;
        // The shown form already has its row, and choosing its file as well must not add a second
        // one.
        if (active && SameFile(file, ActivePath())) continue;
        const WaitCursor waiting;
        OpenResult result;
        bool isDamaged = false;
        const std::optional<FormModel> form = ReadFieldsOfFile(file, result, isDamaged);
        // Ends the whole command, not just this file; nothing has been written yet.
        if (result == OpenResult::Cancelled) return;
        if (!form) {
            // Opening it in a tab helps because ReadFieldsOfFile takes the fields from an open tab
            // without opening the file again.
            skipped.Add(file, result == OpenResult::PasswordRefused
                                  ? u"it takes a password. Open it in a tab first"
                                  : u"it could not be opened. " + WhyNotOpened(result));
            continue;
        }
        // Damaged files and those without a form get their row too, and the note below tells why
        // it may have gaps. Files that could not be opened get none.
        add(file, *form);
        if (isDamaged) {
            skipped.Add(file, u"it is damaged, so that values may be missing in its row");
        } else if (form->fields.empty()) {
            skipped.Add(file, u"it has no form, so its row is empty");
        }
    }
    // The notes follow only after the sheet has been written, since they speak of its rows and
    // columns.
    if (!WriteForUser(*path, agreed, sheet.Text(), kSheetFailed, kSheetTitle)) return;
    std::u16string text;
    if (!skipped.text.empty()) text = u"Some of the selected files gave no values, or not all:" + skipped.text;
    if (!others.text.empty()) {
        text +=
            (text.empty() ? u"" : u"\n\n") +
            (u"Not all are the same form. These have further fields, which got columns of their own:" + others.text);
    }
    if (!text.empty()) Inform(text, kSheetTitle);
}

}  // namespace rireriredor::forms
