#include "engine/import/source_facts.h"

#include <utility>

#include "engine/api/imports.h"
#include "engine/cos/doc_importer.h"
#include "engine/cos/security.h"
#include "engine/cos/serialize.h"
#include "engine/cos/stream.h"
#include "engine/document/catalog.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/opened_source.h"

namespace tavro {
namespace {

IPtr<IPdfDict> EncryptDict(const ObjectSource& file) {
    return file.ResolveKeyDict(file.File()->GetTrailer(), "Encrypt");
}

IPtr<IPdfDict> GetImportInfoDict(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    return source ? source->Objects().ResolveKeyDict(source->parser->GetTrailer(), "Info") : nullptr;
}

// Asks the catalogue of the import source.
template <class Question>
int32_t AskCatalog(const TTavroPdfDoc& doc, Question question) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source) return kNoImportFile;
    const IPtr<IPdfDict> catalog = source->parser->GetCatalog();
    return catalog && question(source->Objects(), catalog) ? 1 : 0;
}

// Revision 2 knows four rights, which the others follow (ISO 32000-2, table 22). Their own bits mean nothing there.
uint32_t DeniedAtRevision2(uint32_t denied) {
    constexpr std::pair<uint32_t, uint32_t> kFollowing[] = {{kDenyPrinting, kDenyFinePrinting},
                                                            {kDenyChanging, kDenyAssembly},
                                                            {kDenyCopying, kDenyAccessibility},
                                                            {kDenyCommenting, kDenyFormFilling}};
    uint32_t result = 0;
    for (const auto& [right, follower] : kFollowing) result |= denied & right ? right | follower : 0;
    return result;
}

}  // namespace

int32_t ImportPageCount(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    // Callers import as many pages as they are told, so no /Count is believed here: every node is read.
    return source ? static_cast<int32_t>(source->parser->GetPageObjNums().size()) : kNoImportFile;
}

int32_t ImportStatedPageCount(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source) return 0;
    const ObjectSource file = source->Objects();
    const IPtr<IPdfDict> pages = file.ResolveKeyDict(file.File()->GetCatalog(), "Pages");
    const int64_t count = GetIntOr(file.ResolveKey(pages, "Count"), 0);
    return count > 0 && count <= INT32_MAX ? static_cast<int32_t>(count) : 0;
}

std::vector<int32_t> ImportPagesWithLosses(const TTavroPdfDoc& doc) {
    std::vector<int32_t> pages;
    const OpenedSource* source = CurrentSource(doc);
    if (!source || !source->parser->repairMode) return pages;  // elsewhere a reference into nothing is the writer's way
    const ObjectSource file = source->Objects();
    const auto isLost = [&](const IPtr<IPdfObj>& reference) {
        const int32_t number = RefObjNum(reference);
        if (number <= 0) return false;
        if (!source->parser->HasObject(number)) return true;
        // The file may break off within a stream.
        const IPtr<IPdfStreamObj> stream = source->parser->isCutOff ? AsStream(file.Resolve(reference)) : nullptr;
        return stream && file.IntKey(stream, "Length", 0) > static_cast<int64_t>(stream->DataSize());
    };
    const int32_t count = source->parser->GetPageCount();
    for (int32_t page = 0; page < count; ++page) {
        const IPtr<IPdfDict> dict = source->parser->GetPageDict(page);
        if (!dict) continue;
        bool hasLoss = isLost(dict->Get("Contents")) || isLost(dict->Get("Resources"));
        const IPtr<IPdfArray> parts = file.ResolveKeyArray(dict, "Contents");
        for (uint32_t i = 0; parts && i < parts->Size(); ++i) hasLoss |= isLost(parts->Get(i));
        const IPtr<IPdfDict> pictures = file.ResolveKeyDict(file.ResolveKeyDict(dict, "Resources"), "XObject");
        for (uint32_t i = 0; pictures && i < pictures->Count(); ++i) hasLoss |= isLost(pictures->ValueAt(i));
        if (hasLoss) pages.push_back(page + 1);
    }
    return pages;
}

int32_t ImportObjectCount(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    return source ? static_cast<int32_t>(GetIntOr(source->parser->GetTrailer()->Get("Size"), 0)) - 1 : 0;
}

int32_t ImportPdfVersion(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source) return kNoImportFile;
    const int32_t version = source->parser->headerVersion;
    return version == 8 ? 20 : version;
}

int32_t ImportPermissions(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source) return kNoImportFile;
    return static_cast<int32_t>(source->Objects().IntKey(EncryptDict(source->Objects()), "P", 0));
}

int32_t ImportIsPortfolio(const TTavroPdfDoc& doc) {
    return AskCatalog(doc,
                      [](const ObjectSource&, const IPtr<IPdfDict>& catalog) { return catalog->Has("Collection"); });
}

int32_t ImportIsEncrypted(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    return source && source->parser->GetTrailer()->Has("Encrypt") ? 1 : 0;
}

