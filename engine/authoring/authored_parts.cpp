/*
 * Gathers what a saved file needs for its claimed standards and for what callers have added to the
 * document. The constructor settles the claims first, and flags, metadata and information entries
 * follow from them. AddTo then needs the new file, as it writes objects there and leaves
 * references to them in the catalogue entries. The save reads the public fields afterwards.
 */
#include "engine/authoring/authored_parts.h"

#include <algorithm>

#include "engine/authoring/collection.h"
#include "engine/authoring/document_parts.h"
#include "engine/authoring/layer_configurations.h"
#include "engine/authoring/structure_tree.h"
#include "engine/document/catalog.h"
#include "engine/document/records/authoring_records.h"
#include "engine/document/values/pdf_date.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// The caller's own ModDate comes before the document's entry. An empty result from either one
// leads to the current time, so this is never empty.
std::string ModificationDate(const TTavroPdfDoc& doc) {
    const auto& custom = doc.catalog->customInfo;
    const auto given = std::ranges::find(custom, "ModDate", &std::pair<std::string, std::string>::first);
    const std::string date = given == custom.end() ? GetInfoEntry(doc, kInfoModDate) : given->second;
    return date.empty() ? FormatPdfDateNow() : date;
}

}  // namespace

// The claims are made before the stamps, in the order in which the members are declared, and
// SetInfo relies on them.
AuthoredParts::AuthoredParts(TTavroPdfDoc& doc, const PageChoice& choice, const std::string& fileId,
                             const std::string& path)
    : claims_(ClaimsForFile(doc, fileId, path, choice.IsExcerpt())), stamps_(doc, choice) {
    forbidsEncryption = claims_.ConformanceLevel >= 0;
    forbidsTransparencyGroups = claims_.ForbidsTransparencyGroups();
    needsFontPrograms = claims_.HasConformanceClaim();
    showsTitle = claims_.PdfUAClaim;
    // With a conformance level the metadata is set even if the packet is empty, which differs from
    // having none.
    if (!claims_.xmp.empty() || claims_.ConformanceLevel >= 0) metadata = claims_.xmp;
    SetInfo(doc);
}

// The standards for printing ask for these.
void AuthoredParts::SetInfo(const TTavroPdfDoc& doc) {
    // This has three states: without a value no Trapped entry is made here, while false is written
    // as False.
    const std::optional<bool>& trapped = doc.catalog->trapped;
    SetIfGiven(info, "GTS_PDFXVersion", claims_.infoPdfXVersion);
    SetIfGiven(info, "GTS_PDFXConformance", claims_.infoPdfXConformance);
    if (trapped) info->Set("Trapped", NewPdfName(*trapped ? "True" : "False"));
    if (!claims_.HasPdfXVersion() && claims_.PdfVTVersion.empty()) return;
    // PDF/X wants a plain statement about trapping, so False stands in where the document says
    // nothing.
    if (claims_.HasPdfXVersion()) usualInfo->Set("Trapped", NewPdfName("False"));
    for (const char* key : {"CreationDate", "ModDate"}) usualInfo->Set(key, NewPdfLitStr(FormatPdfDateNow()));
    if (claims_.PdfVTVersion.empty()) return;
    info->Set("GTS_PDFVTVersion", NewPdfLitStr(claims_.PdfVTVersion));
    // PDF/VT wants this to agree with ModDate, which is why it is looked up in the document and
    // not simply set to the current time.
    info->Set("GTS_PDFVTModDate", NewPdfLitStr(ModificationDate(doc)));
}

void AuthoredParts::AddTo(const NewFile& file) {
    const AuthoringRecords& records = *file.doc.authoring;
    // A result of 0 means that no tree was written, and the catalogue gets no entry.
    if (const uint32_t structure = WriteStructureTree(file)) catalog->Set("StructTreeRoot", Reference(structure));
    if (const IPtr<IPdfObj> parts = WriteDocumentParts(file, claims_.parts, !claims_.PdfVTVersion.empty())) {
        catalog->Set("DPartRoot", parts);
    }
    // An excerpt doesn't become a collection, so its collectionItems stay empty too.
    if (records.collection.isCollection && !file.choice.IsExcerpt()) {
        catalog->Set("Collection", CollectionDictionary(file.doc));
        collectionItems = CollectionItems(records.collection);
    }
    for (const LayerConfigRecord& record : records.layerConfigurations) {
        layerConfigurations->Append(LayerConfiguration(file, record));
    }
    SetOutputIntents(file);
    SetTrimBoxes(file);
}

void AuthoredParts::SetOutputIntents(const NewFile& file) {
    const IPtr<IPdfArray> intents = NewPdfArray();
    for (const OutputIntentProfile& record : claims_.OutputIntents) {
        const IPtr<IPdfStreamObj> profile = file.DataStream(record.profile);
        // The number of colour components in the profile, such as 3 for RGB or 4 for CMYK.
        profile->Set("N", NewPdfInt(record.components));
        const IPtr<IPdfDict> intent = NewPdfDict();
        intent->Set("Type", NewPdfName("OutputIntent"));
        // One subtype is used for all intents: when a PDF/X version is claimed, it wins over
        // PDF/A.
        intent->Set("S", NewPdfName(claims_.PdfXVersion.empty() ? "GTS_PDFA1" : "GTS_PDFX"));
        intent->Set("OutputConditionIdentifier", NewPdfLitStr(record.condition));
        intent->Set("Info", NewPdfLitStr(record.condition));
        // Streams have to be objects of their own in a PDF, so the intent can only refer to the
        // profile.
        intent->Set("DestOutputProfile", Reference(file.file.Add(profile)));
        intents->Append(intent);
    }
    if (intents->Size()) catalog->Set("OutputIntents", intents);
}

// A page for printing says where it is to be cut.
void AuthoredParts::SetTrimBoxes(const NewFile& file) const {
    if (claims_.PdfXVersion.empty() && claims_.PdfVTVersion.empty()) return;
    for (const int32_t index : file.choice.Order()) {
        const TTavroPdfPage& page = *file.doc.PageAt(index);
        // PDF/X takes either a trim box or an art box but not both, so a page that has one of them
        // is left as it is.
        if (page.trimBox || page.artBox) continue;
        // A page of 595 by 842 without a media box gets [0 0 595 842].
        const Rect media = page.mediaBox.value_or(Rect{0, 0, page.width, page.height});
        // `index` is the page's place in the document, not in the choice, and file.pages is looked
        // up by it too. The entry goes to the written page, and the document's own record stays
        // unchanged.
        file.file.ExtraEntries(file.pages[static_cast<size_t>(index)])->Set("TrimBox", MakeRectArray(media));
    }
}

}  // namespace tavro
