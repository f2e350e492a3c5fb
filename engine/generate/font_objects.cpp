#include "engine/generate/font_objects.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "engine/document/new_objects.h"
#include "engine/document/records/output_records.h"
#include "engine/document/values/values.h"
#include "engine/fonts/cff/cff_subset.h"
#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/sfnt/truetype_subset.h"
#include "engine/fonts/system/system_font_lookup.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/to_unicode_programs.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

template <class Numbers>
IPtr<IPdfArray> IntArray(const Numbers& numbers) {
    const IPtr<IPdfArray> array = NewPdfArray();
    for (const auto number : numbers) array->Append(NewPdfInt(number));
    return array;
}

// A length of a font program in thousandths of the font's size.
int64_t Scaled(const TrueTypeFontInfo& info, double units) {
    return std::lround(1000 * units / (info.unitsPerEm ? info.unitsPerEm : 1000));
}

IPtr<IPdfDict> FontDictionary(const char* subtype, const std::string& name) {
    const IPtr<IPdfDict> font = NewPdfDict();
    font->Set("Type", NewPdfName("Font"));
    font->Set("Subtype", NewPdfName(subtype));
    font->Set("BaseFont", NewPdfName(name));
    return font;
}

struct DescriptorMetrics {
    std::array<int64_t, 4> box;
    int64_t ascent, descent, capHeight, italicAngle;
};

DescriptorMetrics MetricsOf(const TrueTypeFontInfo& info) {
    const int64_t ascent = Scaled(info, info.ascender), descent = Scaled(info, info.descender);
    return {{0, descent, Scaled(info, info.advanceWidthMax), ascent},
            ascent,
            descent,
            info.capHeight ? Scaled(info, info.capHeight) : ascent,
            std::lround(info.italicAngle)};
}

IPtr<IPdfDict> Descriptor(const std::string& name, uint32_t flags, const DescriptorMetrics& metrics) {
    const IPtr<IPdfDict> descriptor = NewPdfDict();
    descriptor->Set("Type", NewPdfName("FontDescriptor"));
    descriptor->Set("FontName", NewPdfName(name));
    descriptor->Set("Flags", NewPdfInt(flags));
    descriptor->Set("FontBBox", IntArray(metrics.box));
    descriptor->Set("ItalicAngle", NewPdfInt(metrics.italicAngle));
    descriptor->Set("Ascent", NewPdfInt(metrics.ascent));
    descriptor->Set("Descent", NewPdfInt(metrics.descent));
    descriptor->Set("CapHeight", NewPdfInt(metrics.capHeight));
    descriptor->Set("StemV", NewPdfInt(80));
    return descriptor;
}

std::vector<uint16_t> GlyphsOf(const TTavroPdfDoc& doc, const FontRecord& font) {
    const TrueTypeFontInfo& program = doc.fonts->programs[static_cast<size_t>(font.programIndex)];
    std::vector<uint16_t> glyphs;
    for (uint16_t glyph = 0; glyph < program.numGlyphs; ++glyph) {
        if (font.usedGlyphs.contains(program.CidOfGlyph(glyph))) glyphs.push_back(glyph);
    }
    return glyphs;
}

// "first [w w ...]" for each run of CIDs; of all glyphs when none are named. For vertical writing each glyph has its
// advance, and the point by which it hangs on the line.
IPtr<IPdfArray> CidWidths(const TrueTypeFontInfo& info, std::vector<uint16_t> glyphs, bool vertical) {
    if (glyphs.empty()) {
        glyphs.resize(info.numGlyphs);
        std::iota(glyphs.begin(), glyphs.end(), uint16_t{0});
    }
    const IPtr<IPdfArray> widths = NewPdfArray();
    IPtr<IPdfArray> run;
    int32_t next = -1;
    for (const uint16_t glyph : glyphs) {
        const int32_t cid = info.CidOfGlyph(glyph);
        if (std::exchange(next, cid + 1) != cid) {
            widths->Append(NewPdfInt(cid));
            widths->Append(run = NewPdfArray());
        }
        const int64_t width = Scaled(info, info.AdvanceForGlyph(glyph));
        if (vertical) run->Append(NewPdfInt(-Scaled(info, info.AdvanceOrEm(glyph))));
        run->Append(NewPdfInt(vertical ? width / 2 : width));
        if (vertical) run->Append(NewPdfInt(Scaled(info, info.ascender)));
    }
    return widths;
}

