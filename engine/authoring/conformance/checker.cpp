/*
 * Tests whether content taken from opened PDF files allows the document's conformance claim. One
 * way examines the whole import source, catalog first and then pages, and records findings; the
 * other goes through the document's own pages and stops at the first that fails. Both leave their
 * verdict in the conformance records of the document, where ConformImportedContent picks it up
 * when a claim has to be decided. Both share the small tests on page resources, which look at
 * dictionaries and change nothing.
 */
#include "engine/authoring/conformance/checker.h"

#include <algorithm>
#include <array>
#include <vector>

#include "engine/authoring/conformance/claims.h"
#include "engine/content/operators/content_ops.h"
#include "engine/document/pages/page_content.h"
#include "engine/document/records/font_records.h"
#include "engine/document/source/import_source.h"

namespace tavro {
namespace {

// What the findings say, by FindingCode, from 1.
constexpr const char* kFindingTexts[] = {"Encryption is forbidden by PDF/A",
                                         "Missing catalog /Metadata (XMP) stream",
                                         "Missing PDF/A /OutputIntents",
                                         "Missing trailer /ID",
                                         "JavaScript actions are forbidden by PDF/A",
                                         "Embedded files are forbidden by PDF/A-1",
                                         "Transparency is forbidden by PDF/A-1",
                                         "Non-embedded font: ",
                                         "LZWDecode is forbidden by PDF/A"};

void AddConformanceFinding(TTavroPdfDoc& doc, FindingCode code, const std::string& detail = {}) {
    // Codes count from 1 and the texts from 0, so a new code needs its text at the matching place.
    // The detail is appended as it is; the font finding, whose text ends in a colon, gets the
    // font's name this way.
    doc.conformance->ConformanceFindings.push_back({code, kFindingTexts[code - 1] + detail});
}

// The rules of PDF/A-1 hold for all that is no later part of PDF/A.
bool HasRulesOfPart1(int32_t mode) {
    // Invoice levels must be excluded by range, because IdentificationOf gives them part 0 as it
    // does the PDF/X modes. Level 10 thus escapes the rules of part 1, while kPdfX4 (24), also
    // part 0, is held to them.
    return IdentificationOf(mode).part <= 1 && (mode < kFirstInvoiceLevel || mode > kLastInvoiceLevel);
}

// The resources of one page.
struct Resources {
    ObjectSource source;
    IPtr<IPdfDict> dict;

