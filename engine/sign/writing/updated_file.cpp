#include "engine/sign/writing/updated_file.h"

#include <algorithm>

#include "engine/cos/security.h"
#include "engine/document/pages/page_content.h"
#include "engine/import/opened_source.h"
#include "engine/sign/reading/change_rights.h"
#include "engine/sign/reading/signature_info.h"
#include "engine/sign/writing/later_edits.h"
#include "platform/base/ciphers.h"

namespace tavro {
namespace {

bool HasPagesOf(const TTavroPdfDoc& doc, const ImportSource& source) {
    PdfParserContext& file = *source.parser;
    const std::vector<int32_t> objects = file.GetPageObjNums();
    if (objects.size() != static_cast<size_t>(doc.PageCount())) return false;
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        const TTavroPdfPage& page = *doc.PageAt(i);
        const bool isSame =
            objects[static_cast<size_t>(i)] && page.sourcePage.source == source.id && page.sourcePage.index == i &&
            !page.drawnOn &&
            page.Geometry().Rotate() == ReadPageGeometry(ObjectSource(&file), file.GetPageDict(i)).Rotate();
        if (!isSame) return false;
    }
    return true;
}

bool HasSameProtection(const TTavroPdfDoc& doc, const SecurityHandlerState* security, const WriteOptions& options) {
    if (!options.keepsProtection) return !security && !options.encryption.value_or(doc.output->encryption).encrypt;
    // An update has one cipher for all that it holds, or none where only attachments are encrypted.
    return !security || security->PagesArePlain() ||
           (security->ready && security->streamCipher != kCipherNone &&
            security->stringCipher == security->streamCipher);
}

IncrementalUpdate UpdateOf(const TTavroPdfDoc& doc) {
    return {doc.import->primary->parser->FileBytes(), PasswordOf(doc, {.keepsProtection = true})};
}

// Whether a signature covers one of the objects.
bool AreSigned(IncrementalUpdate& update, const std::vector<int32_t>& objects) {
    int64_t signedEnd = 0;
    for (const SignatureField& field : EnumSignatureFields(update.File()).signatureFields) {
        if (!field.value) continue;
        const TSigFieldInfo info = ReadSignatureDictionary(ObjectSource(&update.File()), field.value);
        if (HasSignatureValue(info)) signedEnd = std::max(signedEnd, info.ByteRange[2]);
    }
    return std::ranges::any_of(objects, [&](int32_t object) { return update.OffsetOf(object) < signedEnd; });
}

}  // namespace

bool CanTakeUpdate(const TTavroPdfDoc& doc, const WriteOptions& options) {
    const ImportSource* source = doc.import->primary.get();
    return source && !ChangedSource(doc) && options.pages.empty() &&
           HasSameProtection(doc, source->parser->Security(), options) && HasPagesOf(doc, *source) &&
           !source->parser->repairMode && RefObjNum(source->parser->GetTrailer()->Get("Root"));
}

UpdateAnswer MayUpdate(const TTavroPdfDoc& doc, const WriteOptions& options, bool isToBeSigned) {
    if (!CanTakeUpdate(doc, options)) return UpdateAnswer::Impossible;
    try {
        IncrementalUpdate update = UpdateOf(doc);
        const LaterEdits edits = AddLaterEdits(doc, update);
        const ChangeRights rights(update.File());
        const bool isAllowed = (rights.MayFillIn() || !(isToBeSigned || edits.changesForm)) &&
                               (rights.MayComment() || !edits.changesComments) &&
                               std::ranges::all_of(edits.filledFields, [&](const std::u16string& field) {
                                   return rights.MayFillIn(field);
                               });
        if (!isAllowed) return UpdateAnswer::Forbidden;
        return AreSigned(update, edits.changedComments) ? UpdateAnswer::ChangesSignedComments : UpdateAnswer::Possible;
    } catch (const std::exception&) {
        return UpdateAnswer::Impossible;
    }
}

void WriteUpdatedFile(const TTavroPdfDoc& doc, const IPtr<IPdfStream>& out) {
    IncrementalUpdate update = UpdateOf(doc);
    AddLaterEdits(doc, update);
    const std::string text = update.IsEmpty() ? "" : update.Write().text;
    CopyOpenedFile(doc, out);
    if (out->Tell() != update.BaseLength()) throw StreamError("The opened file has changed");
    out->Write(text.data(), text.size());
    out->Flush();
}

void CopyOpenedFile(const TTavroPdfDoc& doc, const IPtr<IPdfStream>& out) {
    const IPtr<IPdfStream> opened = doc.import->primary->parser->FileBytes();
    std::string block(size_t{1} << 20, '\0');
    while (const uint64_t count = opened->Read(block.data(), block.size())) out->Write(block.data(), count);
    if (!out->Tell() || out->Tell() != opened->Size()) throw StreamError("IncrSig: base read failed");
}

std::string PasswordOf(const TTavroPdfDoc& doc, const WriteOptions& options) {
    const SecurityHandlerState* security = SecurityOfSource(doc);
    const std::string known = security ? security->password : "";
    if (options.keepsProtection) return known;
    const EncryptionSettings settings = options.encryption.value_or(doc.output->encryption);
    if (!settings.keepsUserPassword) return settings.userPassword;
    return settings.keepsOwnerPassword ? known : settings.ownerPassword;
}

}  // namespace tavro
