#include "engine/blocks/reader/broken_numbers.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <string_view>

#include "engine/blocks/sheet/sheet_lines.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// How many digits stand behind the last point or comma of a number such as "-1,234.5".
std::optional<size_t> DecimalsOf(std::u16string_view text) {
    constexpr std::u16string_view kSigns = u"+-\u2212", kPoints = u".,";
    if (!text.empty() && kSigns.find(text[0]) != kSigns.npos) text.remove_prefix(1);
    const size_t point = text.find_last_of(kPoints);
    const auto isOfNumber = [&](char16_t unit) { return base::IsDigit(unit) || kPoints.find(unit) != kPoints.npos; };
    if (point == text.npos || !base::IsDigit(text[0]) || !std::ranges::all_of(text, isOfNumber)) return {};
    return text.size() - point - 1;
}

class NumberMender {
  public:
    NumberMender(PageSheet& sheet, std::vector<uint32_t>& looks) : sheet_(sheet), looks_(looks) {
        for (uint32_t i = 0; i < words_.size(); ++i) {
            const std::optional<size_t> decimals = DecimalsOf(TextOfWord(sheet_, i));
            if (decimals && words_[i].turn == TextTurn::None) numbers_.push_back({i, *decimals, words_[i].y});
        }
        std::ranges::sort(numbers_, {}, &Number::y);
    }

    void Mend() {
        constexpr size_t kMostDigits = 3;
        if (numbers_.size() < kLeastNumbers) return;
        std::vector<Broken> broken;
        for (uint32_t i = 0; i < words_.size(); ++i) {
            const std::u16string_view text = TextOfWord(sheet_, i);
            if (text.size() > kMostDigits || !std::ranges::all_of(text, base::IsDigit)) continue;
            const std::optional<uint32_t> number = NumberBefore(i);
            if (number) broken.push_back({*number, i, BeginOf(words_[i]).left < BeginOf(words_[*number]).left});
        }
        std::vector<uint32_t> idle;
        for (const Broken& one : broken) idle.push_back(Join(one));
        for (const Broken& one : broken) {
            if (one.isBelow) MoveCutNumbers(one);
        }
        std::ranges::sort(idle, std::greater());
        for (const uint32_t i : idle) words_.erase(words_.begin() + i);
    }

  private:
    static constexpr size_t kLeastNumbers = 3;  // in a column
    static constexpr double kSame = 0.6;
    struct Number {
        uint32_t word;
        size_t decimals;
        double y;
    };
    struct Broken {
        uint32_t number, rest;  // words
        bool isBelow;           // the row begins on the second line
    };

    static double WidthOf(const SheetWord& word) { return word.right - word.left; }

    // The first word of a line of the page.
    const SheetWord& BeginOf(const SheetWord& word) const {
        constexpr double kSameLine = 0.3;
        const SheetWord* first = &word;
        for (const SheetWord& other : words_) {
            if (std::abs(other.y - word.y) < kSameLine * word.size && other.left < first->left) first = &other;
        }
        return *first;
    }

    std::optional<uint32_t> NumberBefore(uint32_t rest) const {
        constexpr double kNearest = 0.8, kFarthest = 1.5;  // line, in sizes of letters
        const SheetWord& word = words_[rest];
        auto number = std::ranges::lower_bound(numbers_, word.y - kFarthest * word.size, {}, &Number::y);
        for (; number != numbers_.end() && number->y < word.y - kNearest * word.size; ++number) {
            if (IsBrokenBefore(*number, rest)) return number->word;
        }
        return {};
    }

    // Others of its column have as many decimals as both parts together, and none had room for one more digit. Only one
    // of the two lines begins a row, with a text before the number: else they may be two.
    bool IsBrokenBefore(const Number& number, uint32_t next) const {
        const SheetWord &word = words_[number.word], &rest = words_[next];
        const bool isAtEnd = std::abs(rest.right - word.right) < kSame;
        if (std::abs(rest.size - word.size) > kSame || (!isAtEnd && std::abs(rest.left - word.left) > kSame))
            return false;
        const size_t digits = rest.end - rest.start;
        const double widest = WidthOf(word) + WidthOf(rest) / static_cast<double>(digits) + kSame;
        size_t whole = 0;
        for (const Number& other : numbers_) {
            const SheetWord& one = words_[other.word];
            if (std::abs(isAtEnd ? one.right - word.right : one.left - word.left) > kSame) continue;
            if (WidthOf(one) > widest) return false;
            whole += other.decimals == number.decimals + digits;
        }
        if (whole + 1 < kLeastNumbers) return false;
        const SheetWord &first = BeginOf(word), &second = BeginOf(rest);
        return first.right < second.left || second.right < first.left;
    }

    // It stands on the line that begins the row, as one of that one's words. Says which of the two is left over.
    uint32_t Join(const Broken& broken) {
        const SheetWord number = words_[broken.number], rest = words_[broken.rest];
        SheetWord& word = words_[broken.isBelow ? broken.rest : broken.number];
        word.start = static_cast<uint32_t>(sheet_.text.size());
        for (const SheetWord& part : {number, rest}) {
            for (uint32_t unit = part.start; unit < part.end; ++unit) {
                sheet_.text += char16_t{sheet_.text[unit]};
                looks_.push_back(uint32_t{looks_[unit]});
            }
        }
        word.end = static_cast<uint32_t>(sheet_.text.size());
        const bool isAtEnd = std::abs(rest.right - number.right) < kSame;
        word.left = number.left - (isAtEnd ? rest.right - rest.left : 0);
        word.right = number.right + (isAtEnd ? 0 : rest.right - rest.left);
        // What stands beside them has changed.
        for (const size_t i : {broken.number, broken.number + 1, broken.rest, broken.rest + 1}) {
            if (i < words_.size()) words_[i].followsBlank = true;
        }
        return broken.isBelow ? broken.number : broken.rest;
    }

    // The paper may end before the last digits of others of the same row.
    void MoveCutNumbers(const Broken& broken) {
        const double y = words_[broken.number].y, below = words_[broken.rest].y;
        for (SheetWord& word : words_) {
            if (std::abs(word.y - y) > kSame || !base::IsDigit(sheet_.text[word.start])) continue;
            const bool isAlone = std::ranges::none_of(words_, [&](const SheetWord& other) {
                return std::abs(other.y - below) < kSame && other.left < word.right && other.right > word.left;
            });
            if (isAlone) word.y = static_cast<float>(below);
        }
    }

    PageSheet& sheet_;
    std::vector<uint32_t>& looks_;
    std::vector<SheetWord>& words_ = sheet_.words;
    std::vector<Number> numbers_;  // with decimals, from the top
};

}  // namespace

void MendBrokenNumbers(PageSheet& sheet, std::vector<uint32_t>& looks) {
    NumberMender(sheet, looks).Mend();
}

}  // namespace tavro