int32_t ImportIsSigned(const TTavroPdfDoc& doc) {
    return AskCatalog(doc, [](const ObjectSource& file, const IPtr<IPdfDict>& catalog) {
        return (file.IntKey(file.ResolveKeyDict(catalog, "AcroForm"), "SigFlags", 0) & 1) != 0 || catalog->Has("Perms");
    });
}

int32_t ImportIsTagged(const TTavroPdfDoc& doc) {
    return AskCatalog(doc, [](const ObjectSource& file, const IPtr<IPdfDict>& catalog) {
        const IPtr<IPdfDict> marks = file.ResolveKeyDict(catalog, "MarkInfo");
        return marks && marks->Has("Marked");  // whatever its value
    });
}

int32_t ImportHasXfa(const TTavroPdfDoc& doc) {
    return AskCatalog(doc, [](const ObjectSource& file, const IPtr<IPdfDict>& catalog) {
        const IPtr<IPdfDict> form = file.ResolveKeyDict(catalog, "AcroForm");
        return form && form->Has("XFA");
    });
}

// How the file is encrypted, by its security handler, which has found out what a wrong /Length or an unusual name of a
// crypt filter stand for.
ImportEncryption GetImportEncryption(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    const SecurityHandlerState* security = source ? source->parser->Security() : nullptr;
    if (!security) return {};
    ImportEncryption result{true, 0, ~static_cast<uint32_t>(security->P) & kAllPermissions};
    if (security->R < 3) result.deniedPermissions = DeniedAtRevision2(result.deniedPermissions);
    if (security->V >= 4 && !security->encryptMetadata) result.deniedPermissions |= kMetadataInClear;
    if (security->cipher == kCipherAes256) {
        result.cipher = security->R >= 6 ? 5 : 4;
    } else if (security->cipher == kCipherAes128) {
        result.cipher = 3;
    } else if (security->V == 4 || security->keyLength == 16) {
        result.cipher = 1;
    }
    return result;
}

bool ImportHasOwnerPassword(const TTavroPdfDoc& doc, const std::string& password) {
    const SecurityHandlerState* security = SecurityOfSource(doc);
    return security && IsOwnerPassword(*security, password);
}

bool ImportHasOpenPassword(const TTavroPdfDoc& doc, const std::string& password) {
    const SecurityHandlerState* security = SecurityOfSource(doc);
    return security && IsUserPassword(*security, password);
}

std::string ImportLanguage(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source) return {};
    return NarrowPdfText(GetStringBytes(source->Objects().ResolveKey(source->parser->GetCatalog(), "Lang")));
}

std::string GetImportMetadata(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source) return {};
    const IPtr<IPdfStreamObj> metadata =
        AsStream(source->Objects().ResolveKey(source->parser->GetCatalog(), "Metadata"));
    return std::string(StreamBytes(metadata).View());
}

std::optional<std::string> GetImportInfo(const TTavroPdfDoc& doc, int32_t key) {
    const IPtr<IPdfDict> info = GetImportInfoDict(doc);
    const std::string name(InfoKeyName(key));
    if (!info || name.empty() || key == kInfoCompany) return std::nullopt;
    return GetStringBytes(CurrentSource(doc)->Objects().ResolveKey(info, name.c_str()));
}

std::string GetObjectText(const TTavroPdfDoc& doc, int32_t objectNumber) {
    const OpenedSource* source = CurrentSource(doc);
    const IPtr<IPdfObj> object = source ? source->parser->GetObject(objectNumber) : IPtr<IPdfObj>();
    return SerializedText(object);
}

bool ImportDocInfo(TTavroPdfDoc& doc, bool keepExisting) {
    const IPtr<IPdfDict> info = GetImportInfoDict(doc);
    if (!info) return false;
    const OpenedSource& source = *CurrentSource(doc);
    OtherEntries& other = doc.catalog->otherInfo;
    if (!other) other = NewPdfDict();
    bool found = false;
    for (uint32_t i = 0; i < info->Count(); ++i) {
        const std::string name = info->KeyAt(i);
        // GTS_PDFXVersion and its like: the file conforms to a standard, which a document with its pages need not.
        if (name.starts_with("GTS_PDF")) continue;
        const IPtr<IPdfObj> value = source.Objects().Resolve(info->ValueAt(i));
        const std::string text = NarrowPdfText(GetStringBytes(value));
        const int32_t key = InfoKeyFromName(name);
        if (key != kInfoUnnamed) {
            if (text.empty() || (keepExisting && !GetInfoEntry(doc, key).empty())) continue;
            SetDocInfo(doc, key, text);
        } else {
            if (!value || (keepExisting && other->Has(name))) continue;
            other->Set(name, source.importer->DeepCopyObject(AsStream(value) ? info->ValueAt(i) : value));
        }
        found = true;
    }
    return found;
}

}  // namespace tavro
