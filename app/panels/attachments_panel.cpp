/*
 * Lists the files embedded in the document as a whole together with those pinned to its pages, and
 * opens or saves the selected one. Fill() takes the document's own files first and then calls
 * ListPinnedFiles(), which has to wait while pages are still pending; FollowImport() marks the
 * panel stale once they are done. Opening and saving share one path: copy the selected entry, read
 * its bytes under a progress display, then ask the user, and only then write.
 */
#include "app/panels/attachments_panel.h"

#include <algorithm>

#include "app/shell/attachments.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "engine/api/annotations.h"
#include "platform/base/files.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::panels {
namespace {

constexpr char16_t kOpen[] = u"Open", kSaveAs[] = u"Save As...";

// The caller chooses the unit for sizes below 1024, since a list cell has less space than a
// dialog. Larger sizes get one decimal: 1536 becomes "1.5 KB" and 1572864 becomes "1.5 MB".
std::u16string SizeText(uint64_t size, const char16_t* bytes) {
    constexpr double kKilo = 1024, kMega = kKilo * kKilo;
    const auto value = static_cast<double>(size);
    if (value < kKilo) return base::IntToWide(size) + bytes;
    return base::DecodeUtf8(value < kMega ? base::FormatFixed(value / kKilo, 1) + " KB"
                                          : base::FormatFixed(value / kMega, 1) + " MB");
}

void ReportFailure(const std::u16string& text) {
    ReportError(text, u"Attachments");
}

// The question names the stored name, the type, the size and the path of extraction, so that the
// user decides on what will really be written. Enter declines, so a hasty key press opens nothing.
bool ConfirmOpening(const std::u16string& name, const SafeFileName& safe, const std::string& bytes) {
    std::u16string text = u"Open this file attachment?\n\n    " + AttachmentDisplayName(name) + u"\n    Type: " +
                          (safe.extension.empty() ? u"no file-name extension" : safe.extension + u" file") +
                          u"\n    Size: " + SizeText(bytes.size(), u" bytes") + u"\n\n";
    if (safe.hadDirectionMarks) {
        text +=
            u"WARNING: the name stored in the document uses text-direction characters that make it display as a "
            u"different file type than it is.\n\n";
    }
    text +=
        u"This file came from the PDF, not from RirerIredor. Attachments may contain programs, macros or viruses that "
        u"can harm your computer. Open it only if it came from a source you trust.\n\n"
        u"It will be extracted to\n    " +
        ExtractionPath(safe, bytes) + u"\nand opened with the program the desktop associates with that file type.";
    if (safe.changed) text += u"\n\n(The name had to be changed to be written to disk.)";
    return Ask(text, u"Open Attachment", Tone::Warning, Enter::Declines);
}

// False when the user gave up. No bytes when they cannot be had.
bool ReadBytes(int32_t annotation, size_t index, std::optional<std::string>& bytes) {
    // The document is captured when the closure is made, so the read stays with it even if another
    // one becomes active meanwhile.
    const auto read = [&, document = ActiveDocument()](Progress&) {
        // Annotation 0 marks a file of the whole document, which is read by its index; any other
        // number is a pinned file, read through its annotation.
        if (!annotation) {
            bytes = tavro::pdfReadImportAttachment(document, index);
        } else if (!tavro::pdfGetAnnotFile(document, annotation, &bytes.emplace())) {
            // The call above had to put an empty string in place to have somewhere to write. It is
            // taken away again after a failure, so that an unreadable file is not mistaken for an
            // empty one.
            bytes.reset();
        }
    };
    return RunWithProgress(u"Attachments", u"Reading the attachment...", read, Appears::WhenItTakesLong);
}

}  // namespace

AttachmentsPanel::AttachmentsPanel() : NavigationPanel({{u"Name"}, {u"Size", 0, true}}) {
    const auto open = [this] { OpenSelectedAttachment(); };
    const auto save = [this] { SaveSelectedAttachmentAs(); };
    AddButton(kOpen, open);
    AddButton(kSaveAs, save);
    list_.onActivate = [open](int) { open(); };
    // The menu uses the same two closures as the buttons, and does not appear while the list holds
    // just a sentence.
    list_.onMenu = [this, open, save](int, POINT screen) {
        if (!attachments_.empty()) PopupMenu().Add(kOpen, open).Add(kSaveAs, save).Show(nullptr, screen);
    };
}

void AttachmentsPanel::FollowImport() {
    // This only marks the panel; the rows change at the next RefillIfStale(). Fill() sets the flag
    // anew, so a finished import does not cause a refill at each call.
    if (hasMoreToCome_ && !HasPendingPages(ActiveDocument())) MarkStale();
}

