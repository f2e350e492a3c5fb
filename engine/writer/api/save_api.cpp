/*
 * Offers saving, closing and protecting a document as flat functions. They turn plain arguments
 * into the engine's types: page numbers from one into indices from zero, wide paths into UTF-8,
 * and protection into EncryptionSettings. All but the comparison of passwords then reach the
 * document through ReadDocument or ChangeDocument, whose result is the answer. Bytes go to a path,
 * to the caller's callback, or into a string to which the caller gets a pointer.
 */
#include "engine/api/save.h"

#include <algorithm>

#include "engine/api/permissions.h"
#include "engine/cos/security.h"
#include "engine/cos/stream.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/output.h"
#include "engine/document/records/conformance_records.h"
#include "engine/import/opened_source.h"
#include "engine/writer/encryption_scope.h"
#include "engine/writer/printed_document.h"
#include "engine/writer/save_path.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

EncryptionSettings SettingsOf(const TProtection& protection) {
    constexpr uint32_t kStrengths = 6, kUsualStrength = 3;
    EncryptionSettings settings;
    settings.userPassword = ByteArgument(protection.openPassword);
    settings.ownerPassword = ByteArgument(protection.ownerPassword);
    settings.keepsUserPassword = protection.keepsOpenPassword != 0;
    settings.keepsOwnerPassword = protection.keepsOwnerPassword != 0;
    // One password, new or kept, or one denied permission is enough to encrypt; a strength alone
    // is not.
    settings.encrypt = !settings.userPassword.empty() || !settings.ownerPassword.empty() ||
                       settings.keepsUserPassword || settings.keepsOwnerPassword || protection.deniedPermissions != 0;
    // Strengths 0 to 5 pass as they are, and 6 or more becomes 3. The value is unsigned, so a
    // negative number from a caller is a large one here and becomes 3 too.
    settings.strength = static_cast<int32_t>(protection.strength < kStrengths ? protection.strength : kUsualStrength);
    settings.permissions = MakePermissionsP(protection.deniedPermissions);
    return settings;
}

}  // namespace

WriteOptions OptionsOf(const TTavroPdfDoc& doc, const TSaveOptions* given) {
    WriteOptions options{.layout = LayoutOf(doc)};
    if (!given) return options;
    // The pages {3, 1, 3} become the indices 2, 0, 2, with order and repeats kept. Zero and
    // negative numbers all become -1; raising them to 0 before the subtraction also keeps the
    // smallest integer from overflowing.
    for (int32_t i = 0; given->pages && i < given->pageCount; ++i)
        options.pages.push_back(std::max(given->pages[i], 0) - 1);
    options.keepsProtection = given->keepProtection != 0;
    options.layersAsShown = given->layersAsShown != 0;
    if (given->protection) options.encryption = SettingsOf(*given->protection);
    // The wish for plain metadata travels as a bit among the denied permissions.
    options.leavesMetadataPlain = given->protection && (given->protection->deniedPermissions & kMetadataInClear);
    return options;
}

int32_t pdfCanProtect(Handle document, const TProtection& protection) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // This is a trial: the state is local and dropped afterwards, so only the answer of
        // PrepareEncryption is left.
        SecurityHandlerState state;
        return PrepareEncryption(state, SettingsOf(protection), std::string(16, '\0'), SecurityOfSource(doc));
    });
}

int32_t pdfAreSamePasswords(const TProtection& protection) {
    const EncryptionSettings settings = SettingsOf(protection);
    // Equal passwords give -1 and different ones 0, so callers should test for nonzero, not for 1.
    // SettingsOf has already put the strength into its range.
    return AreSamePasswords(settings.strength, settings.userPassword, settings.ownerPassword) ? -1 : 0;
}

int32_t pdfSaveCopy(Handle document, const char16_t* path, const TSaveOptions* options) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        return SaveCopy(doc, base::EncodeUtf8(WideArgument(path)), OptionsOf(doc, options));
    });
}

