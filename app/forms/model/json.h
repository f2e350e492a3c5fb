#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// As much JSON as goes to a script and comes back.
namespace rireriredor::forms {

// For between double quotes; UTF-8.
std::string JsonEscape(std::u16string_view text);

// The members of an object without objects or arrays in it. What is not a string comes as it is written.
using JsonMembers = std::vector<std::pair<std::u16string, std::u16string>>;
std::optional<JsonMembers> ParseJsonObject(std::u16string_view text);

}  // namespace rireriredor::forms
