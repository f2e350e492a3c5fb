/*
 * Works out what one saved file says about its conformance, on a copy of the document's claims.
 * ClaimsForFile first drops claims that imported content does not allow, then fills in the
 * information entries, the output intent, the XMP packet and the document parts. Each step reads
 * what the earlier ones left, so the order matters. The packet starts from the given or imported
 * XMP, loses the identification of standards not claimed, and gets the blocks it lacks.
 */
#include "engine/authoring/conformance/file_claims.h"

#include "engine/authoring/conformance/checker.h"
#include "engine/authoring/conformance/claims.h"
#include "engine/authoring/conformance/invoice.h"
#include "engine/authoring/conformance/srgb_profile.h"
#include "engine/authoring/conformance/xmp.h"
#include "engine/authoring/document_parts.h"
#include "engine/cos/number_format.h"
#include "engine/document/catalog.h"
#include "engine/document/values/pdf_date.h"
#include "engine/document/values/pdf_text.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

void WithholdConformanceClaim(const TTavroPdfDoc& doc, FileClaims& claims) {
    constexpr int32_t kWithheldCode = 354;
    constexpr uint32_t kWithheldFlags = 0x2000000;
    doc.messages.ReportMessage(kWithheldCode, kWithheldFlags,
                               "Conformance claim withheld: the document contains imported content that was not "
                               "verified conformant (call CheckConformance BEFORE CloseImportFile, and embed fonts / "
                               "remove transparency / avoid LZW). Saved as a standard PDF.");
    // -1 and not 0, because 0 is the level of PDF/A-1b.
    claims.ConformanceLevel = -1;
    claims.PdfXVersion.clear();
    claims.PdfVTVersion.clear();
    claims.PdfUAClaim = false;
}

IPtr<IPdfObj> ImportedEntry(const TTavroPdfDoc& doc, const char* key) {
    return ObjectSource(&doc.objects).ResolveKey(doc.catalog->catalog, key);
}

std::string GivenPacket(const TTavroPdfDoc& doc) {
    // A packet set on the document wins over the imported one. The imported catalog is consulted
    // only when nothing was set and the catalog comes from an opened file.
    if (!doc.output->XmpMetadata.empty() || !doc.catalog->isImported) return doc.output->XmpMetadata;
    return ObjectSource(&doc.objects).GetDecodedStream(ImportedEntry(doc, "Metadata"));
}

std::string WithoutOtherClaims(std::string packet, const FileClaims& claims) {
    if (claims.ConformanceLevel < 0) packet = RemoveXmpSchema(std::move(packet), kPdfASchema);
    // PDF/X identification stays while PDF/VT is claimed, because AssemblePacket writes a PDF/X
    // block for PDF/VT as well.
    if (claims.PdfXVersion.empty() && claims.PdfVTVersion.empty())
        packet = RemoveXmpSchema(std::move(packet), kPdfXSchema);
    if (claims.PdfVTVersion.empty()) packet = RemoveXmpSchema(std::move(packet), kPdfVTSchema);
    return claims.PdfUAClaim ? packet : RemoveXmpSchema(std::move(packet), kPdfUASchema);
}

std::string UuidOf(const std::string& bytes) {
    std::string text;
    for (size_t i = 0; i < bytes.size(); ++i) {
        // Hyphens before bytes 4, 6, 8 and 10 give the usual 8-4-4-4-12 grouping, 36 characters
        // for 16 bytes.
        if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
        // The cast keeps bytes from 0x80 up from turning negative where char is signed.
        AppendHex(text, static_cast<uint8_t>(bytes[i]), 2);
    }
    return text;
}

std::u16string TitleFromPath(const std::string& path) {
    // Cuts at the last dot only: "report.v2.pdf" gives "report.v2". Without a dot rfind gives npos
    // and the whole name stays; ".pdf" leaves nothing and becomes "Untitled".
    const std::string name = base::FileName(path), stem = name.substr(0, name.rfind('.'));
    return stem.empty() ? u"Untitled" : base::DecodeUtf8(stem);
}

bool IsEarlyPdfX(std::u16string_view version) {
    return version.starts_with(u"PDF/X-1") || version.starts_with(u"PDF/X-3");
}

// Adds the blocks that a packet lacks; the first one begins the packet when there is none.
struct Packet {
    std::string text;

    void Identify(const XmpSchema& schema, const std::string& block) {
        // A new packet already holds the block, so the call below finds its prefix and adds
        // nothing. This works only if the block contains the schema's prefix.
        if (text.empty()) text = XmpPacketFrame(block + BuildProducerBlock());
        AddUnlessThere(schema.prefix, block);
    }
    void AddUnlessThere(std::string_view sign, const std::string& block) {
        // A plain text search: the sign counts as present wherever it occurs, and what the packet
        // already says is kept, not updated.
        if (text.find(sign) == text.npos) text = InsertXmpBlock(std::move(text), block);
    }
};

