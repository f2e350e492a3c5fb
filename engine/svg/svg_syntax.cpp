/*
 * Reads the numbers, lengths, transforms and view boxes written in attributes. SvgScanner walks
 * over a text once and keeps its position between calls; TokenizeSvgNumbers runs it to the end,
 * and the readers of transforms and view boxes work on the resulting list. Readers of single
 * values return nothing on failure and leave the default to the caller, while those that build a
 * matrix fall back to one that changes nothing.
 */
#include "engine/svg/svg_syntax.h"

#include <numbers>

#include "platform/base/numbers.h"
#include "platform/base/text_fields.h"

namespace tavro {
namespace {

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}
bool IsLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// ParseSvgLength cuts two characters off for the unit, so each name here must have two. 18pt is 18
// * 96 / 72 = 24 units.
constexpr struct {
    std::string_view name;
    double size;
} kUnits[] = {{"px", 1}, {"pt", 96.0 / 72}, {"pc", 16}, {"mm", 96 / 25.4}, {"cm", 96 / 2.54}, {"in", 96}};

// Moves the center to the origin, turns, and moves it back, so the center itself stays in place.
Matrix Rotation(double degrees, Point center) {
    const double angle = degrees * std::numbers::pi / 180;
    const Matrix turn{std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0};
    return Matrix::Translate(-center.x, -center.y) * turn * Matrix::Translate(center.x, center.y);
}

// Left-out numbers have defaults: no vertical shift for "translate", the same factor both ways for
// "scale", the origin as center for "rotate". Other names, or too few numbers, give the identity.
Matrix OneTransform(std::string_view name, const std::vector<double>& p) {
    if (base::EqualsNoCaseAsciiCStr(name, "translate") && !p.empty())
        return Matrix::Translate(p[0], p.size() > 1 ? p[1] : 0);
    if (base::EqualsNoCaseAsciiCStr(name, "scale") && !p.empty())
        return Matrix::Scale(p[0], p.size() > 1 ? p[1] : p[0]);
    if (base::EqualsNoCaseAsciiCStr(name, "rotate") && !p.empty()) {
        return Rotation(p[0], p.size() > 2 ? Point{p[1], p[2]} : Point());
    }
    if (base::EqualsNoCaseAsciiCStr(name, "matrix") && p.size() > 5) return {p[0], p[1], p[2], p[3], p[4], p[5]};
    return {};
}

// Where the spare room goes: 0 behind the drawing, 0.5 to both sides, 1 in front.
double Alignment(std::string_view word) {
    return base::EqualsNoCaseAsciiCStr(word, "min") ? 0 : base::EqualsNoCaseAsciiCStr(word, "max") ? 1 : 0.5;
}

struct SvgAspectRatio {
    double xAlign = 0.5, yAlign = 0.5;
    bool noAlign = false, sliceScale = false;
};

// "[defer] none|xMinYMax [meet|slice]"
SvgAspectRatio ParseSvgAspectRatio(std::string_view text) {
    const auto nextWord = [&text] {
        text = base::TrimString(text);
        const std::string_view word = text.substr(0, text.find(' '));
        text.remove_prefix(word.size());
        return word;
    };
    SvgAspectRatio ratio;
    std::string_view alignment = nextWord();
    if (base::EqualsNoCaseAsciiCStr(alignment, "defer")) alignment = nextWord();
    ratio.noAlign = base::EqualsNoCaseAsciiCStr(alignment, "none");
    // In "xMinYMax" the words stand at 1 and 5, three characters each. Shorter text, such as
    // "none" or nothing, keeps the centred defaults.
    if (alignment.size() >= 8) {
        ratio.xAlign = Alignment(alignment.substr(1, 3));
        ratio.yAlign = Alignment(alignment.substr(5, 3));
    }
    ratio.sliceScale = !ratio.noAlign && base::EqualsNoCaseAsciiCStr(nextWord(), "slice");
    return ratio;
}

}  // namespace

bool IsSvgKeyword(std::string_view value, std::string_view keyword) {
    return base::EqualsNoCaseAsciiCStr(base::TrimString(value), keyword);
}

// Separators are passed over and a letter is consumed, but the start of a number is left in place
// for Number or Flag.
char SvgScanner::Letter() {
    for (; position_ < text_.size(); ++position_) {
        const char c = text_[position_];
        if (IsLetter(c)) return text_[position_++];
        if (IsDigit(c) || c == '+' || c == '-' || c == '.') return 0;
    }
    return 0;
}

bool SvgScanner::FindNumber() {
    while (Letter()) {
    }
    return position_ < text_.size();
}

