/*
 * Turns the text and image elements of an SVG drawing into PDF content operators. Both methods
 * build a matrix from the element's own attributes, multiply it by the transform of the style,
 * write a block between q and Q, and then extend the bounds through the same matrix, so that what
 * is drawn and what is measured agree. Font and image names come from callbacks of the host;
 * without a callback, or with an empty name, nothing is written.
 */
#include "engine/fonts/system/standard_fonts.h"
#include "engine/svg/svg_converter.h"
#include "engine/svg/svg_syntax.h"
#include "platform/base/base64.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"
#include "platform/base/xml.h"

namespace tavro {
namespace {

constexpr double kDefaultFontSize = 16;
constexpr double kAscent = 1, kDescent = 0.3;  // of the font size: no letter reaches further

// The codes of a text as one line in Latin-1; other letters become question marks.
std::string TextCodes(std::string_view characterData) {
    const std::u16string text = base::DecodeUtf8(base::XmlDecodeEntities(base::TrimString(characterData)));
    std::string codes;
    for (size_t position = 0; position < text.size();) {
        const char32_t c = base::NextCodePoint(text, position);
        // One code point gives one byte: a line break becomes a space, "é" (233) stays, and "€"
        // (8364) becomes a question mark.
        codes += c < ' ' ? ' ' : c > 255 ? '?' : static_cast<char>(c);
    }
    return codes;
}

std::string EscapeTextString(std::string_view codes) {
    std::string escaped;
    for (const char c : codes) {
        // Parentheses delimit a string in PDF content and a backslash escapes, so "a(b" has to be
        // written as "a\(b".
        if (c == '(' || c == ')' || c == '\\') escaped += '\\';
        escaped += c;
    }
    return escaped;
}

std::string MatrixOperands(const Matrix& m) {
    return SvgOperands({m.a, m.b, m.c, m.d, m.e, m.f});
}

}  // namespace

void SvgConverter::WriteText(const SvgNode& node, const SvgStyle& style) {
    const std::string codes = TextCodes(node.text);
    const std::string font = codes.empty() || !host_.DefaultFontName ? "" : host_.DefaultFontName();
    if (font.empty()) return;
    const double given = GetSvgNumberAttribute(node, "font-size"), size = given > 0 ? given : kDefaultFontSize;
    // Text space has its y axis up, user space down.
    const Matrix textSpace =
        Matrix{size, 0, 0, -size, GetSvgNumberAttribute(node, "x"), GetSvgNumberAttribute(node, "y")} * style.transform;
    const SvgPaint color = style.fill.kind == SvgPaintKind::Color ? style.fill : SvgPaint{SvgPaintKind::Color};
    // The font is set at size 1 because the matrix holds the size: 12 at (10, 20) without a
    // transform gives "12 0 0 -12 10 20".
    Write("q\n" + SelectPaint(color, false, {}, {}).operators + "BT\n/" + font + " 1 Tf\n" + MatrixOperands(textSpace) +
          "Tm\n(" + EscapeTextString(codes) + ") Tj\nET\nQ\n");
    ExtendBounds({0, -kDescent, StandardFontTextWidth(StandardFace::Helvetica, codes) / 1000.0, kAscent}, textSpace);
}

// Only images that stand in the drawing itself are shown; they are stretched over their rectangle.
void SvgConverter::WriteImage(const SvgNode& node, const SvgStyle& style) {
    const auto number = [&](const char* name) { return GetSvgNumberAttribute(node, name); };
    const double width = number("width"), height = number("height");
    if (!host_.MakeImage || !(width > 0 && height > 0)) return;
    // The entry stays even when no image could be made, so an empty name also means that this node
    // is not tried again.
    const auto [known, isNew] = imageNames_.try_emplace(&node);
    if (isNew) {
        constexpr std::string_view kMark = "base64,";
        const std::string_view reference = GetSvgHref(node);
        const size_t mark = reference.find(kMark);
        if (mark != std::string_view::npos)
            known->second = host_.MakeImage(base::DecodeBase64(reference.substr(mark + kMark.size())));
    }
    if (known->second.empty()) return;
    // An image fills the unit square with its y axis up. For 100 by 50 at (10, 20) the matrix is
    // "100 0 0 -50 10 70": the lower left corner lands on (10, 70), the upper left one on (10,
    // 20).
    const Matrix imageSpace = Matrix{width, 0, 0, -height, number("x"), number("y") + height} * style.transform;
    Write("q\n" + MatrixOperands(imageSpace) + "cm\n/" + known->second + " Do\nQ\n");
    ExtendBounds({0, 0, 1, 1}, imageSpace);
}

}  // namespace tavro
