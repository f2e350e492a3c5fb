#include "app/pages/ocr/read_numbers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "app/pages/ocr/ink_shapes.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

constexpr std::u16string_view kSeparators = u".,:;*";

// A word of a picture with what reaches below its line.
GreyPicture PictureOf(const GreyPicture& picture, const tavro::Rect& box) {
    constexpr double kBelow = 0.2;  // of the height
    const auto place = [](double at, int32_t limit) {
        return static_cast<int32_t>(std::clamp<double>(std::round(at), 0, limit));
    };
    const int32_t left = place(box.x0, picture.width), top = place(box.y0, picture.height);
    GreyPicture word{place(box.x1, picture.width) - left, place(box.y1 + kBelow * box.Height(), picture.height) - top};
    for (int32_t y = top; y < top + word.height; ++y) {
        const auto row = picture.pixels.begin() + static_cast<ptrdiff_t>(picture.Row(y) + static_cast<size_t>(left));
        word.pixels.insert(word.pixels.end(), row, row + word.width);
    }
    return word;
}

// The middle between the darkest dots and the paper: with a fixed limit pale digits fall apart.
uint8_t InkOf(const GreyPicture& word) {
    constexpr size_t kDarkest = 20;  // one in so many dots
    std::vector<uint8_t> dots = word.pixels;
    const auto darkest = dots.begin() + static_cast<ptrdiff_t>(dots.size() / kDarkest);
    std::ranges::nth_element(dots, darkest);
    return static_cast<uint8_t>((*darkest + 0xFF) / 2);
}

// Dust can't move digits apart.
bool AreApart(const Shape& digit, const Shape& next) {
    constexpr double kGap = 0.4;  // of the height
    return next.left - digit.right > kGap * std::max(digit.Height(), next.Height());
}

// Whether a small letter of the next word was read as a digit, as in "8 s". Each 1 of many types stands as far apart.
bool IsTwoWords(const Shape& digit, const Shape& next) {
    constexpr double kSmall = 0.85;  // of the height
    return AreApart(digit, next) && next.Height() < kSmall * digit.Height();
}

// How many dots the sign between two digits reaches lower than a point does: above 0 it is a comma.
std::optional<double> SeparatorBetween(const Shape& digit, const Shape& next, const std::vector<Shape>& low) {
    constexpr double kBelow = 0.07, kOnBaseline = 0.3;  // of the digits' height
    const double height = std::max(digit.Height(), next.Height()), baseline = (digit.bottom + next.bottom) / 2.0;
    if (!AreApart(digit, next)) return {};
    std::optional<double> separator;
    for (const Shape& shape : low) {
        if (shape.Middle().x < digit.right || shape.Middle().x > next.left) continue;
        if (shape.Middle().y < baseline - kOnBaseline * height) return {};  // a colon, or a dash
        separator = shape.bottom - baseline - kBelow * height;
    }
    return separator;
}

}  // namespace

bool HasDigit(std::u16string_view text) {
    return std::ranges::any_of(text, base::IsDigit);
}

std::u16string WithoutSeparators(std::u16string_view text) {
    std::u16string rest(text);
    std::erase_if(rest, [](char16_t unit) { return kSeparators.find(unit) != kSeparators.npos; });
    return rest;
}

bool TakeSeparators(const GreyPicture& picture, ReadWord& word) {
    constexpr std::u16string_view kLow = u".,:;*·•…'\"`´‘’‚“”„«»‹›°^¨~-–—_=";
    constexpr double kHigh = 0.6;     // of the highest
    constexpr double kUnclear = 0.5;  // dots, which small print leaves between a point and a comma
    const GreyPicture seen = PictureOf(picture, word.box);
    if (seen.IsEmpty()) return true;
    std::vector<Shape> high = ShapesOf(seen, InkOf(seen));
    std::ranges::sort(high, {}, &Shape::left);
    int32_t highest = 0;
    for (const Shape& shape : high) highest = std::max(highest, shape.Height());
    const auto rest =
        std::ranges::stable_partition(high, [&](const Shape& shape) { return shape.Height() > kHigh * highest; });
    const std::vector<Shape> low(rest.begin(), rest.end());
    high.erase(rest.begin(), rest.end());

    std::vector<size_t> characters;  // that are high
    for (size_t i = 0; i < word.text.size(); ++i) {
        if (kLow.find(word.text[i]) == kLow.npos) characters.push_back(i);
    }
    if (high.size() != characters.size()) {
        ptrdiff_t separators = 0;
        for (size_t i = 0; i + 1 < high.size(); ++i)
            separators += SeparatorBetween(high[i], high[i + 1], low).has_value();
        return separators <=
               std::ranges::count_if(word.text, [](char16_t unit) { return unit == u'.' || unit == u','; });
    }
    bool isAlike = true;
    for (size_t i = high.size(); i-- > 1;) {
        const size_t before = characters[i - 1], next = characters[i];
        const std::optional<double> below = SeparatorBetween(high[i - 1], high[i], low);
        const bool areDigits = base::IsDigit(word.text[before]) && base::IsDigit(word.text[next]);
        const std::u16string_view between = std::u16string_view(word.text).substr(before + 1, next - before - 1);
        if (!below) {
            isAlike &= !areDigits || !between.empty() || !IsTwoWords(high[i - 1], high[i]);
            continue;
        }
        const char16_t separator = *below > 0 ? u',' : u'.';
        if (!areDigits) {
            isAlike &= !between.empty();  // "1.5" was read as L5
        } else if (between == u"." || between == u",") {
            isAlike &= between[0] == separator || std::abs(*below) <= kUnclear;
        } else if (between.size() < 2 && between.find_first_not_of(kSeparators) == between.npos) {  // not "1..5", "1_5"
            word.text.replace(before + 1, next - before - 1, 1, separator);
        }
    }
    return isAlike;
}

}  // namespace rireriredor::pages
