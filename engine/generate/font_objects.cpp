#include "engine/generate/font_objects.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "engine/cos/filters.h"
#include "engine/cos/number_format.h"
#include "engine/fonts/cff/cff_subset.h"
#include "engine/fonts/sfnt/truetype_subset.h"
#include "engine/generate/document_fonts.h"

namespace tavro {
namespace {

IPtr<IPdfObj> Append(TTavroPdfDoc& doc, const IPtr<IPdfObj>& object) {
    return NewPdfRef(static_cast<int32_t>(doc.objects.Append(object)), 0);
}

template <class Numbers>
IPtr<IPdfArray> IntArray(const Numbers& numbers) {
    const IPtr<IPdfArray> array = NewPdfArray();
    for (const auto number : numbers) array->Append(NewPdfInt(number));
    return array;
}

std::string HexUnits(const std::u16string& units) {
    std::string text;
    for (const char16_t unit : units) AppendHex(text, unit, 4);
    return text;
}

IPtr<IPdfDict> FontDictionary(const char* subtype, const std::string& name) {
    const IPtr<IPdfDict> font = NewPdfDict();
    font->Set("Type", NewPdfName("Font"));
    font->Set("Subtype", NewPdfName(subtype));
    font->Set("BaseFont", NewPdfName(name));
    return font;
}

// What the glyphs mean, for whoever searches or copies the text.
IPtr<IPdfStreamObj> GlyphTexts(const std::map<uint16_t, std::u16string>& glyphs) {
    constexpr size_t kMostInBlock = 100;
    std::string text =
        "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
        "/CIDSystemInfo <</Registry (Adobe) /Ordering (UCS) /Supplement 0>> def\n"
        "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
        "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";
    size_t left = glyphs.size(), inBlock = 0;
    for (const auto& [glyph, shown] : glyphs) {
        if (inBlock == 0) {
            inBlock = std::min(left, kMostInBlock);
            text += std::to_string(inBlock) + " beginbfchar\n";
        }
        text += "<" + HexUnits({static_cast<char16_t>(glyph)}) + "> <" + HexUnits(shown) + ">\n";
        --left;
        if (--inBlock == 0) text += "endbfchar\n";
    }
    text += "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    stream->SetData(text.data(), text.size());
    return stream;
}

struct DescriptorMetrics {
    std::array<int64_t, 4> box;
    int64_t ascent, descent, capHeight, italicAngle;
};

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
    const TrueTypeFontInfo& program = doc.fonts.programs[static_cast<size_t>(font.programIndex)];
    std::vector<uint16_t> glyphs;
    for (uint16_t glyph = 0; glyph < program.numGlyphs; ++glyph) {
        if (font.usedGlyphs.contains(program.CidOfGlyph(glyph))) glyphs.push_back(glyph);
    }
    return glyphs;
}

// "first [w w ...]" for each run of CIDs; of all glyphs when none are named.
IPtr<IPdfArray> CidWidths(const TrueTypeFontInfo& info, std::vector<uint16_t> glyphs) {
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
        run->Append(NewPdfInt(std::lround(1000.0 * info.AdvanceForGlyph(glyph) / info.unitsPerEm)));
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

void SetCompressed(const IPtr<IPdfStreamObj>& stream, const std::string& data) {
    const std::string compressed = DeflateBuffer(data, 6);
    stream->Set("Filter", NewPdfName("FlateDecode"));
    stream->SetData(compressed.data(), compressed.size());
}

// Text is written with the glyphs of the whole program: says where they are now.
IPtr<IPdfStreamObj> GlyphMap(const std::vector<uint16_t>& newGlyphs, uint16_t lastUsed) {
    std::string data;
    for (size_t glyph = 0; glyph <= lastUsed; ++glyph) {
        const uint16_t now = glyph < newGlyphs.size() ? newGlyphs[glyph] : uint16_t{0};
        data += {static_cast<char>(now >> 8), static_cast<char>(now)};
    }
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    SetCompressed(stream, data);
    return stream;
}

IPtr<IPdfStreamObj> ProgramStream(const TrueTypeFontInfo& info, const std::string& subset) {
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    const std::string& data = subset.empty() ? info.fontData : subset;
    if (info.isCff) stream->Set("Subtype", NewPdfName(subset.empty() ? "OpenType" : "CIDFontType0C"));
    if (!info.isCff) stream->Set("Length1", NewPdfInt(static_cast<int64_t>(data.size())));
    if (subset.empty()) {  // nothing is won by compressing what will be replaced
        stream->SetData(data.data(), data.size());
        return stream;
    }
    SetCompressed(stream, data);
    return stream;
}

// A program's font takes six object numbers in a row. Text in it is written as CIDs.
enum ProgramFontPart : int32_t { kFont, kDescendant, kDescriptor, kProgram, kToUnicode, kGlyphMap, kProgramFontParts };

// With the whole program, or with what `glyphs` need of it.
void BuildProgramFont(const TTavroPdfDoc& doc, const FontRecord& record, uint32_t flags,
                      const std::vector<uint16_t>& glyphs, ObjectChanges& objects) {
    const TrueTypeFontInfo& info = doc.fonts.programs[static_cast<size_t>(record.programIndex)];
    const int64_t em = info.unitsPerEm ? info.unitsPerEm : 1000;
    const auto scaled = [&](int64_t value) { return value * 1000 / em; };
    const auto reference = [&](ProgramFontPart part) { return NewPdfRef(record.object + part, 0); };
    const auto store = [&](ProgramFontPart part, const IPtr<IPdfObj>& object) {
        objects[record.object + part] = object;
    };
    const ProgramSubset subset = Subset(info, glyphs);
    const std::string name = subset.data.empty() ? record.fontName : MakeSubsetTag(glyphs) + "+" + record.fontName;

    const IPtr<IPdfDict> font = FontDictionary("Type0", name);
    font->Set("Encoding", NewPdfName("Identity-H"));
    font->Set("DescendantFonts", NewPdfArray());
    AsArray(font->Get("DescendantFonts"))->Append(reference(kDescendant));
    if (!glyphs.empty()) font->Set("ToUnicode", reference(kToUnicode));
    store(kFont, font);

    const IPtr<IPdfDict> system = NewPdfDict();
    system->Set("Registry", NewPdfLitStr("Adobe"));
    system->Set("Ordering", NewPdfLitStr("Identity"));
    system->Set("Supplement", NewPdfInt(0));
    const IPtr<IPdfDict> descendant = FontDictionary(info.isCff ? "CIDFontType0" : "CIDFontType2", name);
    descendant->Set("CIDSystemInfo", system);
    descendant->Set("FontDescriptor", reference(kDescriptor));
    const bool isRenumbered = !subset.newGlyphs.empty();
    if (!info.isCff) descendant->Set("CIDToGIDMap", isRenumbered ? reference(kGlyphMap) : NewPdfName("Identity"));
    descendant->Set("W", CidWidths(info, glyphs));
    store(kDescendant, descendant);

    const int64_t ascent = scaled(info.ascender), descent = scaled(info.descender);
    const IPtr<IPdfDict> descriptor = Descriptor(name, flags,
                                                 {{0, descent, scaled(info.advanceWidthMax), ascent},
                                                  ascent,
                                                  descent,
                                                  scaled(info.capHeight),
                                                  static_cast<int64_t>(info.italicAngle)});
    descriptor->Set(info.isCff ? "FontFile3" : "FontFile2", reference(kProgram));
    store(kDescriptor, descriptor);
    store(kProgram, ProgramStream(info, subset.data));
    store(kGlyphMap, isRenumbered ? IPtr<IPdfObj>(GlyphMap(subset.newGlyphs, glyphs.back())) : NewPdfNull());
    store(kToUnicode, glyphs.empty() ? NewPdfNull() : IPtr<IPdfObj>(GlyphTexts(record.usedGlyphs)));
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
    descriptor->Set("FontFile", Append(doc, program));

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
    font->Set("FontDescriptor", Append(doc, descriptor));
    font->Set("Encoding", encoding);
    return font;
}

IPtr<IPdfDict> PlainStandardFont(const std::string& name) {
    const IPtr<IPdfDict> font = FontDictionary("Type1", name);
    if (name != "Symbol" && name != "ZapfDingbats") font->Set("Encoding", NewPdfName("WinAnsiEncoding"));
    return font;
}

}  // namespace

int32_t FontObject(TTavroPdfDoc& doc, int32_t index) {
    FontRecord& record = doc.fonts.fonts[static_cast<size_t>(index)];
    if (record.object) return record.object;
    DocumentFontDescription description;
    ClassifyFontName(doc, record.id, description);
    const uint32_t flags = description.descriptorFlags;
    if (record.HasProgram()) {
        for (int32_t part = 0; part < kProgramFontParts; ++part) {
            const auto number = static_cast<int32_t>(doc.objects.Append(NewPdfNull()));
            if (part == kFont) record.object = number;
        }
        ObjectChanges parts;
        BuildProgramFont(doc, record, flags, {}, parts);
        for (const auto& [number, part] : parts) doc.objects.Store(static_cast<uint32_t>(number), part);
    } else {
        const IPtr<IPdfDict> font =
            record.IsStandard() ? PlainStandardFont(record.fontName)
                                : EmbeddedType1Font(doc, record.fontName, flags,
                                                    doc.fonts.type1Fonts[static_cast<size_t>(record.type1Index)]);
        record.object = static_cast<int32_t>(doc.objects.Append(font));
    }
    return record.object;
}

void SubsetFonts(const TTavroPdfDoc& doc, ObjectChanges& changes) {
    for (const FontRecord& record : doc.fonts.fonts) {
        if (!record.HasProgram() || !record.object || record.usedGlyphs.empty()) continue;
        DocumentFontDescription description;
        ClassifyFontName(doc, record.id, description);
        BuildProgramFont(doc, record, description.descriptorFlags, GlyphsOf(doc, record), changes);
    }
}

}  // namespace tavro
