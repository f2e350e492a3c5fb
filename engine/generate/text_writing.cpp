/*
 * Draws lines of text into the content of the open page or template, and measures them. A text is
 * cut into pieces of one font each, and each piece that has glyphs becomes a text object of its
 * own, placed after the widths of those before it. Font, size, underline and origin are read from
 * the document, but render mode, word spacing and fill colour from the state of the content, so
 * they have to be set before the text is written. Measuring starts from the same cut but writes no
 * text.
 */
#include "engine/generate/text_writing.h"

#include <algorithm>
#include <vector>

#include "engine/cos/number_format.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/font_records.h"
#include "engine/generate/color_spaces.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/font_objects.h"
#include "engine/generate/page_resources.h"
#include "engine/generate/text_pieces.h"

namespace tavro {
namespace {

bool HasFont(const TTavroPdfDoc& doc) {
    return doc.fonts->current >= 0;
}

void ShowPiece(TTavroPdfDoc& doc, ContentBuilder& target, const TextPiece& piece, const Matrix& matrix) {
    const FontRecord& font = doc.fonts->fonts[static_cast<size_t>(piece.font)];
    const double size = doc.drawing->fontSize;
    ContentStreamWriter& content = target.content;
    const MadeUpStyle style(font.fontName);
    // Strokes thicken the letters only in mode 0, plain filling; any other mode stays as it was
    // set.
    const bool isBold = style.bold && content.state.textRenderMode == 0;
    // Opened before BT, because q and Q may not stand inside a text object. Q then takes back the
    // line width, the mode 2 (fill and stroke) and the colour.
    if (isBold) {
        content({}, "q")({size * MadeUpStyle::kBoldWidth}, "w")({2}, "Tr");
        WriteColor(doc, target, false, content.state.fillColorMode, content.state.fillColor);
    }
    const std::string name = ResourceName(doc, target.page, "Font", "F", FontObject(doc, piece.font));
    // The lean comes before the placement: a point at height y moves right by kLean * y, so the
    // baseline stays where it is.
    const Matrix m = style.italic ? Matrix{1, 0, MadeUpStyle::kLean, 1, 0, 0} * matrix : matrix;
    content({}, "BT");
    content.text += "/" + name + " ";
    content({size}, "Tf")({m.a, m.b, m.c, m.d, m.e, m.f}, "Tm");
    MarkGlyphsUsed(doc, piece);
    // Tw counts for codes of one byte only: elsewhere the blanks are moved apart by hand.
    const bool obeysSpacing = !font.HasProgram() && font.cmapIndex < 0;
    // Where Tw works the spacing passed is 0, or blanks would be widened twice.
    content.text += ShownGlyphs(font, piece, size, obeysSpacing ? 0 : content.state.wordSpacing);
    content({}, "ET");
    if (isBold) content({}, "Q");
}

void Underline(const TTavroPdfDoc& doc, ContentBuilder& target, double width, const Matrix& matrix) {
    const double size = doc.drawing->fontSize;
    target.content({}, "q");
    target.Concat(matrix);
    // For size 12 the bar reaches from 1.8 to 1.2 below the baseline. It is drawn in text
    // coordinates, so it turns with the line.
    target.content({0, -0.15 * size, width, 0.05 * size}, "re")({}, "f")({}, "Q");
}

// `matrix` leads from the text to the content.
void ShowLine(TTavroPdfDoc& doc, ContentBuilder& target, const std::vector<TextPiece>& pieces, const Matrix& matrix) {
    const double size = doc.drawing->fontSize;
    const std::string_view mark = BeginMixedLine(pieces);
    target.content.text += mark;
    double x = 0;
    for (const TextPiece& piece : pieces) {
        if (piece.glyphs.empty()) continue;
        // The shift is applied before `matrix`, so pieces follow each other along the baseline
        // even when the line is turned.
        ShowPiece(doc, target, piece, Matrix::Translate(x, 0) * matrix);
        const auto blanks = std::count_if(piece.glyphs.begin(), piece.glyphs.end(),
                                          [](const TextPiece::Glyph& glyph) { return glyph.IsBlank(); });
        // With a width of 50, two blanks and a spacing of 3, the next piece starts 56 further on.
        x += piece.Width(size) + static_cast<double>(blanks) * target.content.state.wordSpacing;
    }
    if (!mark.empty()) target.content({}, "EMC");
    // By now `x` is the length of the whole line, spacing included.
    if (doc.drawing->underline && !IsVerticalFont(doc, doc.fonts->current)) Underline(doc, target, x, matrix);
}

// What the document's own widths for codes of a standard font add to a text, for a size of 1.
double StandardWidthCorrection(const FontRecord& font, const TextPiece& piece) {
    double sum = 0;
    for (size_t i = 0; font.IsStandard() && !font.widthOverrides.empty() && i < piece.glyphs.size(); ++i) {
        const auto width = font.widthOverrides.find(static_cast<uint8_t>(piece.glyphs[i].code));
        // Overrides are in thousandths: 600 for a glyph with an advance of 0.5 adds 0.1.
        if (width != font.widthOverrides.end()) sum += width->second / 1000.0 - piece.glyphs[i].advance;
    }
    return sum;
}

bool WriteText(TTavroPdfDoc& doc, const Matrix& m, std::u16string_view text, std::span<const uint8_t> levels) {
    if (!HasFont(doc) || text.empty()) return false;
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target) return false;
    // Letters stand upright wherever the origin is.
    const Point at = target->At(m.e, m.f);
    // With origin 1 the parts that turn the text change sign: {0, 1, -1, 0} becomes {0, -1, 1, 0}.
    // The scales a and d stay, or the letters would be mirrored.
    const double side = doc.drawing->origin == 1 ? -1 : 1;
    ShowLine(doc, *target, CutIntoPieces(doc, text, doc.fonts->current, levels),
             {m.a, side * m.b, side * m.c, m.d, at.x, at.y});
    return true;
}

}  // namespace

double TextWidth(TTavroPdfDoc& doc, std::u16string_view text) {
    if (!HasFont(doc)) return 0;
    double width = 0;
    for (const TextPiece& piece : CutIntoPieces(doc, text, doc.fonts->current)) {
        width += piece.Width(1) + StandardWidthCorrection(doc.fonts->fonts[static_cast<size_t>(piece.font)], piece);
    }
    return width * doc.drawing->fontSize;
}

bool WriteText(TTavroPdfDoc& doc, double x, double y, std::u16string_view text) {
    return WriteTextMatrix(doc, Matrix::Translate(x, y), text);
}

bool WriteTextMatrix(TTavroPdfDoc& doc, const Matrix& m, std::u16string_view text) {
    return WriteText(doc, m, text, {});
}

bool WritePartOfText(TTavroPdfDoc& doc, double x, double y, std::u16string_view text, std::span<const uint8_t> levels) {
    return WriteText(doc, Matrix::Translate(x, y), text, levels);
}

bool SetTextRenderMode(TTavroPdfDoc& doc, int32_t mode) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target || mode < 0 || mode > 7) return false;
    // Kept besides the operator, because ShowPiece reads it to decide on made-up bold.
    target->content.state.textRenderMode = mode;
    target->content({static_cast<double>(mode)}, "Tr");
    return true;
}

bool SetWordSpacing(TTavroPdfDoc& doc, double spacing) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    // Without a place to draw, the spacing is not kept, and the result tells only whether the
    // document is open.
    if (!target) return doc.isOpen;
    target->content.state.wordSpacing = spacing;
    target->content({spacing}, "Tw");
    return true;
}

}  // namespace tavro
