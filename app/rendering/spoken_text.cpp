#include "app/rendering/spoken_text.h"

#include <algorithm>

#include "app/rendering/divided_words.h"
#include "platform/base/text_fields.h"

namespace rireriredor {
namespace {

constexpr std::u16string_view kBlanks = u" \t\r\n\u00A0", kHyphens = u"-\u00AD\u2010";

bool IsIn(std::u16string_view set, char16_t unit) {
    return set.find(unit) != std::u16string_view::npos;
}

tavro::Rect BoxOf(const tavro::TTextQuad& quad) {
    const float* p = quad.points;
    const auto [x0, x1] = std::minmax({p[0], p[2], p[4], p[6]});
    const auto [y0, y1] = std::minmax({p[1], p[3], p[5], p[7]});
    return {x0, y0, x1, y1};
}

// Where each line of the page begins in its spoken text, which has the same letters but for hyphens.
std::vector<size_t> LineBegins(std::u16string_view blocks, std::u16string_view spoken) {
    std::vector<size_t> begins;
    size_t at = 0;
    while (!blocks.empty()) {
        while (at < spoken.size() && IsIn(kBlanks, spoken[at])) ++at;
        begins.push_back(at);
        for (const char16_t unit : base::TakeUpTo(blocks, u"\n")) {
            if (IsIn(kBlanks, unit) || IsIn(kHyphens, unit)) continue;
            while (at < spoken.size() && spoken[at] != unit) ++at;
            at = std::min(at + 1, spoken.size());
        }
        if (blocks.starts_with(u'\n')) blocks.remove_prefix(1);  // what follows stands apart
    }
    return begins;
}

}  // namespace

SpokenText SpokenTextOf(const PageText& page) {
    const std::u16string blocks = page.Blocks();
    SpokenText spoken{JoinDividedWords(blocks), {}};
    const std::vector<size_t> begins = LineBegins(blocks, spoken.text);
    const std::vector<tavro::TTextQuad> quads = page.LineQuads();
    for (size_t i = 0; begins.size() == quads.size() && i < begins.size(); ++i)
        spoken.lines.push_back({begins[i], BoxOf(quads[i])});
    // A voice pauses at the end of a line.
    for (size_t at = 0; at < spoken.text.size(); ++at) {
        if (spoken.text[at] != u'\n') continue;
        spoken.text[at] = u' ';
        if (at + 1 < spoken.text.size() && spoken.text[at + 1] == u'\n') ++at;
    }
    return spoken;
}

}  // namespace rireriredor
