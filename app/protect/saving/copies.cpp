/*
 * Writes copies of the active document, either with a given protection or with none. Both ways
 * first have the document completed, then let ConfirmCopy put its questions, and only then write,
 * so a refusal leaves the target untouched. A signature with a visible box needs a field that
 * exists just for the copy.
 */
#include "app/protect/saving/copies.h"

#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

std::u16string SuggestCopyPath(const std::u16string& suffix) {
    return ActiveFileStem() + suffix + u".pdf";
}

}  // namespace

std::optional<std::u16string> AskCopyPath(const std::u16string& caption, const std::u16string& suffix) {
    return ChooseSaveFile({.title = caption, .path = SuggestCopyPath(suffix), .folder = FolderForCopies()});
}

bool WriteProtectedCopy(const std::u16string& target, Protection protection, const SignaturePlacement* placement,
                        std::u16string& error) {
    const Handle document = CompleteDocument(ActiveTab(), &error);
    if (!document || !ConfirmCopy(document, protection, placement)) return false;
    // Set for the write, where it makes the layers come out as they are shown.
    protection.isCopy = true;
    if (!placement) return WriteWithProtection(document, target, protection, error) == Written::Yes;
    // This object must outlive the write below, which signs into its field. A placement requires
    // at least one signature in `protection`, since the last one receives the number; 0 means that
    // no field was made.
    const FieldOfCopy field(*placement);
    protection.signatures.back().field = field.Number();
    if (field.Number()) return WriteWithProtection(document, target, protection, error) == Written::Yes;
    error = u"The box for the signature could not be placed on the page." + field.Problem();
    return false;
}

bool WriteUnprotectedCopy(const std::u16string& target, std::u16string& error) {
    const Handle document = CompleteDocument(ActiveTab(), &error);
    return document && ConfirmCopy(document, {.isTakenOff = true}) &&
           WriteCopy(document, target, {.layersAsShown = 1}, &error) == Written::Yes;
}

}  // namespace rireriredor::protect
