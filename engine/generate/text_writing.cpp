#include "engine/generate/text_writing.h"

#include <algorithm>
#include <vector>

#include "engine/cos/number_format.h"
#include "engine/document/pages/pages.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/drawing.h"
#include "engine/generate/font_objects.h"
#include "engine/generate/line_breaking.h"
#include "engine/generate/page_resources.h"
#include "engine/generate/text_pieces.h"

namespace tavro {
namespace {

bool HasFont(const TTavroPdfDoc& doc) {
    return doc.fonts.current >= 0;
}

// Word spacing counts for codes of one byte only: elsewhere the blanks are moved apart by hand.
void ShowGlyphs(ContentStreamWriter& content, const TextPiece& piece, bool isProgram, double size) {
    const double spacing = isProgram ? content.state.wordSpacing : 0;
    content.text += "[<";
    for (const TextPiece::Glyph& glyph : piece.glyphs) {
        AppendHex(content.text, glyph.code, isProgram ? 4 : 2);
        if (spacing == 0 || glyph.text != u" ") continue;
        content.text += "> " + FormatReal(-1000 * spacing / size) + " <";
    }
    content.text += ">] ";
    content({}, "TJ");
}

// Makes up for a face that the family lacks: bold by a thin line around the glyphs, italic by leaning them.
struct MadeUpStyle {
    bool bold, italic;
    explicit MadeUpStyle(const std::string& fontName)
        : bold(fontName.find("-SynBold") != fontName.npos), italic(fontName.find("-SynItal") != fontName.npos) {}
};

void ShowPiece(TTavroPdfDoc& doc, ContentBuilder& target, const TextPiece& piece, const Matrix& matrix) {
    constexpr double kLean = 0.2126, kBoldWidth = 1 / 30.0;
    FontRecord& font = doc.fonts.fonts[static_cast<size_t>(piece.font)];
    const double size = doc.drawing.fontSize;
    ContentStreamWriter& content = target.content;
    const MadeUpStyle style(font.fontName);
    const bool isBold = style.bold && content.state.textRenderMode == 0;
    if (isBold) {
        content({}, "q")({size * kBoldWidth}, "w")({2}, "Tr");
        WriteColorOperator(content, false, content.state.fillColorMode, content.state.fillColor);
    }
    const std::string name = ResourceName(doc, target.page, "Font", "F", FontObject(doc, piece.font));
    const Matrix m = style.italic ? Matrix{1, 0, kLean, 1, 0, 0} * matrix : matrix;
    content({}, "BT");
    content.text += "/" + name + " ";
    content({size}, "Tf")({m.a, m.b, m.c, m.d, m.e, m.f}, "Tm");
    ShowGlyphs(content, piece, font.HasProgram(), size);
    content({}, "ET");
    if (isBold) content({}, "Q");
    if (font.HasProgram()) {
        for (const TextPiece::Glyph& glyph : piece.glyphs) font.usedGlyphs.try_emplace(glyph.code, glyph.text);
    }
}

void Underline(const TTavroPdfDoc& doc, ContentBuilder& target, double width, const Matrix& matrix) {
    const double size = doc.drawing.fontSize;
    target.content({}, "q");
    target.Concat(matrix);
    target.content({0, -0.15 * size, width, 0.05 * size}, "re")({}, "f")({}, "Q");
}

// `matrix` leads from the text to the content.
void ShowLine(TTavroPdfDoc& doc, ContentBuilder& target, const std::vector<TextPiece>& pieces, const Matrix& matrix) {
    const double size = doc.drawing.fontSize;
    double x = 0;
    for (const TextPiece& piece : pieces) {
        ShowPiece(doc, target, piece, Matrix::Translate(x, 0) * matrix);
        const auto blanks = std::count_if(piece.glyphs.begin(), piece.glyphs.end(),
                                          [](const TextPiece::Glyph& glyph) { return glyph.text == u" "; });
        x += piece.Width(size) + static_cast<double>(blanks) * target.content.state.wordSpacing;
    }
    if (doc.drawing.underline) Underline(doc, target, x, matrix);
}

void DrawAlignedLine(TTavroPdfDoc& doc, double x, double baseline, double width, TextAlignment alignment,
                     const TextLine& line) {
    const double room = width - TextWidth(doc, line.text);
    const auto blanks = static_cast<double>(std::count(line.text.begin(), line.text.end(), u' '));
    const bool isSpread = alignment == TextAlignment::Justified && !line.endsParagraph && blanks > 0;
    if (alignment == TextAlignment::Centre) x += room / 2;
    if (alignment == TextAlignment::Right) x += room;
    if (isSpread) SetWordSpacing(doc, std::max(room, 0.0) / blanks);
    WriteText(doc, x, baseline, line.text);
    if (isSpread) SetWordSpacing(doc, 0);
}

}  // namespace

double TextWidth(TTavroPdfDoc& doc, std::u16string_view text) {
    return HasFont(doc) ? WidthOf(CutIntoPieces(doc, text, doc.fonts.current), doc.drawing.fontSize) : 0;
}

bool WriteText(TTavroPdfDoc& doc, double x, double y, std::u16string_view text) {
    return WriteTextMatrix(doc, Matrix::Translate(x, y), text);
}

bool WriteTextMatrix(TTavroPdfDoc& doc, const Matrix& m, std::u16string_view text) {
    if (!HasFont(doc) || text.empty()) return false;
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target) return false;
    // Letters stand upright wherever the origin is.
    const Point at = target->At(m.e, m.f);
    const double side = doc.drawing.origin == 1 ? -1 : 1;
    ShowLine(doc, *target, CutIntoPieces(doc, text, doc.fonts.current), {m.a, side * m.b, side * m.c, m.d, at.x, at.y});
    return true;
}

bool SetTextRenderMode(TTavroPdfDoc& doc, int32_t mode) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target || mode < 0 || mode > 7) return false;
    target->content.state.textRenderMode = mode;
    target->content({static_cast<double>(mode)}, "Tr");
    return true;
}

bool SetWordSpacing(TTavroPdfDoc& doc, double spacing) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target) return doc.isOpen;
    target->content.state.wordSpacing = spacing;
    target->content({spacing}, "Tw");
    return true;
}

int32_t DrawRichText(TTavroPdfDoc& doc, double x, double y, double width, double height, TextAlignment alignment,
                     std::u16string_view text) {
    if (!HasFont(doc) || !CurrentPage(doc)) return 0;
    const bool fromTop = doc.drawing.origin == 1, isTemplate = !doc.drawing.openTemplates.empty();
    const double step = (fromTop ? 1.2 : -1.2) * doc.drawing.fontSize;
    const double pageEnd = fromTop ? OpenPageHeight(doc) : 0;
    const double end = height > 0 ? y + (fromTop ? height : -height) : pageEnd;
    const std::vector<TextLine> lines =
        BreakIntoLines(text, width, [&](std::u16string_view line) { return TextWidth(doc, line); });
    double baseline = y;
    for (const TextLine& line : lines) {
        baseline += step;
        const bool isPast = fromTop ? baseline > end : baseline < end;
        if (isPast && !isTemplate && &line != &lines.front()) {
            CloseOpenPage(doc);
            AddPage(doc);
            baseline = y + step;
        }
        DrawAlignedLine(doc, x, baseline, width, alignment, line);
    }
    return static_cast<int32_t>(lines.size());
}

}  // namespace tavro
