/*
 * Decides whether the changes of a document can go behind its opened file as an incremental
 * update, then prepares and writes that update. CanTakeUpdate is the gate that has to be passed
 * before TakeUpdate. MayUpdate also asks what the earlier signatures allow and leaves its prepared
 * update with the document, where TakeUpdate picks it up if no edit came between. The opened bytes
 * are copied unchanged, because earlier signatures cover them by position.
 */
#include "engine/sign/writing/updated_file.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>

#include "engine/annots/fields/field_values.h"
#include "engine/cos/lexer.h"
#include "engine/cos/security.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/output_records.h"
#include "engine/import/opened_source.h"
#include "engine/sign/reading/change_rights.h"
#include "engine/sign/reading/signature_info.h"
#include "engine/sign/signature_fields.h"
#include "engine/sign/writing/source_comparison.h"
#include "platform/base/ciphers.h"

namespace tavro {
namespace {

bool HasSameProtection(const TTavroPdfDoc& doc, const SecurityHandlerState* security, const WriteOptions& options) {
    // Old bytes stay as they are in an update, so dropping or setting a protection is only
    // possible by writing anew. Here neither the file nor the result may be encrypted.
    if (!options.keepsProtection) return !security && !options.encryption.value_or(doc.output->encryption).encrypt;
    // An update has one cipher for all that it holds, or none where only attachments are encrypted.
    return !security || security->PagesArePlain() ||
           (security->ready && security->streamCipher != kCipherNone &&
            security->stringCipher == security->streamCipher);
}

// A file that was written anew since has the value elsewhere. Some ranges leave out its brackets, too.
bool IsValueInGap(const IPtr<IPdfStream>& bytes, const TSigFieldInfo& signature) {
    const int64_t gap = signature.ByteRange[1];
    // The gap begins where the first range ends. If the value's opening bracket is at 840, a range
    // of 840 bytes finds it at once, and one of 841 that takes in the bracket finds it a byte
    // earlier.
    for (const int64_t open : {gap, gap - 1}) {
        CosLexer lexer(bytes);
        // The range is read from the file and may point anywhere, so both places are checked
        // before seeking.
        if (open < 0 || open >= bytes->Size()) continue;
        lexer.Seek(open);
        const CosToken token = lexer.Next();
        if (token.kind == CosTokenKind::HexString && token.text == signature.Contents) return true;
    }
    return false;
}

// How long the file is up to the last byte that a signature covers. One that is broken otherwise has a say about the
// whole file.
int64_t SignedLength(PdfParserContext& file) {
    const int64_t fileLength = file.FileBytes()->Size();
    int64_t length = 0;
    FormOutline form = EnumSignatureFields(file);
    std::ranges::move(form.strays, std::back_inserter(form.signatureFields));
    for (const SignatureField& field : form.signatureFields) {
        if (!field.value) continue;
        const TSigFieldInfo info = ReadSignatureDictionary(ObjectSource(&file), field.value);
        // Fields without a real value, and signatures left over from before a rewrite, cover
        // nothing in this file.
        if (!HasSignatureValue(info) || !IsValueInGap(file.FileBytes(), info)) continue;
        const int64_t first = info.ByteRange[2], count = info.ByteRange[3];
        // Compared by subtraction, so that huge numbers cannot overflow the sum. In a file of
        // 10000 bytes, a second range of 500 from 9032 gives 9532, while one of 5000 runs past the
        // end and gives 10000.
        const bool isInFile = first > 0 && count >= 0 && first <= fileLength && count <= fileLength - first;
        length = std::max(length, isInFile ? first + count : fileLength);
    }
    return length;
}

// Who changes an annotation that several pages show has to know those of the others.
void ImportSharedAnnotations(TTavroPdfDoc& doc) {
    const ObjectSource file = doc.import->primary->Objects();
    std::unordered_map<int32_t, TTavroPdfPage*> pageOf;
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        TTavroPdfPage& page = *doc.PageAt(i);
        // Looks up the page by its index in the source, so the pages must still be those of the
        // file, which CanTakeUpdate has established.
        const IPtr<IPdfDict> dict = file.File()->GetPageDict(page.sourcePage.index);
        const IPtr<IPdfArray> list = file.ResolveKeyArray(dict, "Annots");
        for (uint32_t k = 0; list && k < list->Size(); ++k) {
            const int32_t number = RefObjNum(list->Get(k));
            // The map keeps the first page that shows an annotation. If annotation 30 is on pages
            // 0 and 4, page 4 finds page 0 and both are imported. A direct annotation has no
            // number and belongs to its own page.
            TTavroPdfPage* const other = number ? pageOf.try_emplace(number, &page).first->second : &page;
            if (other == &page) continue;
            for (TTavroPdfPage* const each : {other, &page}) {
                if (each->annotationsPending) ImportPendingAnnotations(doc, *each);
            }
        }
    }
}

}  // namespace

// Each member is built from the ones before it, so their order of declaration has to stay as it
// is.
PreparedUpdate::PreparedUpdate(const TTavroPdfDoc& doc)
    : signedLength(SignedLength(*doc.import->primary->parser)),
      update(doc.import->primary->parser->FileBytes(), PasswordOf(doc, {.keepsProtection = true}), signedLength),
      edits(AddLaterEdits(doc, update)) {}

