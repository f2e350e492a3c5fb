#include "engine/writer/document_writer.h"

#include "engine/cos/security.h"
#include "engine/cos/serialize.h"
#include "engine/document/fields.h"
#include "engine/document/pages.h"
#include "engine/generate/font_objects.h"
#include "engine/import/outline_import.h"
#include "engine/writer/encryption_scope.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

constexpr const char* kVersions[] = {"1.0", "1.1", "1.2", "1.3", "1.4", "1.5", "1.6", "1.7", "2.0"};
constexpr int32_t kFirstWithObjectStreams = 5;

std::string_view VersionText(int32_t code, FileLayout layout) {
    const bool isKnown = code >= 0 && static_cast<size_t>(code) < std::size(kVersions);
    if (layout == FileLayout::Compact) return kVersions[isKnown ? std::max(code, kFirstWithObjectStreams) : 5];
    return kVersions[isKnown ? code : 7];
}

// Brings the records into the state that is written, and takes over what they still leave in the files that they came
// from. Names, labels, attachments and structure come by ImportCatalog only: pages that were taken out of a file go
// without them.
void FinishRecords(TTavroPdfDoc& doc) {
    ProcessPendingPages(doc);
    if (const auto primary = doc.import.primary) primary->ImportOtherEntries(doc);
    ResolveAllBookmarks(doc);
    UpdateFieldKids(doc);
    SubsetFonts(doc);
}

}  // namespace

void WriteDocument(TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, FileLayout layout) {
    FinishRecords(doc);
    const std::string id = RandomBytes16();
    const EncryptionScope encryption(doc.output.encryption, id);
    if (encryption.IsActive()) layout = FileLayout::Classic;

    FileWriter file(out, VersionText(doc.output.versionCode, layout), layout);
    const uint32_t catalog = file.Allocate(), pageTree = file.Allocate();
    const uint32_t encrypt = encryption.IsActive() ? file.Allocate() : 0;
    if (encrypt) ExcludeObjectFromEncryption(encrypt);
    std::vector<uint32_t> pages;
    for (int32_t i = 0; i < doc.PageCount(); ++i) pages.push_back(file.Allocate());

    CarriedObjects carried(doc, file, pages);
    SaveContext save{doc, file, carried, pages};
    NumberAnnotations(save);
    NumberLayers(save);
    save.threads = WriteThreads(save);
    WritePages(save, pageTree);
    WriteCatalog(save, catalog, pageTree);
    const uint32_t info = WriteInfo(save);
    carried.WriteWaiting();
    if (encrypt) file.Write(encrypt, encryption.Dictionary());

    const IPtr<IPdfDict> trailer = NewPdfDict();
    const IPtr<IPdfArray> ids = NewPdfArray();
    for (int i = 0; i < 2; ++i) ids->Append(NewPdfHexStr(id));
    trailer->Set("Root", Reference(catalog));
    if (info) trailer->Set("Info", Reference(info));
    if (encrypt) trailer->Set("Encrypt", Reference(encrypt));
    trailer->Set("ID", ids);
    file.Finish(trailer);
}

}  // namespace tavro
