/*
 * Breaks text into lines of a given width. BreakIntoLines splits off one paragraph after another
 * and has a Paragraph give its lines, which measures how much fits and then steps back to a place
 * where a line may end. Lines are views into the caller's text until they are stored, so that
 * their place gives their offset in the paragraph's direction levels.
 */
#include "engine/generate/line_breaking.h"

#include <algorithm>
#include <optional>

#include "platform/base/characters.h"
#include "platform/base/text_breaks.h"
#include "platform/base/text_direction.h"

namespace tavro {
namespace {

constexpr std::u16string_view kParagraphEnds = u"\r\n\u2028\u2029";

// The longest beginning that fits. It is approached from below, so that a line costs the same in a text of any length.
size_t FittingLength(std::u16string_view text, double width, const MeasureText& measure) {
    constexpr double kTolerance = 1e-6;
    // The tolerance keeps rounding from breaking text that is exactly as wide as the line.
    const auto fits = [&](size_t length) { return measure(text.substr(0, length)) <= width + kTolerance; };
    size_t low = 0, high = std::min<size_t>(64, text.size());
    while (fits(high)) {
        if (high == text.size()) return high;
        low = high;
        high = std::min(2 * high, text.size());
    }
    // Here `low` fits or is 0, and `high` does not fit. If 100 of 300 units fit, 64 fits and 128
    // does not, and halving between them ends at 100. This relies on longer beginnings not being
    // narrower.
    while (high - low > 1) {
        const size_t middle = (low + high) / 2;
        (fits(middle) ? low : high) = middle;
    }
    return low;
}

// A paragraph that is given line by line.
class Paragraph {
  public:
    Paragraph(std::u16string_view text, double width, const MeasureText& measure)
        : text_(text), width_(width), measure_(measure) {}

    bool IsDone() const { return start_ == text_.size(); }

    // The next line, without the blanks behind it, which need no room.
    std::u16string_view NextLine() {
        const size_t end = IsDone() ? start_ : EndOfLine();
        const std::u16string_view line = text_.substr(start_, end - start_);
        // Blanks at the break belong to neither line, so the next one starts at a word.
        start_ = std::min(text_.find_first_not_of(u' ', end), text_.size());
        return line.substr(0, line.find_last_not_of(u' ') + 1);
    }

  private:
    size_t EndOfLine() {
        const size_t fitting = start_ + FittingLength(text_.substr(start_), width_, measure_);
        if (fitting == text_.size()) return fitting;
        if (!breaks_) breaks_.emplace(text_, base::TextBreaks::Kind::Line);
        // Blanks after the fitting part may hang over the edge, so a break behind them still
        // counts.
        size_t end = breaks_->LastUpTo(std::min(text_.find_first_not_of(u' ', fitting), text_.size()));
        const size_t tab = text_.rfind(u'\t', fitting);  // what has no room for itself goes to the next line
        if (tab != text_.npos) end = std::max(end, tab);
        if (end > start_) return end;
        // No break lies within the line, so the word is cut, but not between a character and its
        // accents. At least one whole character is taken even if it is too wide; otherwise
        // NextLine would never advance.
        end = fitting;
        while (end > start_ && base::BelongsToLast(text_[end])) --end;
        return end > start_ ? end : EndOfCharacter(text_, start_);
    }

    const std::u16string_view text_;
    const double width_;
    const MeasureText& measure_;
    size_t start_ = 0;
    std::optional<base::TextBreaks> breaks_;  // only long ones need them
};

}  // namespace

size_t EndOfCharacter(std::u16string_view text, size_t start) {
    size_t end = start + 1;
    while (end < text.size() && base::BelongsToLast(text[end])) ++end;
    return end;
}

std::vector<TextLine> BreakIntoLines(std::u16string_view text, double width, const MeasureText& measure,
                                     size_t mostLines) {
    std::vector<TextLine> lines;
    while (!text.empty() && lines.size() < mostLines) {
        const size_t end = std::min(text.find_first_of(kParagraphEnds), text.size());
        const std::u16string_view paragraph = text.substr(0, end);
        // CR and LF together count as one end: "a\r\nb" leaves "b". An end at the very end of the
        // text adds no empty line.
        text.remove_prefix(std::min(end + (text.substr(end).starts_with(u"\r\n") ? 2 : 1), text.size()));
        const bool rightToLeft = base::RunsRightToLeft(paragraph);
        // Worked out for the whole paragraph, since the direction of a character can depend on
        // text beyond its line.
        const std::vector<uint8_t> levels =
            base::MayRunRightToLeft(paragraph) ? base::DirectionLevels(paragraph) : std::vector<uint8_t>();
        Paragraph rest(paragraph, width, measure);
        // Runs at least once, so an empty paragraph still gives an empty line.
        do {
            const std::u16string_view line = rest.NextLine();
            lines.push_back({std::u16string(line), rest.IsDone(), line, rightToLeft});
            // In this loop `continue` goes on to the condition below, so the limit is still
            // tested.
            if (levels.empty()) continue;
            const auto first = levels.begin() + (line.data() - paragraph.data());
            lines.back().levels.assign(first, first + static_cast<ptrdiff_t>(line.size()));
        } while (!rest.IsDone() && lines.size() < mostLines);
    }
    return lines;
}

}  // namespace tavro
