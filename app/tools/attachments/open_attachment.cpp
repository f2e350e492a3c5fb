/*
 * Opens the file embedded in an annotation with an outside program. The bytes are read under a
 * progress display, then handed to OpenAttachmentOutside along with a callback that asks for the
 * user's trust; the result decides which failure is reported.
 */
#include "app/tools/attachments/open_attachment.h"

#include "app/shell/attachments.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"
#include "app/tools/attachments/document_trust.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/controller/trace.h"
#include "engine/api/annotations.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

constexpr char16_t kTitle[] = u"File attachment";

void Fail(const std::u16string& text) {
    Warn(text, kTitle);
}

}  // namespace

void OpenAttachment(int32_t annotation) {
    tavro::TAnnotationInfo info;
    std::string bytes;
    const bool exists = tavro::pdfGetAnnotInfo(ActiveDocument(), annotation, &info) && !info.deleted;
    bool wasRead = false;
    // The document is fixed when the closure is made, so the reading does not depend on which one
    // is active later.
    const auto read = [&, document = ActiveDocument()](Progress&) {
        wasRead = exists && tavro::pdfGetAnnotFile(document, annotation, &bytes);
    };
    if (!RunWithProgress(kTitle, u"Reading the file...", read, Appears::WhenItTakesLong)) return;
    // A failed read that still has a file name passes this check and is reported as unreadable by
    // the next one, since its bytes are empty.
    if (!exists || (!wasRead && info.fileName.empty())) return Fail(u"This annotation has no embedded file.");
    if (bytes.empty()) return Fail(UnreadableAttachmentText());

    // An annotation without a file name gets a stand-by name here. The trust question is skipped
    // in a probe run.
    const OpenedAttachment opened =
        OpenAttachmentOutside(info.fileName.empty() ? u"attachment.bin" : info.fileName, bytes,
                              [](const SafeFileName&) { return IsAttachmentProbe() || ConfirmDocumentTrust(); });
    if (!opened.path.empty())
        ToolsLog("OpenAttachment h=%d -> %s (%zu bytes)", annotation, base::EncodeUtf8(opened.path).c_str(),
                 bytes.size());
    if (opened.result == OpenedAttachment::NotWritten)
        Fail(u"There is no room for a copy of the attachment, neither in your home folder nor in the temporary one.");
    // By now the copy has been written, so the message can tell the user where it lies.
    if (opened.result == OpenedAttachment::NotStarted)
        Fail(u"No application is registered to open \"" + ShownName(opened.path) + u"\".\n\nIt was saved to:\n" +
             opened.path);
}

}  // namespace rireriredor::tools
