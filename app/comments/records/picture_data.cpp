/*
 * Replaces repeated large data in the text of appearances by a short reference, and puts it back.
 * WithData walks the data elements for the three methods, which differ in the replacement that
 * they hand it. Fold keeps just names, so Unfold depends on Learn having seen the full data
 * before, in the order of the list.
 */
#include "app/comments/records/picture_data.h"

#include <string_view>

#include "platform/base/hash.h"
#include "platform/base/numbers.h"

namespace rireriredor::comments {
namespace {

constexpr size_t kLarge = 64 << 10;
constexpr std::string_view kElement = "<DATA", kSame = " SAME=\"";

// With the length in front, two pictures share a name only if both size and hash agree.
std::string NameOf(std::string_view data) {
    return base::FormatInt(static_cast<int64_t>(data.size())) + "-" + base::HashText(data);
}

// The text with other elements of data: `replace` gets the attributes and the data of each, and may change both.
template <class Replace>
std::string WithData(const std::string& text, const Replace& replace) {
    std::string result;
    size_t done = 0;
    for (size_t at = 0; (at = text.find(kElement, at)) != text.npos;) {
        const size_t begin = at + kElement.size(), end = text.find('>', begin), next = text.find('<', end);
        // An element that is cut off ends the walk, also one without `>`, since a search from npos
        // finds nothing. The rest is copied unchanged.
        if (next == text.npos) break;
        std::string_view attributes(&text[begin], end - begin), data(&text[end + 1], next - end - 1);
        const std::string other = replace(attributes, data);
        result.append(text, done, begin - done).append(attributes).append(other).append(">").append(data);
        at = done = next;
    }
    return result.append(text, done);
}

std::string_view SameAs(std::string_view attributes) {
    const size_t at = attributes.find(kSame);
    if (at == attributes.npos) return {};
    const std::string_view rest = attributes.substr(at + kSame.size());
    return rest.substr(0, rest.find('"'));
}

}  // namespace

bool PictureData::Fold(std::string& appearance) {
    if (appearance.size() < kLarge) return false;
    bool isFolded = false;
    std::string folded = WithData(appearance, [&](std::string_view&, std::string_view& data) {
        const std::string name = data.size() < kLarge ? "" : NameOf(data);
        // The first appearance with this data keeps it and leaves its name in the map; the next
        // one finds the name and loses the data.
        if (name.empty() || known_.try_emplace(name).second) return std::string();
        isFolded = true;
        data = {};
        return std::string(kSame) + name + '"';
    });
    if (isFolded) appearance = std::move(folded);
    return isFolded;
}

std::string PictureData::Unfold(const std::string& appearance) const {
    return WithData(appearance, [&](std::string_view& attributes, std::string_view& data) {
        // An element without a reference asks for the empty name, which is never stored, and stays
        // as it is.
        const auto found = known_.find(std::string(SameAs(attributes)));
        if (found == known_.end()) return "";
        attributes = attributes.substr(0, attributes.find(kSame));
        data = found->second;
        return "";
    });
}

bool PictureData::Learn(const std::string& appearance) {
    bool lacksSome = false;
    WithData(appearance, [&](std::string_view& attributes, std::string_view& data) {
        lacksSome |= !SameAs(attributes).empty();
        if (data.size() >= kLarge) known_.try_emplace(NameOf(data), data);
        // The text that WithData builds is thrown away here, so the large parts need not be
        // copied.
        data = {};
        return "";
    });
    return lacksSome;
}

}  // namespace rireriredor::comments