// Takes the longest run shaped like a number, so "1.5.5" gives 1.5 and then 0.5, and "10-5" gives
// 10 and -5. FindNumber stops at a digit, sign or point, so at least one character is consumed and
// loops over this method end.
std::optional<double> SvgScanner::Number() {
    if (!FindNumber()) return std::nullopt;
    const size_t start = position_;
    const auto skip = [this](auto... characters) {
        const bool found = position_ < text_.size() && ((text_[position_] == characters) || ...);
        position_ += found;
        return found;
    };
    const auto skipDigits = [this] {
        while (position_ < text_.size() && IsDigit(text_[position_])) ++position_;
    };
    skip('+', '-');
    skipDigits();
    if (skip('.')) skipDigits();
    if (skip('e', 'E')) {
        skip('+', '-');
        skipDigits();
    }
    return base::ParseReal(text_.substr(start, position_ - start)).value_or(0);
}

// Takes a single character, where Number would read "0116" as 116. Anything but 0 or 1 is read as
// an ordinary number.
std::optional<double> SvgScanner::Flag() {
    if (!FindNumber()) return std::nullopt;
    const char c = text_[position_];
    if (c != '0' && c != '1') return Number();
    ++position_;
    return c - '0';
}

std::vector<double> TokenizeSvgNumbers(std::string_view text) {
    std::vector<double> numbers;
    SvgScanner scanner(text);
    while (const std::optional<double> number = scanner.Number()) numbers.push_back(*number);
    return numbers;
}

std::optional<double> ParseSvgLength(std::string_view text, std::optional<double> whole) {
    const auto times = [](std::string_view digits, double unit) -> std::optional<double> {
        const std::optional<double> number = base::ParseReal(digits);
        return number ? std::optional(*number * unit) : std::nullopt;
    };
    text = base::TrimString(text);
    // With a whole of 200, "50%" is 100.
    if (text.ends_with('%')) return whole ? times(text.substr(0, text.size() - 1), *whole / 100) : std::nullopt;
    for (const auto& unit : kUnits) {
        if (text.ends_with(unit.name)) return times(base::TrimString(text.substr(0, text.size() - 2)), unit.size);
    }
    return times(text, 1);
}

double ChainLength(const SvgTree::Chain& chain, std::string_view name, double fallback, double whole) {
    return ParseSvgLength(ChainAttribute(chain, name), whole).value_or(fallback);
}

Matrix ParseSvgTransform(std::string_view text) {
    Matrix all;
    while (true) {
        while (!text.empty() && !IsLetter(text.front())) text.remove_prefix(1);
        size_t nameSize = 0;
        while (nameSize < text.size() && IsLetter(text[nameSize])) ++nameSize;
        const size_t open = text.find('(', nameSize), close = text.find(')', open);
        if (nameSize == 0 || close == std::string_view::npos) return all;
        // The new factor goes on the left, so the last transformation in the text acts first:
        // "translate(10,0) scale(2)" takes x = 1 to 2 and then to 12. An unclosed bracket ends the
        // list, and what was read before it stays.
        all = OneTransform(text.substr(0, nameSize), TokenizeSvgNumbers(text.substr(open, close - open))) * all;
        text.remove_prefix(close + 1);
    }
}

std::optional<Rect> ParseSvgViewBox(std::string_view text) {
    const std::vector<double> box = TokenizeSvgNumbers(text);
    if (box.size() < 4) return std::nullopt;
    // The text gives a corner and a size, the Rect two corners: "10 20 100 50" becomes 10, 20,
    // 110, 70.
    return Rect{box[0], box[1], box[0] + box[2], box[1] + box[3]};
}

std::optional<Rect> ReadSvgViewBox(const SvgNode& node) {
    return ParseSvgViewBox(GetSvgAttribute(node, "viewBox").value_or(""));
}

SvgViewBoxFit SvgViewBoxTransform(const SvgNode& node, double width, double height, const Rect& viewBox) {
    // An empty box has no size to divide by.
    if (viewBox.IsEmpty()) return {};
    const SvgAspectRatio ratio = ParseSvgAspectRatio(GetSvgAttribute(node, "preserveAspectRatio").value_or(""));
    double scaleX = width / viewBox.Width(), scaleY = height / viewBox.Height();
    // A box of 100 by 50 in a viewport of 200 by 200 has the scales 2 and 4. The smaller leaves
    // 100 spare in height, of which the default alignment puts 50 before the drawing. With "slice"
    // the scale is 4 and the spare width is -200, so the drawing starts at -100 and reaches over
    // both sides. With "none" nothing is spare.
    if (!ratio.noAlign) scaleX = scaleY = ratio.sliceScale ? std::max(scaleX, scaleY) : std::min(scaleX, scaleY);
    const double spareX = width - scaleX * viewBox.Width(), spareY = height - scaleY * viewBox.Height();
    return {{scaleX, 0, 0, scaleY, ratio.xAlign * spareX - scaleX * viewBox.x0,
             ratio.yAlign * spareY - scaleY * viewBox.y0},
            ratio.sliceScale};
}

}  // namespace tavro