// The part of a program that some glyphs need; an empty one says to take it whole.
struct ProgramSubset {
    std::string data;
    std::vector<uint16_t> newGlyphs;  // by old glyph; empty when they kept their places
};

ProgramSubset Subset(const TrueTypeFontInfo& info, const std::vector<uint16_t>& glyphs) {
    ProgramSubset subset;
    if (glyphs.empty()) return subset;
    const std::string_view file = info.fontData;
    if (info.isCff) {
        const std::string_view cff = file.substr(std::min<size_t>(info.cffOffset, file.size()), info.cffLength);
        for (const auto cut : {SubsetCidCff, SubsetCidCff2, SubsetCff}) {
            if (subset.data.empty()) subset.data = cut(cff, glyphs);
        }
    } else {
        subset.data = SubsetTrueTypeRenumbered(file, glyphs, subset.newGlyphs);
        if (subset.data.empty()) subset.data = SubsetTrueType(file, glyphs);
    }
    return subset;
}

// The glyph of each CID.
IPtr<IPdfStreamObj> GlyphMap(std::span<const uint16_t> glyphs, int32_t compression) {
    std::string data;
    for (const uint16_t glyph : glyphs) data += {static_cast<char>(glyph >> 8), static_cast<char>(glyph)};
    return NewDataStream(data, compression);
}

// The font file stream: the subset, or the whole program when there is none.
IPtr<IPdfStreamObj> ProgramStream(const TrueTypeFontInfo& info, const std::string& subset, int32_t compression) {
    const std::string& data = subset.empty() ? info.fontData : subset;
    const IPtr<IPdfStreamObj> stream = NewDataStream(data, compression);
    if (info.isCff) stream->Set("Subtype", NewPdfName(subset.empty() ? "OpenType" : "CIDFontType0C"));
    if (!info.isCff) stream->Set("Length1", NewPdfInt(static_cast<int64_t>(data.size())));
    return stream;
}

// The six objects of a composite font, which take numbers in a row. In the document they have the whole program and
// nothing is compressed; a saved file gets what its text needs.
class CompositeFont {
  public:
    static constexpr int32_t kPartCount = 6;

    CompositeFont(const TTavroPdfDoc& doc, const FontRecord& record, bool isForFile, ObjectChanges& objects)
        : doc_(doc),
          record_(record),
          isForFile_(isForFile),
          compression_(isForFile ? doc.output->compression : 0),
          objects_(objects),
          name_(record.fontName) {}

    void Build() { record_.HasProgram() ? BuildIdentityFont() : BuildCMapFont(); }

    // Loaded fonts are cached by their dictionaries, so a new /ToUnicode needs a new font dictionary.
    void RenewToUnicode() {
        const IPtr<IPdfDict> font = CopyOfDict(AsDict(doc_.objects.Get(static_cast<uint32_t>(record_.object))));
        font->Set("ToUnicode",
                  Store(kToUnicode, NewDataStream(WriteIdentityToUnicodeCMap(record_.usedGlyphs), compression_)));
        Store(kFont, font);
    }

  private:
    enum Part : int32_t { kFont, kDescendant, kDescriptor, kProgram, kToUnicode, kGlyphMap };

    IPtr<IPdfObj> Store(Part part, const IPtr<IPdfObj>& object) {
        objects_[record_.object + part] = object;
        return NewPdfRef(record_.object + part, 0);
    }

