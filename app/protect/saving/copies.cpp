#include "app/protect/saving/copies.h"

#include <algorithm>

#include "app/protect/saving/engine_document.h"
#include "app/protect/signing/placed_fields.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/saving.h"
#include "app/shell/package.h"
#include "engine/api/page_assembly.h"
#include "engine/api/permissions.h"
#include "engine/api/signatures.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

std::u16string SuggestCopyPath(const std::u16string& suffix) {
    return ActiveFileStem() + suffix + u".pdf";
}

bool KeepsSignatures(Handle document, const Protection& protection) {
    if (protection.encryption) return false;
    pdfSetDocFlags(document, static_cast<uint32_t>(pdfGetDocFlags(document)) | kDocSignIncrementally);
    const TSaveOptions options{.keepProtection = 1};
    return pdfCanSignIncrementally(document, &options);
}

// A page's number in the file on disk, since pages may have been added, deleted and moved; 0 for a page that the file
// does not have.
int32_t PageInCopy(Handle copy, int32_t field) {
    TFieldInfo info;
    pdfGetFieldInfo(ActiveDocument(), field, &info);
    const int32_t inFile = pdfGetPageInSource(ActiveDocument(), info.page);
    for (int32_t page = inFile; page > 0; --page) {  // pages that cannot be read are not in the copy
        if (pdfGetPageInSource(copy, page) == inFile) return page;
    }
    return 0;
}

// Gives the field that is to be signed; 0, with the reason, after a failure.
int32_t AddPlacedFields(EngineDocument& copy, const std::vector<PlacedField>& fields, std::u16string& error) {
    int32_t last = 0;
    for (PlacedField placed : fields) {
        placed.placement.page = PageInCopy(copy.handle, placed.field);
        if (!placed.placement.page) {
            error = u"The page with the signature is not in the file on disk yet. Use \"Sign on Save\" instead.";
            return 0;
        }
        last = AddPlacedSignatureField(copy.handle, placed.placement).field;
        if (last) continue;
        error = copy.ComposeEngineError(u"The signature field could not be created.");
        return 0;
    }
    return last;
}

}  // namespace

std::optional<std::u16string> AskCopyPath(const std::u16string& caption, const std::u16string& suffix) {
    const std::u16string own = ActivePath();
    const std::optional<std::u16string> path = ChooseSaveFile(
        {.title = caption, .path = SuggestCopyPath(suffix), .folder = own.substr(0, own.rfind(u'/') + 1)});
    const auto showsIt = [&](const TabInfo& tab) { return SameFile(*path, tab.path); };
    if (!path || std::ranges::none_of(Tabs(), showsIt)) return path;
    Warn(SameFile(*path, own) ? u"Choose a different file: the copy cannot replace the open document."
                              : u"That file is open in another tab. Close it first.",
         caption);
    return std::nullopt;
}

std::u16string UnsavedChangesNote() {
    return IsDocumentDirty() ? u"\n\nNote: unsaved changes in the open document are not in the copy (it is made from "
                               u"the file on disk)."
                             : u"";
}

bool WriteProtectedCopy(const std::u16string& target, Protection protection, std::u16string& error) {
    if (protection.signature && !IsActiveFileUnchanged()) {  // nobody is to sign what they have not seen
        error = u"Another program has changed the file since it was opened. Close it and open it again first.";
        return false;
    }
    EngineDocument copy;
    if (!copy.ImportSourceFile(ActivePath(), OpenPassword(), error)) return false;
    if (const std::vector<PlacedField> fields = ActivePlacements(); protection.signature && !fields.empty()) {
        protection.signatureField = AddPlacedFields(copy, fields, error);
        if (!protection.signatureField) return false;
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
