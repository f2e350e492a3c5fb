/*
 * Fills the flat record of a font's measures, in thousandths of the text size, from what PageFont
 * and its description tell. Widths are asked byte by byte, with fixed ones where a byte gives no
 * code.
 */
#include "engine/content/reading/font_text_metrics.h"

#include <algorithm>
#include <cmath>

#include "engine/fonts/font_description.h"

namespace tavro {

FontTextMetrics MetricsOf(const PageFont& font) {
    const auto thousandths = [](double value, double least) {
        return std::lround(std::clamp(value * 1000, least, 65535.0));
    };
    const FontDescription& description = font.Description();
    // Zeroed first: the copy of the name adds no end sign and leaves the last byte as it is.
    FontTextMetrics metrics{};
    std::ranges::copy(std::string_view("FNTP"), metrics.tag);
    font.BaseName().copy(metrics.name, sizeof metrics.name - 1);
    metrics.isEmbedded = !font.BaseName().empty() || font.AsType3();
    metrics.hasProgram = description.program != nullptr;
    metrics.unitsPerEm = 1000;
    metrics.ascent = static_cast<int32_t>(thousandths(font.Ascent(), 0));
    metrics.descent = static_cast<int32_t>(thousandths(font.Descent(), -65535));
    metrics.styleFlags = (description.substituteStyle.bold ? 1U : 0U) | (description.substituteStyle.italic ? 2U : 0U);
    metrics.isComposite = font.IsComposite();
    std::vector<TextCode> codes;
    for (int byte = 0; byte < 256; ++byte) {
        codes.clear();
        if (!font.IsComposite()) font.Decode(std::string(1, static_cast<char>(byte)), codes);
        const double width = !codes.empty() ? codes[0].width : byte == ' ' ? 0.25 : 0.5;
        // The limits of thousandths, 0 and 65535, are those of the type, so the cast loses
        // nothing. Composite fonts are not decoded here and get 250 for the blank and 500 for all
        // else.
        metrics.widths[byte] = static_cast<uint16_t>(thousandths(width, 0));
    }
    return metrics;
}

}  // namespace tavro