void IdentifyPdfA(Packet& packet, int32_t level) {
    // Invoices come first, since IdentificationOf gives part 0 for their levels. A level of -1
    // matches neither branch, so an empty packet stays empty and the file gets no XMP.
    if (const InvoiceProfile* invoice = GetInvoiceProfile(level)) {
        if (packet.text.empty()) packet.text = XmpPacketFrame("");
        packet.AddUnlessThere(kPdfASchema.prefix, BuildInvoiceBlocks(*invoice, "B"));
    } else if (const auto [part, letter] = IdentificationOf(level); part) {
        packet.Identify(kPdfASchema, BuildPdfABlock(part, letter));
    }
}

std::string AssemblePacket(const TTavroPdfDoc& doc, const FileClaims& claims, const std::string& fileId,
                           const std::string& path) {
    Packet packet{WithoutOtherClaims(GivenPacket(doc), claims)};
    const std::u16string title = PdfTextToWide(GetInfoEntry(doc, kInfoTitle));
    // The information entry has precedence over the claim, so that the packet and the information
    // dictionary name the same version.
    const std::u16string version =
        claims.infoPdfXVersion.empty() ? base::DecodeUtf8(claims.PdfXVersion) : PdfTextToWide(claims.infoPdfXVersion);
    const bool isPdfVT = !claims.PdfVTVersion.empty();
    // A version known only from the information dictionary is written just when there is no packet
    // yet.
    if (isPdfVT || !claims.PdfXVersion.empty() || (!version.empty() && packet.text.empty())) {
        // For PDF/X-1 and PDF/X-3 the conformance repeats the version; for later versions it is
        // empty. Without a version the information entry is used.
        const std::u16string conformance = version.empty()        ? PdfTextToWide(claims.infoPdfXConformance)
                                           : IsEarlyPdfX(version) ? version
                                                                  : u"";
        packet.Identify(kPdfXSchema, BuildPdfXBlock(version, conformance));
    }
    if (isPdfVT) packet.Identify(kPdfVTSchema, BuildPdfVTBlock(base::DecodeUtf8(claims.PdfVTVersion)));
    if (claims.PdfUAClaim) {
        packet.Identify(kPdfUASchema, BuildPdfUABlock());
        if (!title.empty()) packet.AddUnlessThere("<dc:title", BuildDublinCoreXmp(title));
    }
    if (isPdfVT || !version.empty()) {
        const std::string trapped = doc.catalog->trapped.value_or(false) ? "True" : "False";
        packet.AddUnlessThere(":CreateDate", BuildXmpBasicBlock(FormatIsoDateNow(), UuidOf(fileId), trapped));
        packet.AddUnlessThere("<dc:title", BuildDublinCoreXmp(title.empty() ? TitleFromPath(path) : title));
    }
    IdentifyPdfA(packet, claims.ConformanceLevel);
    return packet.text;
}

}  // namespace

bool FileClaims::ForbidsTransparencyGroups() const {
    // False for invoice levels and for a withheld claim too, as both have part 0.
    return IdentificationOf(ConformanceLevel).part == 1;
}

FileClaims ClaimsForFile(TTavroPdfDoc& doc, const std::string& fileId, const std::string& path, bool isExcerpt) {
    FileClaims claims;
    if (isExcerpt) return claims;
    // Copies only the base part, so that a withheld claim changes this file and not the document.
    static_cast<ConformanceRecords&>(claims) = *doc.conformance;
    // Must come before all that follows: the packet, the output intent and the parts are chosen by
    // the claims that remain.
    if (claims.HasConformanceClaim() && !ConformImportedContent(doc)) WithholdConformanceClaim(doc, claims);

    claims.infoPdfXVersion = GetInfoEntry(doc, kInfoPdfXVersion);
    claims.infoPdfXConformance = GetInfoEntry(doc, kInfoPdfXConformance);
    if (claims.infoPdfXVersion.empty() && IsEarlyPdfX(base::DecodeUtf8(claims.PdfXVersion))) {
        // Both entries take the version string, but only where the document has no version entry
        // of its own.
        claims.infoPdfXVersion = claims.infoPdfXConformance = claims.PdfXVersion;
    }
    // The /OutputIntents of an opened file say what its colours were made for.
    const bool hasIntent = !claims.OutputIntents.empty() || AsArray(ImportedEntry(doc, "OutputIntents"));
    // HasPdfXVersion also counts the information entry, so this has to follow the lines that fill
    // it. A claim of PDF/UA or PDF/VT alone adds no profile.
    if (!hasIntent && (claims.ConformanceLevel >= 0 || claims.HasPdfXVersion())) {
        AddOutputIntentProfile(claims, SrgbProfile(), 3, kSrgbCondition);
    }
    claims.xmp = AssemblePacket(doc, claims, fileId, path);
    claims.parts = doc.authoring->parts;
    if (!claims.PdfVTVersion.empty() && SetDocumentPartRoot(claims.parts, {"Document", "Record"}, 0)) {
        // One part covers the whole document, with page positions from 0: ten pages give 0 to 9.
        // It goes into this file's copy of the parts.
        AddDocumentPart(claims.parts, 0, 0, doc.PageCount() - 1, {});
    }
    return claims;
}

}  // namespace tavro
