#include "engine/document/catalog.h"
#include "engine/document/values/pdf_date.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// The standards for printing ask for these.
void SetPrintingEntries(const SaveContext& save, const IPtr<IPdfDict>& info) {
    const FileClaims& claims = save.claims;
    const std::optional<bool>& trapped = save.doc.catalog.trapped;
    SetIfGiven(info, "GTS_PDFXVersion", claims.infoPdfXVersion);
    SetIfGiven(info, "GTS_PDFXConformance", claims.infoPdfXConformance);
    if (trapped || (claims.HasPdfXVersion() && !info->Has("Trapped"))) {
        info->Set("Trapped", NewPdfName(trapped.value_or(false) ? "True" : "False"));
    }
    if (!claims.HasPdfXVersion() && claims.PdfVTVersion.empty()) return;
    for (const char* key : {"CreationDate", "ModDate"}) {
        if (!info->Has(key)) info->Set(key, NewPdfLitStr(FormatPdfDateNow()));
    }
    if (claims.PdfVTVersion.empty()) return;
    info->Set("GTS_PDFVTVersion", NewPdfLitStr(claims.PdfVTVersion));
    info->Set("GTS_PDFVTModDate", info->Get("ModDate"));
}

}  // namespace

uint32_t WriteInfo(SaveContext& save) {
    const CatalogRecords& records = save.doc.catalog;
    const IPtr<IPdfDict> info = NewPdfDict();
    for (const InfoEntry& entry : records.info) {
        const std::string key(InfoKeyName(entry.key));
        if (!key.empty() && !entry.value.empty() && !info->Has(key)) info->Set(key, NewPdfLitStr(entry.value));
    }
    SetEntries(info, save.CarryEntries(records.otherInfo));
    for (const auto& [key, value] : records.customInfo) {
        if (!key.empty()) info->Set(key, NewPdfLitStr(value));
    }
    SetPrintingEntries(save, info);
    return info->Count() ? save.file.Add(info) : 0;
}

}  // namespace tavro