    // Collects the entries of one category that resolve to dictionaries and skips the others; a
    // missing category gives an empty list, so callers need no test of their own.
    std::vector<IPtr<IPdfDict>> Of(const char* category) const {
        std::vector<IPtr<IPdfDict>> found;
        const IPtr<IPdfDict> entries = source.ResolveKeyDict(dict, category);
        for (uint32_t i = 0; entries && i < entries->Count(); ++i) {
            if (const IPtr<IPdfDict> entry = source.ResolveDict(entries->ValueAt(i))) found.push_back(entry);
        }
        return found;
    }
};

bool HasTransparencyInExtGState(const Resources& resources) {
    return std::ranges::any_of(resources.Of("ExtGState"), [&source = resources.source](const IPtr<IPdfDict>& state) {
        const std::string blend = source.NameKey(state, "BM");
        // Absent opacities count as 1, which is opaque. An absent blend mode and "Compatible"
        // count as "Normal", and a soft mask matters unless it is the name "None".
        return source.RealKey(state, "ca", 1) < 1 || source.RealKey(state, "CA", 1) < 1 ||
               (!blend.empty() && blend != "Normal" && blend != "Compatible") ||
               (state->Has("SMask") && source.NameKey(state, "SMask") != "None");
    });
}

bool HasRgbImageXObject(const Resources& resources) {
    return std::ranges::any_of(resources.Of("XObject"), [&source = resources.source](const IPtr<IPdfDict>& object) {
        const std::string space = source.NameKey(object, "ColorSpace");
        return source.NameKey(object, "Subtype") == "Image" && (space == "DeviceRGB" || space == "RGB");
    });
}

bool UsesLzwFilter(const Resources& resources) {
    return std::ranges::any_of(resources.Of("XObject"), [&source = resources.source](const IPtr<IPdfDict>& object) {
        // /Filter may be a single name or an array of them, so both forms are tried.
        const IPtr<IPdfArray> filters = source.ResolveKeyArray(object, "Filter");
        for (uint32_t i = 0; filters && i < filters->Size(); ++i) {
            if (GetNameStr(source.Resolve(filters->Get(i))) == "LZWDecode") return true;
        }
        return source.NameKey(object, "Filter") == "LZWDecode";
    });
}

bool HasEmbeddedFontProgram(const ObjectSource& source, IPtr<IPdfDict> font) {
    const std::string kind = source.NameKey(font, "Subtype");
    if (kind == "Type3") return true;  // its glyphs stand in the font itself
    if (kind == "Type0") {
        const IPtr<IPdfArray> descendants = source.ResolveKeyArray(font, "DescendantFonts");
        // A composite font has no descriptor itself; the one that leads to the font program
        // belongs to its descendant, so the search goes on there.
        font = descendants ? source.ResolveDict(descendants->Get(0)) : nullptr;
    }
    const IPtr<IPdfDict> descriptor = source.ResolveKeyDict(font, "FontDescriptor");
    return std::ranges::any_of(std::array{"FontFile", "FontFile2", "FontFile3"},
                               [&](const char* key) { return bool(source.ResolveKey(descriptor, key)); });
}

bool PaintsInRgb(const std::string& content) {
    // The plain text search catches the colour space where it is named as an operand; the parsed
    // operators then catch rg and RG, which set RGB without naming it.
    if (content.find("/DeviceRGB") != content.npos) return true;
    return std::ranges::any_of(ParseContentOps(content)->ops, [](const PsrOp& op) {
        return op.op == PsrOperator::FillRgb || op.op == PsrOperator::StrokeRgb;
    });
}

void CheckCatalog(TTavroPdfDoc& doc, PdfParserContext& file, int32_t mode, const CheckOptions& options) {
    const ObjectSource source(&file);
    const IPtr<IPdfDict> catalog = file.GetCatalog(), names = source.ResolveKeyDict(catalog, "Names");
    if (file.isEncrypted) AddConformanceFinding(doc, kFindingEncryption);
    if (!source.ResolveKey(catalog, "Metadata")) AddConformanceFinding(doc, kFindingNoMetadata);

    const IPtr<IPdfArray> intents = source.ResolveKeyArray(catalog, "OutputIntents");
    // Only the first intent is looked at, both for the finding and for the observer.
    const IPtr<IPdfDict> intent = intents ? source.ResolveDict(intents->Get(0)) : nullptr;
    if (!intent) AddConformanceFinding(doc, kFindingNoOutputIntent);
    const IPtr<IPdfDict> profile = source.ResolveKeyDict(intent, "DestOutputProfile");
    if (profile && options.OutputIntentObserver) {
        const int64_t components = source.IntKey(profile, "N", 3);
        // Turns the component count into the observer's colour model: 1 becomes 0, 4 becomes 2,
        // and all else becomes 1. A profile without /N counts as 3 components and so as RGB.
        options.OutputIntentObserver(components == 1 ? 0 : components == 4 ? 2 : 1);
    }

    if (!source.ResolveKey(file.GetTrailer(), "ID")) AddConformanceFinding(doc, kFindingNoId);
    if (!options.allowsJavaScript && source.ResolveKey(names, "JavaScript")) {
        AddConformanceFinding(doc, kFindingJavaScript);
    }
    if (HasRulesOfPart1(mode) && source.ResolveKey(names, "EmbeddedFiles")) {
        AddConformanceFinding(doc, kFindingEmbeddedFiles);
    }
}

void CheckPages(TTavroPdfDoc& doc, PdfParserContext& file, int32_t mode, const CheckOptions& options) {
    const ObjectSource source(&file);
    std::vector<Resources> pages;
    for (int32_t i = 0; i < file.GetPageCount(); ++i) {
        pages.push_back({source, source.ResolveKeyDict(file.GetPageDict(i), "Resources")});
    }
    // Transparency and LZW give one finding for the whole file, however many pages have them.
    if (HasRulesOfPart1(mode) && std::ranges::any_of(pages, HasTransparencyInExtGState)) {
        AddConformanceFinding(doc, kFindingTransparency);
    }
    if (std::ranges::any_of(pages, UsesLzwFilter)) AddConformanceFinding(doc, kFindingLzw);
    for (const Resources& page : pages) {
        // Fonts are reported page by page, without merging: one font that lacks its program and is
        // used on three pages adds three findings and calls the observer three times.
        for (const IPtr<IPdfDict>& font : page.Of("Font")) {
            if (HasEmbeddedFontProgram(source, font)) continue;
            const std::string name = source.NameKey(font, "BaseFont");
            AddConformanceFinding(doc, kFindingFont, name);
            if (options.FindingObserver) options.FindingObserver(name);
        }
    }
}

// Fonts that the document has drawn with get their programs when it is saved.
bool IsOwnFont(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& font) {
    // Compares object identity, not names: the font must be the very dictionary held under the
    // record's object number. An imported font with the same name does not pass.
    return std::ranges::any_of(doc.fonts->fonts, [&](const FontRecord& record) {
        return AsDict(doc.objects.Get(static_cast<uint32_t>(record.object))) == font;
    });
}

bool IsPageConformant(const TTavroPdfDoc& doc, const PageContent& page, int32_t mode) {
    // The range from kPdfX1aOf2001 (28) to kPdfX4p (37) also takes in modes 31 to 36, which have
    // no enumerator. kPdfX3of2003 and kPdfX4 lie outside it and are named singly.
    const bool isPdfX = mode == kPdfX3of2003 || mode == kPdfX4 || (mode >= kPdfX1aOf2001 && mode <= kPdfX4p);
    // Only PDF/A-1, PDF/X-1a and PDF/X-3 rule out transparency here. For kPdfX4 the RGB tests
    // remain, and for kPdfVT just the filters and fonts.
    const bool isOpaque =
        IdentificationOf(mode).part == 1 || mode == kPdfX3of2003 || (mode >= kPdfX1aOf2001 && mode <= kPdfX3of2002);
    const Resources resources{page.source, page.resources};
    if (isOpaque && HasTransparencyInExtGState(resources)) return false;
    if (isPdfX && (PaintsInRgb(page.content) || HasRgbImageXObject(resources))) return false;
    return !UsesLzwFilter(resources) && std::ranges::all_of(resources.Of("Font"), [&](const IPtr<IPdfDict>& font) {
        return HasEmbeddedFontProgram(page.source, font) || IsOwnFont(doc, font);
    });
}

bool HasPagesOfOtherFiles(const TTavroPdfDoc& doc) {
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        const SourcePage origin = doc.PageAt(i)->sourcePage;
        // Needs an open import source, as its id is the measure; callers must test for one first.
        if (origin && origin.source != doc.import->current->id) return true;
    }
    return false;
}

}  // namespace