void AttachmentsPanel::ListPinnedFiles() {
    constexpr int32_t kFewPages = 64;
    const tavro::Handle document = ActiveDocument();
    // Up to 64 pages are worth finishing at once, which spares the user the interim sentence.
    // Longer documents are left to FollowImport().
    if (PageCount() <= kFewPages) FlushPendingPages(document);
    // Asked again after the flush, because the answer decides whether the pinned files can be
    // listed now or at a later Fill().
    hasMoreToCome_ = HasPendingPages(document);
    if (hasMoreToCome_) return;
    for (tavro::TPinnedFile& pinned : tavro::pdfListPinnedFiles(document)) {
        // The name is used for display, for extraction and as the proposed name when saving, so it
        // must not stay empty.
        if (pinned.name.empty()) pinned.name = u"attachment.bin";
        attachments_.push_back({std::move(pinned)});
    }
}

void AttachmentsPanel::Fill() {
    const auto listed = tavro::pdfListImportAttachments(ActiveDocument());
    attachments_.clear();
    hasMoreToCome_ = false;
    // The index is the position in the engine's own list, which ReadBytes() hands back to it.
    // Pinned files are appended behind these and keep index 0, as they are found by annotation.
    for (size_t i = 0; listed && i < listed->size(); ++i) attachments_.push_back({{listed->at(i)}, i});
    if (HasDocument()) ListPinnedFiles();
    std::vector<PanelRow> rows;
    for (const Attachment& each : attachments_)
        rows.push_back({AttachmentDisplayName(each.name), each.size ? SizeText(*each.size, u" B") : u""});
    EnableButtons(!attachments_.empty());
    // Files of the document are shown at once even while pinned ones are still to come; the later
    // refill adds those.
    if (!attachments_.empty()) return ShowRows(std::move(rows));
    // Waiting comes first, because an empty list means nothing until the pages have been read.
    // After that a listing that is present but empty is told apart from one that could not be had.
    ShowSentence(hasMoreToCome_ ? u"Looking for attachments..."
                 : listed ? u"This document has no attachments. Attach File on the Comment tab puts one on a page."
                 : HasDocument() ? u"The file could not be read for attachments."
                                 : u"No document is open.");
}

const AttachmentsPanel::Attachment* AttachmentsPanel::SelectedAttachment() const {
    // A negative choice, which stands for none, becomes row 0. The bounds check then also covers
    // an empty list, where the result is null.
    const auto chosen = static_cast<size_t>(std::max(list_.Chosen(), 0));
    return chosen < attachments_.size() ? &attachments_[chosen] : nullptr;
}

// Opening and saving both read the attachment before they ask: by the time of the answer another document may be the
// active one.
void AttachmentsPanel::OpenSelectedAttachment() const {
    if (!SelectedAttachment()) return;
    // A copy, since a refill of the panel clears attachments_ and would leave the pointer dangling
    // while the progress display or the question is up.
    const Attachment chosen = *SelectedAttachment();
    std::optional<std::string> bytes;
    if (!ReadBytes(chosen.annotation, chosen.index, bytes)) return;
    const auto confirm = [&](const SafeFileName& safe) { return ConfirmOpening(chosen.name, safe, *bytes); };
    const OpenedAttachment opened = OpenAttachmentOutside(chosen.name, bytes, confirm);
    if (opened.result == OpenedAttachment::NotWritten)
        ReportFailure(bytes ? u"There is no room on the disk for a copy of this attachment."
                            : UnreadableAttachmentText());
    // The path is given so that the user can still find the extracted copy when no program took
    // it.
    if (opened.result == OpenedAttachment::NotStarted)
        ReportFailure(u"The desktop could not open the extracted attachment:\n\n" + opened.path);
}

void AttachmentsPanel::SaveSelectedAttachmentAs() const {
    if (!SelectedAttachment()) return;
    const Attachment chosen = *SelectedAttachment();
    std::optional<std::string> bytes;
    if (!ReadBytes(chosen.annotation, chosen.index, bytes)) return;
    const std::optional<std::u16string> target =
        ChooseSaveFile({.title = u"Save Attachment As",
                        .types = {{u"All Files", u"*.*"}},
                        .path = SanitizeAttachmentFileName(chosen.name).fileName});
    // Giving up the dialog ends the command silently, even when the bytes could not be read.
    if (!target) return;
    const std::string path = base::EncodeUtf8(*target);
    if (!bytes) return ReportFailure(UnreadableAttachmentText());
    if (!base::WriteFileSafely(path, *bytes))
        return ReportFailure(u"The attachment could not be written to\n" + *target +
                             u"\n\nChoose another folder, or see whether the disk is full.");
    // Marks the saved file as one that came from elsewhere, so that Windows can warn before
    // running it. This follows the write, as the mark belongs to a file that exists.
    base::WriteZoneIdentifier(path);
}

}  // namespace rireriredor::panels
