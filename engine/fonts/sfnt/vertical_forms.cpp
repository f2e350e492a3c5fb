#include "engine/fonts/sfnt/vertical_forms.h"

#include <algorithm>

namespace tavro {
namespace {

// Brackets, dashes and dots follow the line; stops sit at the upper right; small kana move a little towards it.
constexpr std::u32string_view kTurned = U"‐–—―‖‥…〈〉《》「」『』【】〔〕〖〗〘〙〚〛〜ー（）＝［］＿｛｜｝～｟｠￣";
constexpr std::u32string_view kStops = U"、。，．";
constexpr std::u32string_view kSmallKana = U"ぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ";

// Latin letters and signs that lie on their side.
constexpr struct {
    std::string_view ordering;
    uint32_t first, last;
} kTurnedCids[] = {{"Japan1", 8720, 9353}, {"GB1", 22226, 22352}, {"CNS1", 17408, 17600}, {"Korea1", 18155, 18351}};

// Producers that place each glyph themselves show these with a horizontal font too.
constexpr uint32_t kFirstJapaneseForm = 7887, kLastJapaneseForm = 7960;

constexpr double kMiddleX = 0.5, kMiddleY = 0.38;  // of an ideograph's square
constexpr double kNudge = 0.1;

}  // namespace

VerticalForm VerticalFormOf(std::string_view ordering, uint32_t cid, char32_t character, bool isVertical) {
    for (const auto& row : kTurnedCids) {
        if (cid >= row.first && cid <= row.last && ordering == row.ordering) return VerticalForm::Turned;
    }
    const bool isForm = isVertical || (ordering == "Japan1" && cid >= kFirstJapaneseForm && cid <= kLastJapaneseForm);
    const auto isAmong = [&](std::u32string_view list) { return isForm && list.find(character) != list.npos; };
    if (isAmong(kTurned)) return VerticalForm::Turned;
    if (isAmong(kStops)) return VerticalForm::OtherCorner;
    return isAmong(kSmallKana) ? VerticalForm::Nudged : VerticalForm::Same;
}

void ApplyVerticalForm(VerticalForm form, base::GlyphOutline& outline) {
    std::vector<double>& points = outline.points;
    if (form == VerticalForm::Same || points.empty()) return;
    // Half a turn about the middle, of the place and not of the shape: a stop that stands in the middle stays there.
    const auto shift = [&](size_t axis, double middle) {
        double low = points[axis], high = low;
        for (size_t i = axis; i < points.size(); i += 2) {
            low = std::min(low, points[i]);
            high = std::max(high, points[i]);
        }
        return form == VerticalForm::Nudged ? kNudge : 2 * middle - low - high;
    };
    const double dx = shift(0, kMiddleX), dy = shift(1, kMiddleY);
    for (size_t i = 0; i < points.size(); i += 2) {
        const double x = points[i], y = points[i + 1];
        points[i] = form == VerticalForm::Turned ? kMiddleX + (y - kMiddleY) : x + dx;
        points[i + 1] = form == VerticalForm::Turned ? kMiddleY - (x - kMiddleX) : y + dy;
    }
}

}  // namespace tavro
