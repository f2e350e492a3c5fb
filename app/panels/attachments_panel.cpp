#include "app/panels/attachments_panel.h"

#include <algorithm>

#include "app/shell/attachments.h"
#include "app/shell/desktop.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/package.h"
#include "platform/base/files.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::panels {
namespace {

constexpr char16_t kOpen[] = u"Open", kSaveAs[] = u"Save As...";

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

bool ConfirmOpening(const std::u16string& name, const SafeFileName& safe, uint64_t size) {
    std::u16string text = u"Open this file attachment?\n\n    " + AttachmentDisplayName(name) + u"\n    Type: " +
                          (safe.extension.empty() ? u"no file-name extension" : safe.extension + u" file") +
                          u"\n    Size: " + SizeText(size, u" bytes") + u"\n\n";
    if (safe.hadDirectionMarks) {
        text +=
            u"WARNING: the name stored in the document uses text-direction characters that make it display as a "
            u"different file type than it is.\n\n";
    }
    text +=
        u"This file came from the PDF, not from RirerIredor. Attachments may contain programs, macros or viruses that "
        u"can harm your computer. Open it only if it came from a source you trust.\n\n"
        u"It will be extracted to\n    " +
        ExtractionPath(safe) + u"\nand opened with the program the desktop associates with that file type.";
    if (safe.changed) text += u"\n\n(The name had to be changed to be written to disk.)";
    return Ask(text, u"Open Attachment", Tone::Warning, Enter::Declines);
}

}  // namespace

AttachmentsPanel::AttachmentsPanel() : NavigationPanel({{u"Name"}, {u"Size", 70, true}}) {
    const auto open = [this] { OpenSelectedAttachment(); };
    const auto save = [this] { SaveSelectedAttachmentAs(); };
    AddButton(kOpen, open);
    AddButton(kSaveAs, save);
    list_.onActivate = [open](int) { open(); };
    list_.onMenu = [this, open, save](int, POINT screen) {
        if (!attachments_.empty()) PopupMenu().Add(kOpen, open).Add(kSaveAs, save).Show(nullptr, screen);
    };
}

void AttachmentsPanel::Fill() {
    const auto listed = tavro::pdfListImportAttachments(ActiveDocument());
    attachments_ = listed.value_or(std::vector<tavro::TAttachmentListing>());
    std::vector<PanelRow> rows;
    for (const auto& [name, size] : attachments_) rows.push_back({AttachmentDisplayName(name), SizeText(size, u" B")});
    ShowRows(std::move(rows));
    EnableButtons(!attachments_.empty());
    if (!attachments_.empty()) return;
    ShowRows({{listed          ? u"This document has no attachments."
               : HasDocument() ? u"The file could not be read for attachments."
                               : u"No document is open."}});
}

size_t AttachmentsPanel::SelectedAttachment() const {
    return static_cast<size_t>(std::max(list_.Chosen(), 0));
}

// Both read the attachment before they ask: by the time of the answer another document may be the active one.
void AttachmentsPanel::OpenSelectedAttachment() const {
    if (SelectedAttachment() >= attachments_.size()) return;
    const std::u16string name = attachments_[SelectedAttachment()].name;
    const SafeFileName safe = SanitizeAttachmentFileName(name);
    if (IsBlockedExtension(safe.extension)) return WarnOfBlockedAttachment(name);
    const std::optional<std::string> bytes = tavro::pdfReadImportAttachment(ActiveDocument(), SelectedAttachment());
    if (bytes && !ConfirmOpening(name, safe, bytes->size())) return;
    if (!bytes || !ExtractAttachment(safe, *bytes)) return ReportFailure(u"The attachment could not be extracted.");
    const std::u16string path = ExtractionPath(safe);
    if (!OpenWithDesktop(path)) ReportFailure(u"The desktop could not open the extracted attachment:\n\n" + path);
}

void AttachmentsPanel::SaveSelectedAttachmentAs() const {
    if (SelectedAttachment() >= attachments_.size()) return;
    const std::optional<std::string> bytes = tavro::pdfReadImportAttachment(ActiveDocument(), SelectedAttachment());
    const std::optional<std::u16string> target =
        ChooseSaveFile({.title = u"Save Attachment As",
                        .types = {{u"All Files", u"*.*"}},
                        .path = SanitizeAttachmentFileName(attachments_[SelectedAttachment()].name).fileName});
    if (!target) return;
    const std::string path = base::EncodeUtf8(*target);
    if (!bytes || !base::WriteFileSafely(path, *bytes)) return ReportFailure(u"The attachment could not be saved.");
    base::WriteZoneIdentifier(path);
}

}  // namespace rireriredor::panels