    // Gives the descendant font.
    IPtr<IPdfDict> StoreFrame(const std::string& baseFont, const std::string& encoding, const char* kind,
                              const CMap* cmap, const std::string& toUnicode, const IPtr<IPdfDict>& descriptor) {
        const IPtr<IPdfDict> font = FontDictionary("Type0", baseFont), descendant = FontDictionary(kind, name_);
        const IPtr<IPdfDict> system = NewPdfDict();
        system->Set("Registry", NewPdfLitStr(cmap ? cmap->registry : "Adobe"));
        system->Set("Ordering", NewPdfLitStr(cmap ? cmap->ordering : "Identity"));
        system->Set("Supplement", NewPdfInt(cmap ? cmap->supplement : 0));
        descendant->Set("CIDSystemInfo", system);
        descendant->Set("FontDescriptor", Store(kDescriptor, descriptor));
        descendant->Set("DW", NewPdfInt(1000));
        const IPtr<IPdfArray> descendants = NewPdfArray();
        descendants->Append(Store(kDescendant, descendant));
        font->Set("Encoding", NewPdfName(encoding));
        font->Set("DescendantFonts", descendants);
        if (!toUnicode.empty()) font->Set("ToUnicode", Store(kToUnicode, NewDataStream(toUnicode, compression_)));
        Store(kFont, font);
        return descendant;
    }

    // Text is written with the CIDs of the whole program.
    void BuildIdentityFont() {
        const TrueTypeFontInfo& info = doc_.fonts->programs[static_cast<size_t>(record_.programIndex)];
        const std::vector<uint16_t> glyphs = isForFile_ ? GlyphsOf(doc_, record_) : std::vector<uint16_t>();
        ProgramSubset subset = Subset(info, glyphs);
        if (!subset.data.empty()) name_ = MakeSubsetTag(glyphs) + "+" + name_;
        const IPtr<IPdfDict> descriptor = Descriptor(name_, DescriptorFlags(record_.fontName, &info), MetricsOf(info));
        descriptor->Set(info.isCff ? "FontFile3" : "FontFile2",
                        Store(kProgram, ProgramStream(info, subset.data, compression_)));
        const IPtr<IPdfDict> descendant = StoreFrame(
            name_, record_.vertical ? "Identity-V" : "Identity-H", info.isCff ? "CIDFontType0" : "CIDFontType2",
            nullptr, isForFile_ ? WriteIdentityToUnicodeCMap(record_.usedGlyphs) : "", descriptor);
        if (!info.isCff) descendant->Set("CIDToGIDMap", NewPdfName("Identity"));
        if (!subset.newGlyphs.empty()) {
            subset.newGlyphs.resize(size_t{glyphs.back()} + 1);
            descendant->Set("CIDToGIDMap", Store(kGlyphMap, GlyphMap(subset.newGlyphs, compression_)));
        }
        descendant->Set("W", CidWidths(info, glyphs, false));
        if (!record_.vertical) return;
        descendant->Set("DW2", IntArray(std::array<int64_t, 2>{Scaled(info, info.ascender), -1000}));
        descendant->Set("W2", CidWidths(info, glyphs, true));
    }

    void BuildCMapFont() {
        constexpr uint32_t kSymbolic = 4;
        const CMapFontRecord& font = doc_.fonts->cmapFonts[static_cast<size_t>(record_.cmapIndex)];
        const TrueTypeFontInfo* info =
            font.programIndex < 0 ? nullptr : &doc_.fonts->programs[static_cast<size_t>(font.programIndex)];
        std::map<int32_t, uint16_t> glyphOfCid;
        for (const uint32_t code : font.usedCodes) {
            size_t start = 0;
            const char32_t character = base::NextCodePoint(TextOfCode(font, code), start);
            glyphOfCid.try_emplace(font.cmap->CodeToCid(code), info ? info->GlyphForCharacter(character) : 0);
        }
        const IPtr<IPdfArray> widths = NewPdfArray();
        std::vector<uint16_t> glyphMap(1);
        for (const auto& [cid, glyph] : glyphOfCid) {
            widths->Append(NewPdfInt(cid));
            widths->Append(IntArray(std::array{glyph ? Scaled(*info, info->AdvanceForGlyph(glyph)) : 1000}));
            glyphMap.resize(static_cast<size_t>(cid) + 1);
            glyphMap.back() = glyph;
        }
        const IPtr<IPdfObj> program = info && record_.embed ? StoreCMapProgram(*info, glyphMap) : nullptr;
        const IPtr<IPdfDict> descriptor = Descriptor(
            name_, kSymbolic, program ? MetricsOf(*info) : DescriptorMetrics{{0, -200, 1000, 900}, 900, -200, 700, 0});
        if (program) descriptor->Set("FontFile2", program);
        const IPtr<IPdfDict> descendant = StoreFrame(name_ + "-" + font.cmapName, font.cmapName, "CIDFontType2",
                                                     font.cmap.get(), WriteToUnicodeCMap(font), descriptor);
        if (widths->Size()) descendant->Set("W", widths);
        descendant->Set("CIDToGIDMap",
                        program ? Store(kGlyphMap, GlyphMap(glyphMap, compression_)) : NewPdfName("Identity"));
    }

