#include "engine/generate/font_objects.h"

#include <algorithm>
#include <array>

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

// Text in it is written as glyph numbers.
IPtr<IPdfDict> CompositeProgramFont(TTavroPdfDoc& doc, const std::string& name, uint32_t flags,
                                    const TrueTypeFontInfo& info) {
    const int64_t em = info.unitsPerEm ? info.unitsPerEm : 1000;
    const auto scaled = [&](int64_t value) { return value * 1000 / em; };
    const IPtr<IPdfDict> descriptor =
        Descriptor(name, flags,
                   {{0, scaled(info.descender), scaled(info.advanceWidthMax), scaled(info.ascender)},
                    scaled(info.ascender),
                    scaled(info.descender),
                    scaled(info.capHeight),
                    static_cast<int64_t>(info.italicAngle)});
    const IPtr<IPdfStreamObj> program = NewPdfStreamObj();
    if (info.isCff) program->Set("Subtype", NewPdfName("OpenType"));
    program->SetData(info.fontData.data(), info.fontData.size());
    descriptor->Set(info.isCff ? "FontFile3" : "FontFile2", Append(doc, program));

    const IPtr<IPdfArray> widths = NewPdfArray(), advances = NewPdfArray();
    for (uint32_t glyph = 0; glyph < info.numGlyphs; ++glyph) {
        advances->Append(NewPdfInt(scaled(info.AdvanceForGlyph(static_cast<uint16_t>(glyph)))));
    }
    widths->Append(NewPdfInt(0));
    widths->Append(advances);

    const IPtr<IPdfDict> system = NewPdfDict();
    system->Set("Registry", NewPdfLitStr("Adobe"));
    system->Set("Ordering", NewPdfLitStr("Identity"));
    system->Set("Supplement", NewPdfInt(0));
    const IPtr<IPdfDict> descendant = FontDictionary(info.isCff ? "CIDFontType0" : "CIDFontType2", name);
    descendant->Set("CIDSystemInfo", system);
    descendant->Set("FontDescriptor", Append(doc, descriptor));
    descendant->Set("W", widths);
    if (!info.isCff) descendant->Set("CIDToGIDMap", NewPdfName("Identity"));

    const IPtr<IPdfArray> descendants = NewPdfArray();
    descendants->Append(Append(doc, descendant));
    const IPtr<IPdfDict> font = FontDictionary("Type0", name);
    font->Set("Encoding", NewPdfName("Identity-H"));
    font->Set("DescendantFonts", descendants);
    return font;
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
    program->Set("Length1", NewPdfInt(segments.clearLength));
    program->Set("Length2", NewPdfInt(segments.encryptedLength));
    program->Set("Length3", NewPdfInt(segments.trailerLength));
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
    FontDescription description;
    DescribeFont(doc, index, description);
    const uint32_t flags = description.descriptorFlags;
    IPtr<IPdfDict> font;
    if (record.HasProgram()) {
        font = CompositeProgramFont(doc, record.fontName, flags,
                                    doc.fonts.programs[static_cast<size_t>(record.programIndex)]);
    } else if (record.type1Index >= 0) {
        font = EmbeddedType1Font(doc, record.fontName, flags,
                                 doc.fonts.type1Fonts[static_cast<size_t>(record.type1Index)]);
    } else {
        font = PlainStandardFont(record.fontName);
    }
    return record.object = static_cast<int32_t>(doc.objects.Append(font));
}

}  // namespace tavro
