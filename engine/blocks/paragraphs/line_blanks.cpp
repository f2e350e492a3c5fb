#include "engine/blocks/paragraphs/line_blanks.h"

#include <cstddef>

#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// A line may end behind a hyphen or an ideograph without being ended.
bool NeedsBlank(char16_t last) {
    constexpr std::u16string_view kSigns = u".:;,!?)]\u201D\u2019\u00BB\"";
    return !IsIdeographic(last) && (base::IsLetterOrDigit(last) || kSigns.find(last) != kSigns.npos);
}
// Whether a line ends as lines do within a sentence: hardly anyone ends one there.
bool IsEndOpen(char16_t last) {
    return base::IsLetterOrDigit(last) || last == u',' || last == u';';
}

}  // namespace

LineBlanks::LineBlanks(const PageSheet& sheet, const std::vector<SheetLine>& lines,
                       const std::vector<LineStart>& starts)
    : lines_(lines.size()) {
    if (!sheet.habits->areEndedWithoutBlank) return;
    constexpr double kHair = 0.3;
    constexpr size_t kFewest = 4;  // one of so many
    const auto forOthers = [&](size_t i, const auto& take) {
        for (const size_t k : PlacesAround(i, lines.size(), kLinesAround)) {
            if (k != i && AreAsLarge(lines[k].size, lines[i].size)) take(k);
        }
    };
    for (size_t i = 0; i < lines.size(); ++i) {
        const char16_t last = LastWord(sheet, lines[i]).back();
        const bool hasBlank = sheet.words[lines[i].words.back()].endsWithBlank;
        lines_[i].blank = kUsualBlank * lines[i].size;
        lines_[i].hasBlank = hasBlank;
        lines_[i].isWrapped = hasBlank && sheet.habits->areWrappedWithBlank && !IsIdeographic(last);
        lines_[i].hasNone = !hasBlank && NeedsBlank(last);
    }
    for (size_t i = 0; i < lines.size(); ++i) {
        forOthers(i, [&](size_t k) {
            const double reach = lines[k].right + (lines_[k].hasBlank ? lines_[k].blank : 0);
            lines_[i].isShorter |= reach > lines[i].right + lines_[i].blank + kHair;
        });
    }
    // Beside a picture lines are wrapped without.
    for (size_t i = 0; i < lines.size(); ++i) {
        size_t with = 0, without = 0;  // a blank, of the wrapped ones
        forOthers(i, [&](size_t k) {
            if (k + 1 == lines.size() || !starts[k + 1].isSmallLetter) return;
            const bool isFull = !lines_[k].hasBlank && !lines_[k].isShorter;
            if (IsEndOpen(LastWord(sheet, lines[k]).back()) && !isFull) ++(lines_[k].hasBlank ? with : without);
        });
        lines_[i].isDoubtful = kFewest * without > with;
    }
}

bool LineBlanks::IsEnded(size_t line, double room, bool isColumnSure) const {
    const Line& one = lines_[line];
    constexpr double kLeast = 2, kLeastInCell = 3;  // blanks: how far text stays from a cell's side isn't known
    return one.hasNone && room > (isColumnSure ? kLeastInCell : kLeast) * one.blank &&
           (isColumnSure || (one.isShorter && !one.isDoubtful));
}

}  // namespace tavro