    IPtr<IPdfObj> StoreCMapProgram(const TrueTypeFontInfo& info, const std::vector<uint16_t>& glyphMap) {
        if (!isForFile_) {
            const IPtr<IPdfObj> stored = doc_.objects.Get(static_cast<uint32_t>(record_.object + kProgram));
            return Store(kProgram, AsStream(stored) ? stored : IPtr<IPdfObj>(ProgramStream(info, {}, 0)));
        }
        const std::set<uint16_t> used(glyphMap.begin(), glyphMap.end());
        const std::vector<uint16_t> glyphs(used.begin(), used.end());
        const std::string subset = SubsetTrueType(info.fontData, glyphs);
        if (!subset.empty()) name_ = MakeSubsetTag(glyphs) + "+" + name_;
        return Store(kProgram, ProgramStream(info, subset, compression_));
    }

    const TTavroPdfDoc& doc_;
    const FontRecord& record_;
    const bool isForFile_;
    const int32_t compression_;
    ObjectChanges& objects_;
    std::string name_;
};

void StoreCompositeFont(TTavroPdfDoc& doc, const FontRecord& record) {
    ObjectChanges parts;
    CompositeFont(doc, record, false, parts).Build();
    for (const auto& [number, part] : parts) doc.objects.Store(static_cast<uint32_t>(number), part);
}

// The objects of a CMap font know only the codes that are in use.
void MarkCodesUsed(TTavroPdfDoc& doc, const FontRecord& record, const TextPiece& piece) {
    std::string codes;
    for (const TextPiece::Glyph& glyph : piece.glyphs) codes += glyph.cmapCode;
    CMapFontRecord& font = doc.fonts->cmapFonts[static_cast<size_t>(record.cmapIndex)];
    const size_t known = font.usedCodes.size();
    for (const uint32_t code : font.cmap->SplitCodeValues(codes)) {
        if (font.cmap->CodeToCid(code) >= 0) font.usedCodes.insert(code);
    }
    if (record.object && font.usedCodes.size() != known) StoreCompositeFont(doc, record);
}

// Notes the glyphs that a piece has drawn. Until the document is saved, a glyph reads as the program's character map
// has it. That has joined letters and ligatures as presentation forms or not at all, so with them the font needs its
// /ToUnicode at once, and from then on for all glyphs.
void MarkCidsUsed(TTavroPdfDoc& doc, FontRecord& record, const TextPiece& piece) {
    const TrueTypeFontInfo& program = doc.fonts->programs[static_cast<size_t>(record.programIndex)];
    const bool hasToUnicode =
        AsDict(doc.objects.Get(static_cast<uint32_t>(FontObject(doc, piece.font))))->Has("ToUnicode");
    bool isStale = false;
    for (const TextPiece::Glyph& glyph : piece.glyphs) {
        if (!record.usedGlyphs.try_emplace(glyph.code, glyph.text).second || glyph.text.empty()) continue;
        size_t end = 0;
        const uint16_t plain = program.GlyphForCharacter(base::NextCodePoint(glyph.text, end));
        isStale |= hasToUnicode || end < glyph.text.size() || program.CidOfGlyph(plain) != glyph.code;
    }
    if (!isStale) return;
    ObjectChanges parts;
    CompositeFont(doc, record, false, parts).RenewToUnicode();
    for (const auto& [number, part] : parts) doc.objects.Store(static_cast<uint32_t>(number), part);
}