// The test for a source comes first because the others read from it. A choice of pages rules out
// an update, since the old bytes hold them all. A file opened in repair mode is refused too, as an
// update builds on the cross-reference data before it.
bool CanTakeUpdate(const TTavroPdfDoc& doc, const WriteOptions& options) {
    const ImportSource* source = doc.import->primary.get();
    return source && !ChangedSource(doc) && options.pages.empty() &&
           HasSameProtection(doc, source->parser->Security(), options) && DiffersOnlyInAnnotations(doc, *source) &&
           !source->parser->repairMode && RefObjNum(source->parser->GetTrailer()->Get("Root"));
}

UpdateAnswer MayUpdate(TTavroPdfDoc& doc, const WriteOptions& options, bool isToBeSigned) {
    if (!CanTakeUpdate(doc, options)) return UpdateAnswer::Impossible;
    try {
        // Comes before the update is taken, so that the appearances it supplies are among the
        // edits.
        if (isToBeSigned) MakeWhatIsSigned(doc);
        doc.signing->update = TakeUpdate(doc);
        // With 7 edits counted now the update is marked 8, and TakeUpdate uses it again only while
        // the count is 8.
        doc.signing->update->edition = doc.lock.Edits() + 1;  // when the caller has left the document
        auto& [signedLength, update, edits, edition] = *doc.signing->update;
        const ChangeRights rights(update.File());
        // Signing counts as filling in, even when nothing else in the form has changed. Each
        // filled field is then asked for by name, because a lock may cover single fields.
        const bool isAllowed = (rights.MayFillIn() || !(isToBeSigned || edits.changesForm)) &&
                               (rights.MayComment() || !edits.changesComments) &&
                               std::ranges::all_of(edits.filledFields, [&](const std::u16string& field) {
                                   return rights.MayFillIn(field);
                               });
        if (!isAllowed) return UpdateAnswer::Forbidden;
        // A changed comment whose old object lies within the signed bytes is reported, not
        // forbidden. Objects with a negative offset are passed over.
        const bool changesSigned = std::ranges::any_of(edits.changedComments, [&](int32_t object) {
            const int64_t offset = update.OffsetOf(object);
            return offset >= 0 && offset < signedLength;
        });
        return changesSigned ? UpdateAnswer::ChangesSignedComments : UpdateAnswer::Possible;
    } catch (const std::exception&) {
        // A failure while preparing becomes an answer, so the caller gets no exception from the
        // question itself.
        return UpdateAnswer::Impossible;
    }
}

void MakeWhatIsSigned(TTavroPdfDoc& doc) {
    if (!doc.import->primary) return;
    const ObjectSource file = doc.import->primary->Objects();
    const IPtr<IPdfDict> form = file.ResolveKeyDict(file.File()->GetCatalog(), "AcroForm");
    // The flag leaves it to each viewer to draw the fields. Appearances are supplied so that the
    // signed file holds what is shown, and the pending pages are read first so that their fields
    // are included.
    if (!GetBoolOr(file.ResolveKey(form, "NeedAppearances"), false)) return;
    ProcessPendingPages(doc);
    SupplyAppearances(doc);
}

std::shared_ptr<PreparedUpdate> TakeUpdate(TTavroPdfDoc& doc) {
    // Moves the update out of the document, so it is handed over once and an outdated one is
    // dropped.
    std::shared_ptr<PreparedUpdate> prepared = std::move(doc.signing->update);
    const bool isCurrent = prepared && prepared->edition == doc.lock.Edits();
    if (isCurrent) return prepared;
    // Has to be done before the edits are gathered from the document in the constructor below.
    ImportSharedAnnotations(doc);
    return std::make_shared<PreparedUpdate>(doc);
}

// Throws where SignedFile would fall back on writing anew, as an update is the only result wanted
// here.
void WriteUpdatedFile(TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, bool isTrial) {
    if (!CanTakeUpdate(doc, {.keepsProtection = true})) throw StreamError("An update cannot hold all changes");
    const std::shared_ptr<PreparedUpdate> prepared = TakeUpdate(doc);
    CopyOpenedFile(doc, out, prepared->update.BaseLength());
    prepared->update.Write(out);
    out->Flush();
    // After a trial the update goes back to the document, so that the real save need not prepare
    // it again.
    if (!isTrial) return;
    prepared->edition = doc.lock.Edits() + 1;  // when the caller has left the document
    doc.signing->update = prepared;
}

void CopyOpenedFile(const TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, int64_t length) {
    const IPtr<IPdfStream> opened = doc.import->primary->parser->FileBytes();
    std::string block(size_t{1} << 20, '\0');
    // Counts by the position of the output, which therefore has to start at 0. A length of 2.5 MiB
    // takes at least three rounds.
    while (out->Tell() < length) {
        const auto left = static_cast<uint64_t>(length - out->Tell());
        const uint64_t count = opened->Read(block.data(), std::min<uint64_t>(block.size(), left));
        // Without this an opened file that ends too early would keep the loop running for ever.
        if (!count) throw StreamError("IncrSig: base read failed");
        out->Write(block.data(), count);
    }
}

// Gives a password that opens the file being written, which the later updates need. A new user
// password does. If the user password is kept but the owner password is new, the new one is taken,
// as the known one may be the owner password that is replaced.
std::string PasswordOf(const TTavroPdfDoc& doc, const WriteOptions& options) {
    const SecurityHandlerState* security = SecurityOfSource(doc);
    const std::string known = security ? security->password : "";
    if (options.keepsProtection) return known;
    const EncryptionSettings settings = options.encryption.value_or(doc.output->encryption);
    if (!settings.keepsUserPassword) return settings.userPassword;
    return settings.keepsOwnerPassword ? known : settings.ownerPassword;
}

}  // namespace tavro
