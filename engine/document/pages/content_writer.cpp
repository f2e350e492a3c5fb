#include "engine/document/pages/content_writer.h"

#include <cmath>

#include "engine/cos/number_format.h"

namespace tavro {
namespace {

// A number to eight digits, more than any device shows: results of a calculation would fill pages with their last ones.
double Rounded(double value) {
    if (value == 0 || !std::isfinite(value)) return 0;
    const double unit = std::pow(10, 7 - std::floor(std::log10(std::abs(value))));
    return std::isfinite(unit) ? std::round(value * unit) / unit : 0;
}

}  // namespace

ContentStreamWriter& ContentStreamWriter::operator()(std::span<const double> operands, std::string_view op) {
    for (const double operand : operands) text.append(FormatReal(Rounded(operand))).append(" ");
    text.append(op).append("\n");
    return *this;
}

ContentStreamWriter& ContentStreamWriter::operator()(std::string_view name, std::string_view op) {
    text.append("/").append(name).append(" ").append(op).append("\n");
    return *this;
}

}  // namespace tavro