IPtr<IPdfDict> EmbeddedType1Font(TTavroPdfDoc& doc, const std::string& name, uint32_t flags,
                                 const Type1FontInfo& info) {
    const IPtr<IPdfDict> descriptor =
        Descriptor(name, flags,
                   {{info.fontBBox[0], info.fontBBox[1], info.fontBBox[2], info.fontBBox[3]},
                    info.ascent,
                    info.descent,
                    info.capHeight,
                    info.italicAngle});
    const Type1Segments& segments = info.segments;
    const IPtr<IPdfStreamObj> program = NewPdfStreamObj();
    program->Set("Length1", NewPdfInt(segments.length1));
    program->Set("Length2", NewPdfInt(segments.length2));
    program->Set("Length3", NewPdfInt(segments.length3));
    program->SetData(segments.program.data(), segments.program.size());
    descriptor->Set("FontFile", AddIndirectObject(doc, program));

    const IPtr<IPdfArray> widths = NewPdfArray(), names = NewPdfArray();
    names->Append(NewPdfInt(0));
    for (size_t code = 0; code < 256; ++code) {
        widths->Append(NewPdfInt(std::max(info.widths[code], 0)));
        names->Append(NewPdfName(info.encoding[code].empty() ? ".notdef" : info.encoding[code]));
    }
    const IPtr<IPdfDict> encoding = NewPdfDict();
    encoding->Set("Type", NewPdfName("Encoding"));
    encoding->Set("Differences", names);
    const IPtr<IPdfDict> font = FontDictionary("Type1", name);
    font->Set("FirstChar", NewPdfInt(0));
    font->Set("LastChar", NewPdfInt(255));
    font->Set("Widths", widths);
    font->Set("FontDescriptor", AddIndirectObject(doc, descriptor));
    font->Set("Encoding", encoding);
    return font;
}

IPtr<IPdfDict> PlainStandardFont(const FontRecord& record) {
    const IPtr<IPdfDict> font = FontDictionary("Type1", record.fontName), encoding = NewPdfDict();
    const bool hasOwnCodes = record.fontName == "Symbol" || record.fontName == "ZapfDingbats";
    if (!hasOwnCodes) font->Set("Encoding", NewPdfName("WinAnsiEncoding"));
    if (record.glyphNames.empty()) return font;
    const IPtr<IPdfArray> differences = NewPdfArray();
    int next = -1;
    for (const auto& [code, name] : record.glyphNames) {
        if (std::exchange(next, code + 1) != code) differences->Append(NewPdfInt(code));
        differences->Append(NewPdfName(name));
    }
    encoding->Set("Type", NewPdfName("Encoding"));
    if (!hasOwnCodes) encoding->Set("BaseEncoding", font->Get("Encoding"));
    encoding->Set("Differences", differences);
    font->Set("Encoding", encoding);
    return font;
}

std::string_view StandardFontFileName(std::string_view name) {
    constexpr std::pair<std::string_view, std::string_view> kFiles[] = {{"Helvetica", "arial.ttf"},
                                                                        {"Helvetica-Bold", "arialbd.ttf"},
                                                                        {"Helvetica-Oblique", "ariali.ttf"},
                                                                        {"Helvetica-BoldOblique", "arialbi.ttf"},
                                                                        {"Times-Roman", "times.ttf"},
                                                                        {"Times-Bold", "timesbd.ttf"},
                                                                        {"Times-Italic", "timesi.ttf"},
                                                                        {"Times-BoldItalic", "timesbi.ttf"},
                                                                        {"Courier", "cour.ttf"},
                                                                        {"Courier-Bold", "courbd.ttf"},
                                                                        {"Courier-Oblique", "couri.ttf"},
                                                                        {"Courier-BoldOblique", "courbi.ttf"},
                                                                        {"Symbol", "symbol.ttf"}};
    for (const auto& [font, file] : kFiles) {
        if (font == name) return file;
    }
    return {};
}

}  // namespace

