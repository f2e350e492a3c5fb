/*
 * Builds PDF page content as text: each call appends its operands, then the operator and a line
 * end, and returns the writer so that calls chain.
 */
#include "engine/document/content_writer.h"

#include "engine/cos/number_format.h"

namespace tavro {

ContentStreamWriter& ContentStreamWriter::operator()(std::span<const double> operands, std::string_view op) {
    for (const double operand : operands) text.append(FormatReal(operand)).append(" ");
    text.append(op).append("\n");
    return *this;
}

ContentStreamWriter& ContentStreamWriter::operator()(std::string_view name, std::string_view op) {
    // The name comes without its slash and is written unescaped.
    text.append("/").append(name).append(" ").append(op).append("\n");
    return *this;
}

}  // namespace tavro
