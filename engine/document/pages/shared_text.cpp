#include "engine/document/pages/shared_text.h"

#include <algorithm>
#include <functional>
#include <unordered_map>

namespace tavro {
namespace {

// Where a text is cut depends on what stands there and not on its place: behind a change, two texts have the same parts
// again.
size_t LengthOfPart(std::string_view text) {
    constexpr size_t kLeast = 16 << 10, kMost = 256 << 10, kLooksAt = 16, kLinesInPart = 512;
    text = text.substr(0, kMost);
    for (size_t end = text.find('\n', kLeast); end != text.npos; end = text.find('\n', end + 1)) {
        if (std::hash<std::string_view>()(text.substr(end - kLooksAt, kLooksAt)) % kLinesInPart == 0) return end + 1;
    }
    return text.size();
}

}  // namespace

SharedText::SharedText(std::string_view text, const SharedText& earlier) {
    std::unordered_map<std::string_view, Part> known;
    for (const Part& part : earlier.parts_) known.emplace(*part, part);
    while (!text.empty()) {
        const std::string_view part = text.substr(0, LengthOfPart(text));
        const auto same = known.find(part);
        parts_.push_back(same == known.end() ? std::make_shared<const std::string>(part) : same->second);
        text.remove_prefix(part.size());
    }
}

std::string SharedText::Text() const {
    size_t size = 0;
    for (const Part& part : parts_) size += part->size();
    std::string text;
    text.reserve(size);
    for (const Part& part : parts_) text += *part;
    return text;
}

}  // namespace tavro
