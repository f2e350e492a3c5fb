#include "app/protect/saving/copies.h"

#include "app/protect/saving/engine_document.h"
#include "app/protect/signing/placed_fields.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/package.h"
#include "engine/api/passwords.h"
#include "engine/api/signatures.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

std::u16string SuggestCopyPath(const std::u16string& suffix) {
    const std::u16string name = FileNameOfPath(ActivePath());
    return name.substr(0, name.rfind(u'.')) + suffix + u".pdf";
}

bool KeepsSignatures(Handle document, const Protection& protection) {
    if (protection.encryption) return false;
    pdfSetDocFlags(document, static_cast<uint32_t>(pdfGetDocFlags(document)) | kDocSignIncrementally);
    const TSaveOptions options{.keepProtection = 1};
    return pdfCanSignIncrementally(document, &options);
}

}  // namespace

std::optional<std::u16string> AskCopyPath(const std::u16string& caption, const std::u16string& suffix) {
    const std::u16string own = ActivePath();
    const std::optional<std::u16string> path = ChooseSaveFile(
        {.title = caption, .path = SuggestCopyPath(suffix), .folder = own.substr(0, own.rfind(u'/') + 1)});
    if (!path || !SameFile(*path, own)) return path;
    Warn(u"Choose a different file: the copy cannot replace the open document.", caption);
    return std::nullopt;
}

std::u16string UnsavedChangesNote() {
    return IsDocumentDirty() ? u"\n\nNote: unsaved changes in the open document are not in the copy (it is made from "
                               u"the file on disk)."
                             : u"";
}

bool WriteProtectedCopy(const std::u16string& target, Protection protection, std::u16string& error) {
    EngineDocument copy;
    if (!copy.ImportSourceFile(ActivePath(), OpenPassword(), error)) return false;
    for (const PlacedField& placed : protection.signature ? ActivePlacements() : std::vector<PlacedField>()) {
        protection.signatureField = AddPlacedSignatureField(copy.handle, placed.placement).field;
        if (protection.signatureField) continue;
        error = copy.ComposeEngineError(u"The signature field could not be created.");
        return false;
    }
    const bool losesSignatures = pdfImportSignatureCount(copy.handle) > 0 && !KeepsSignatures(copy.handle, protection);
    if (losesSignatures && !ConfirmCopyWithoutSignatures()) return false;
    if (WriteWithProtection(copy.handle, target, protection, error)) return true;
    error = copy.ComposeEngineError(error);
    return false;
}

bool WriteUnprotectedCopy(const std::u16string& target, const std::string& permissionsPassword, std::u16string& error) {
    EngineDocument copy;
    if (!copy.OpenSourceFile(ActivePath(), permissionsPassword)) {
        error = u"Could not open (wrong password?):\n" + ActivePath();
        return false;
    }
    const bool isOwner = pdfImportIsOwnerPassword(copy.handle, permissionsPassword.c_str());
    if (isOwner && pdfImportSignatureCount(copy.handle) > 0 && !ConfirmCopyWithoutSignatures()) return false;
    const WaitCursor wait;
    if (isOwner && pdfDecryptPDF(copy.handle, target.c_str(), 0, permissionsPassword.c_str()) > 0) return true;
    error = copy.ComposeEngineError(
        u"The document could not be decrypted (pdfDecryptPDF). The owner password may be required.");
    return false;
}

}  // namespace rireriredor::protect