int32_t FontObject(TTavroPdfDoc& doc, int32_t index) {
    FontRecord& record = doc.fonts->fonts[static_cast<size_t>(index)];
    if (record.object) return record.object;
    if (record.IsStandard()) return record.object = RefObjNum(AddIndirectObject(doc, PlainStandardFont(record)));
    if (record.type1Index >= 0) {
        const Type1FontInfo& info = doc.fonts->type1Fonts[static_cast<size_t>(record.type1Index)];
        const uint32_t flags = DescriptorFlags(record.fontName, nullptr);
        return record.object = RefObjNum(AddIndirectObject(doc, EmbeddedType1Font(doc, record.fontName, flags, info)));
    }
    record.object = RefObjNum(AddIndirectObject(doc, NewPdfNull()));
    for (int32_t part = 1; part < CompositeFont::kPartCount; ++part) AddIndirectObject(doc, NewPdfNull());
    StoreCompositeFont(doc, record);
    return record.object;
}

void MarkGlyphsUsed(TTavroPdfDoc& doc, const TextPiece& piece) {
    FontRecord& record = doc.fonts->fonts[static_cast<size_t>(piece.font)];
    if (record.HasProgram()) {
        MarkCidsUsed(doc, record, piece);
    } else if (record.cmapIndex >= 0) {
        MarkCodesUsed(doc, record, piece);
    }
}

void SubsetFonts(const TTavroPdfDoc& doc, ObjectChanges& changes) {
    for (const FontRecord& record : doc.fonts->fonts) {
        const bool isUsed = record.cmapIndex >= 0 || (record.HasProgram() && !record.usedGlyphs.empty());
        if (record.object && isUsed) CompositeFont(doc, record, true, changes).Build();
    }
}

bool IsPlainStandardFont(const ObjectSource& from, const IPtr<IPdfDict>& font) {
    const bool hasUsualCodes = from.NameKey(font, "BaseFont") == "Symbol"
                                   ? !font->Has("Encoding")
                                   : from.NameKey(font, "Encoding") == "WinAnsiEncoding";
    return hasUsualCodes && from.NameKey(font, "Subtype") == "Type1" && !font->Has("FontDescriptor");
}

IPtr<IPdfDict> TrueTypeSubstitute(const std::string& standardName, int32_t compression,
                                  const std::function<IPtr<IPdfObj>(const IPtr<IPdfObj>&)>& addObject) {
    constexpr uint32_t kFirstCode = 32, kLastCode = 255;
    const std::string_view file = StandardFontFileName(standardName);
    TrueTypeFontInfo info;
    if (file.empty() || !ParseTrueTypeFont(ReadWindowsFontFile(file), info) || info.isCff) return nullptr;
    const bool isSymbolic = standardName == "Symbol";
    std::vector<uint16_t> glyphs;
    const IPtr<IPdfArray> widths = NewPdfArray();
    for (uint32_t code = kFirstCode; code <= kLastCode; ++code) {
        const char32_t character =
            isSymbolic ? code : GlyphNameToUnicode(NamesOfEncoding(NamedEncoding::WinAnsi)[code]);
        const uint16_t glyph = character ? info.GlyphForCharacter(character) : uint16_t{0};
        widths->Append(NewPdfInt(glyph ? Scaled(info, info.AdvanceForGlyph(glyph)) : 0));
        if (glyph) glyphs.push_back(glyph);
    }
    const std::string subset = SubsetTrueType(info.fontData, glyphs);
    std::string name = info.postScriptName.empty() ? standardName : base::EncodeUtf8(info.postScriptName);
    if (!subset.empty()) name = MakeSubsetTag(glyphs) + "+" + name;
    const IPtr<IPdfDict> descriptor = Descriptor(name, DescriptorFlags(standardName, &info), MetricsOf(info));
    descriptor->Set("FontFile2", addObject(ProgramStream(info, subset, compression)));

    const IPtr<IPdfDict> font = FontDictionary("TrueType", name);
    font->Set("FirstChar", NewPdfInt(kFirstCode));
    font->Set("LastChar", NewPdfInt(kLastCode));
    font->Set("Widths", widths);
    if (!isSymbolic) font->Set("Encoding", NewPdfName("WinAnsiEncoding"));
    font->Set("FontDescriptor", addObject(descriptor));
    return font;
}

}  // namespace tavro