int32_t pdfSaveCopyTo(Handle document, TTakeBytes take, void* context, const TSaveOptions* options) {
    const auto sink = [&](const void* bytes, uint64_t length) {
        // The sink returns nothing, so only an exception can stop the writing when the caller
        // refuses bytes.
        if (!take(context, bytes, length)) throw StreamError("The bytes were not taken");
    };
    // A null callback ends the call here, before the sink could use it.
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return take && SaveCopyTo(doc, sink, OptionsOf(doc, options)); });
}

int32_t pdfWritePrintedPages(Handle document, const int32_t* pages, int32_t pageCount, TTakeBytes take, void* context,
                             const TPrintSheet* sheet, int32_t* written) {
    const auto sink = [&](const void* bytes, uint64_t length) {
        if (!take(context, bytes, length)) throw StreamError("The bytes were not taken");
    };
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        std::vector<int32_t> chosen;
        for (int32_t i = 0; pages && i < pageCount; ++i) chosen.push_back(pages[i] - 1);
        // A null callback answers false before any output is made, and a null sheet stands for a
        // default one.
        return take && Attempt(doc, "Print", [&] {
                   WritePrintedDocument(doc, NewSinkOutput(sink), chosen, sheet ? *sheet : TPrintSheet(), written);
               });
    });
}

const void* pdfSaveCopyToMemory(Handle document, uint64_t* length, const TSaveOptions* options) {
    // Without a place for the length the bytes would be of no use, so nothing is saved. The length
    // is zeroed before the work starts and stays 0 when that fails.
    if (!length) return nullptr;
    *length = 0;
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) -> const void* {
        const std::string* bytes = SaveCopyToMemory(doc, OptionsOf(doc, options));
        if (bytes) *length = bytes->size();
        return bytes ? bytes->data() : nullptr;
    });
}

int32_t pdfHasLostItsFile(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return ChangedSource(doc) != nullptr; });
}

int32_t pdfSetEncryptedOutput(Handle document, const char16_t* path, const char* openPassword,
                              const char* ownerPassword, uint32_t strength, int32_t deniedPermissions) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // The output file is set only once the encryption has been accepted; a refusal leaves it
        // alone.
        return SetEncryption(doc, static_cast<int32_t>(strength), ByteArgument(openPassword),
                             ByteArgument(ownerPassword), static_cast<uint32_t>(deniedPermissions)) &&
               SetOutputFile(doc, base::EncodeUtf8(WideArgument(path)));
    });
}

int32_t pdfCloseFile(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return CloseFile(doc); });
}

int32_t pdfCloseFileEx(Handle document, const char* openPassword, const char* ownerPassword, uint32_t strength,
                       int32_t deniedPermissions) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        if (RefuseOpenPage(doc, "CloseFileEx")) return false;
        // Only these four fields are given; the wishes to keep existing passwords stay at their
        // defaults.
        const EncryptionSettings settings = SettingsOf({openPassword, ownerPassword, strength, deniedPermissions});
        // A level from 0 up stands for a conformance that rules out encryption, so the call is
        // refused and the document is not closed. With a negative level it goes on.
        if (settings.encrypt && doc.conformance->ConformanceLevel >= 0) {
            doc.messages.ReportMessage(1, 0, "CloseFileEx: This document cannot be encrypted");
            return false;
        }
        // Without passwords and denied permissions this is the same as pdfCloseFile.
        return settings.encrypt ? CloseFile(doc, settings) : CloseFile(doc);
    });
}

const void* pdfSaveToMemory(Handle document, uint32_t* length) {
    if (!length) return nullptr;
    *length = 0;
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) -> const void* {
        const std::string* bytes = SaveToMemoryAndClose(doc);
        if (!bytes) return nullptr;
        *length = static_cast<uint32_t>(bytes->size());
        return bytes->data();
    });
}

int32_t pdfDecryptPDF(Handle document, const char16_t* path, int32_t, const char* password) {
    // The path is checked before the document is touched, so it can be encoded directly. The
    // unnamed argument has no effect.
    if (!path) return 0;
    return ChangeDocument(
        document, [&](TTavroPdfDoc& doc) { return DecryptPDF(doc, base::EncodeUtf8(path), ByteArgument(password)); });
}

}  // namespace tavro
