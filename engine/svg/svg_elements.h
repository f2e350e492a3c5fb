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

// The elements of a drawing, and the references between them.
class SvgTree {
  public:
    using Chain = std::vector<const SvgNode*>;

    explicit SvgTree(std::vector<SvgNode> nodes);

    const SvgNode& Root() const { return nodes_.front(); }
    const SvgNode& At(int32_t index) const { return nodes_[static_cast<size_t>(index)]; }
    // The first element with that id; null when there is none, or when it has another name than the one asked for.
    const SvgNode* Find(std::string_view id, std::string_view name = {}) const;
    const SvgNode* HrefTarget(const SvgNode& node) const;
    // A gradient or pattern, followed by those from which it takes what it does not say itself.
    Chain CollectHrefChain(const SvgNode& node) const;

  private:
    const std::vector<SvgNode> nodes_;
    std::unordered_map<std::string_view, const SvgNode*> idIndex_;
};

std::string_view GetSvgHref(const SvgNode& node);
// An attribute of the first element of the chain that has it; empty when none has.
std::string_view ChainAttribute(const SvgTree::Chain& chain, std::string_view name);
std::optional<std::string_view> GetSvgAttribute(const SvgNode& node, std::string_view name);
// Plain numbers only: a value with a unit counts as missing.
double GetSvgNumberAttribute(const SvgNode& node, std::string_view name, double fallback = 0);

}  // namespace tavro
