#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace tavro {

struct SvgNode {
    std::string name;                                                       // in lower case, without its prefix
    std::vector<std::pair<std::string_view, std::string_view>> attributes;  // as written
    std::vector<int32_t> children;
    std::string text;  // directly inside the element, as written
};

// The elements from the first "svg" element to its end, in document order. What is malformed is read as far as it makes
// sense. The attributes point into the source.
std::vector<SvgNode> ReadSvgElements(std::string_view source);

// The first element of every id.
std::unordered_map<std::string_view, int32_t> BuildSvgIdIndex(const std::vector<SvgNode>& nodes);

std::optional<std::string_view> GetSvgAttribute(const SvgNode& node, std::string_view name);
// Plain numbers only: a value with a unit counts as missing.
double GetSvgNumberAttribute(const SvgNode& node, std::string_view name, double fallback = 0);

}  // namespace tavro
