#include "app/protect/saving/copies.h"

#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"
#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/signatures.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

std::u16string SuggestCopyPath(const std::u16string& suffix) {
    return ActiveFileStem() + suffix + u".pdf";
}

bool ConfirmLoss(Handle document, const Protection& protection) {
    const std::u16string loss = LossOfSignatures(document, protection);
    return loss.empty() || Confirm(loss + u"\n\n" + WhoKeepsSignatures() + u"\n\nWrite the copy?", u"Save Copy");
}

}  // namespace

std::optional<std::u16string> AskCopyPath(const std::u16string& caption, const std::u16string& suffix) {
    return ChooseSaveFile({.title = caption, .path = SuggestCopyPath(suffix), .folder = FolderForCopies()});
}

bool WriteProtectedCopy(const std::u16string& target, Protection protection, const SignaturePlacement* placement,
                        std::u16string& error) {
    const Handle document = CompleteDocument(ActiveTab(), &error);
    if (!document || !ConfirmLoss(document, protection)) return false;
    const int32_t messages = pdfMessageCount(document);
    protection.isCopy = true;
    const FieldsOfCopy fields(placement);
    if (placement) protection.signatureField = fields.Signed();
    if (!placement || protection.signatureField) {
        return WriteWithProtection(document, target, protection, error) == Written::Yes;
    }
    error = u"The signature field could not be created.";
    if (pdfMessageCount(document) > messages) error += u"\n" + base::Utf8CStringToWide(pdfLastMessage(document));
    return false;
}

bool WriteUnprotectedCopy(const std::u16string& target, const std::string& permissionsPassword, std::u16string& error) {
    const Handle document = CompleteDocument(ActiveTab(), &error);
    if (!document) return false;
    if (!pdfImportIsOwnerPassword(document, permissionsPassword.c_str())) {
        error = u"That is not the permissions (owner) password of the document.";
        return false;
    }
    if (!ConfirmLoss(document, {.isTakenOff = true})) return false;
    const FieldsOfCopy fields(nullptr);
    return WriteCopy(document, target, {.layersAsShown = 1}, &error) == Written::Yes;
}

}  // namespace rireriredor::protect