int32_t CheckPdfAConformance(TTavroPdfDoc& doc, int32_t mode, const CheckOptions& options) {
    std::vector<ConformanceFinding>& findings = doc.conformance->ConformanceFindings;
    // Cleared before the test for a source, so that old findings don't outlive the call. Without a
    // source the result is 0 and the earlier verdict stays as it was.
    findings.clear();
    if (!doc.import->current) return 0;
    CheckCatalog(doc, *doc.import->current->parser, mode, options);
    CheckPages(doc, *doc.import->current->parser, mode, options);
    // Findings below kFindingJavaScript don't spoil the verdict. A file that lacks only metadata
    // (2) and /ID (4) returns 2 and still counts as verified, whereas a single font finding (8)
    // makes it false.
    doc.conformance->ImportedContentVerified =
        std::ranges::all_of(findings, [](const auto& finding) { return finding.code < kFindingJavaScript; });
    return static_cast<int32_t>(findings.size());
}

bool VerifyImportedPages(TTavroPdfDoc& doc, int32_t mode) {
    // Scripts and embedded files belong to the catalog and can't be seen from the pages, so they
    // are taken from the findings of the last check. Page findings are ignored here, because the
    // pages are tested anew below.
    bool isVerified = std::ranges::none_of(doc.conformance->ConformanceFindings, [](const auto& finding) {
        return finding.code == kFindingJavaScript || finding.code == kFindingEmbeddedFiles;
    });
    for (int32_t i = 0; i < doc.PageCount() && isVerified; ++i) {
        PageContent page;
        if (doc.PageAt(i)->sourcePage && PageContentOf(doc, i, page)) isVerified = IsPageConformant(doc, page, mode);
    }
    return doc.conformance->ImportedContentVerified = isVerified;
}

bool ConformImportedContent(TTavroPdfDoc& doc) {
    // A reference to the live records, not a copy: the verdict read after CheckPdfAConformance is
    // the one that call has just written.
    const ConformanceRecords& records = *doc.conformance;
    if (!records.HasImportedContent || records.ImportedContentVerified) return true;
    const int32_t mode = GetConformanceMode(records);
    if (doc.import->current) {
        CheckPdfAConformance(doc, mode);
        // A failed check of the open source is final. A passed one is enough only if no page comes
        // from another file; otherwise the pages are tested too, and that result replaces the
        // verdict.
        if (!records.ImportedContentVerified || !HasPagesOfOtherFiles(doc)) return records.ImportedContentVerified;
    }
    return VerifyImportedPages(doc, mode);
}

}  // namespace tavro
