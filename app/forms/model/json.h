#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// As much JSON as goes to a script and comes back.
namespace rireriredor::forms {

std::string JsonText(std::u16string_view text);  // in its double quotes; UTF-8

// An array of arrays of texts.
using JsonRows = std::vector<std::vector<std::u16string>>;
std::optional<JsonRows> ParseJsonRows(std::u16string_view text);

}  // namespace rireriredor::forms
