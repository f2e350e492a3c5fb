#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/svg/svg_elements.h"

namespace tavro {

// The small languages inside attribute values. Lengths are in user units, 96 to the inch.

bool IsSvgKeyword(std::string_view value, std::string_view keyword);  // in any case, with blanks around it

// Takes letters and numbers off a text one after another: "M10-5.5e2,3" is M, 10, -550 and 3.
class SvgScanner {
  public:
    explicit SvgScanner(std::string_view text) : text_(text) {}

    // The letter that comes next; 0 when it is a number or nothing.
    char Letter();
    // The next number, 0 for one that is malformed. Letters before it are skipped.
    std::optional<double> Number();
    // 0 or 1, which need nothing between them and what follows: "a8 8 0 0116 16".
    std::optional<double> Flag();

  private:
    bool FindNumber();

    std::string_view text_;
    size_t position_ = 0;
};

std::vector<double> TokenizeSvgNumbers(std::string_view text);

// A number with or without a unit. Percentages count of `whole`; without one they are refused.
std::optional<double> ParseSvgLength(std::string_view text, std::optional<double> whole = std::nullopt);

// A length of a mask, gradient or pattern; `fallback` when it is not given or cannot be read.
double ChainLength(const SvgTree::Chain& chain, std::string_view name, double fallback, double whole);

// The matrix of a list of transformations. What can't be read changes nothing.
Matrix ParseSvgTransform(std::string_view text);

// How a viewBox lies in its viewport, by the element's preserveAspectRatio.
struct SvgViewBoxFit {
    Matrix matrix;
    bool clips = false;  // the drawing may reach over the viewport
};
SvgViewBoxFit SvgViewBoxTransform(const SvgNode& node, double width, double height, const Rect& viewBox);
// The box of a viewBox attribute; nothing with fewer than four numbers.
std::optional<Rect> ParseSvgViewBox(std::string_view text);
std::optional<Rect> ReadSvgViewBox(const SvgNode& node);

}  // namespace tavro
