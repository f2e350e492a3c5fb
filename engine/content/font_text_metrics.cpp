/*
 * Fills a fixed record of a font's measures in thousandths, with one width for each value of a
 * single byte.
 */
#include "engine/content/font_text_metrics.h"

#include <algorithm>
#include <cmath>

namespace tavro {

FontTextMetrics MetricsOf(const PageFont& font) {
    FontTextMetrics metrics{{'F', 'N', 'T', 'P'}, {}, 1, 0, 1000, 0, 0, 0, {}, 0};
    // copy() adds no zero at the end; the last byte, left out here, stays zero and ends even a
    // name that is cut.
    font.BaseName().copy(metrics.name, sizeof metrics.name - 1);
    metrics.ascent = static_cast<int32_t>(std::lround(font.Ascent() * 1000));
    metrics.descent = static_cast<int32_t>(std::lround(font.Descent() * 1000));
    std::vector<TextCode> codes;
    for (int byte = 0; byte < 256; ++byte) {
        codes.clear();
        font.Decode(std::string(1, static_cast<char>(byte)), codes);
        metrics.isComposite |= codes.size() != 1 || codes[0].byteCount != 1;
        // Bytes that decode to nothing keep the width 0.
        if (codes.empty()) continue;
        metrics.widths[byte] = static_cast<uint16_t>(std::clamp(codes[0].width * 1000, 0.0, 65535.0));
    }
    return metrics;
}

}  // namespace tavro
