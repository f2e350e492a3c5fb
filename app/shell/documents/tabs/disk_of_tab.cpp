/*
 * Has the engine reach for the disk of a document that is still read from it, in a wait that the
 * user can leave; a document that is not open or needs no disk passes at once.
 */
#include "app/shell/documents/tabs/disk_of_tab.h"

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/paths.h"
#include "engine/api/imports.h"
#include "platform/base/text.h"

namespace rireriredor {

bool DoesDiskAnswer(const WorkingDocument& working) {
    const DocumentFacts* facts = FindDocumentFacts(working.document);
    if (!facts || !facts->isReadFromDisk) return true;
    const std::u16string name = FileNameOfPath(base::DecodeUtf8(working.file.path));
    return RunOrLeave(
        u"Waiting", u"The disk of " + name + u" does not answer...",
        [document = working.document](Progress&) { tavro::pdfImportAskDisk(document); }, Appears::WhenItTakesLong);
}

}  // namespace rireriredor
