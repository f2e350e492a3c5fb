/*
 * Reads SVG markup into a flat list of elements and answers lookups in it. The reader moves
 * through the source, alternating between text and tags, and keeps a stack of the elements still
 * open. SvgTree then takes the list over and indexes it by id, for the references that the
 * converter follows. Damaged markup is not refused: reading stops where a tag has no end, and the
 * elements before it are kept.
 */
#include "engine/svg/svg_elements.h"

#include <algorithm>

#include "engine/svg/svg_syntax.h"
#include "platform/base/numbers.h"
#include "platform/base/text_fields.h"

namespace tavro {
namespace {

bool IsBlank(char c) {
    // The cast keeps bytes above 127, as in UTF-8 text, from being negative where char is signed
    // and so counting as blank.
    return static_cast<unsigned char>(c) <= 32;
}

// Markup that holds no element, and what ends it. The more special beginnings come first.
constexpr struct {
    // "<!" also matches a comment, and would end it at the first ">" inside.
    std::string_view begin, end;
} kSkipped[] = {{"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<!", ">"}, {"<?", ">"}};

// Takes the first "svg" element as the root and stops when that is closed, so whatever follows it
// is ignored. The list is moved out by Read, so a reader serves once.
class ElementReader {
  public:
    explicit ElementReader(std::string_view source) : source_(source) {}

    std::vector<SvgNode> Read() {
        while (!isDone_ && ReadText() && ReadTag()) {
        }
        return std::move(nodes_);
    }

  private:
    bool ReadText() {
        const size_t tag = source_.find('<', position_);
        if (tag == std::string_view::npos) return false;
        // Text goes to the innermost open element, and pieces on both sides of a child are joined:
        // "a", a child, then "c" gives "ac".
        if (!open_.empty()) nodes_[open_.back()].text += source_.substr(position_, tag - position_);
        position_ = tag;
        return true;
    }

    // False when the tag has no end.
    bool ReadTag() {
        const std::string_view rest = source_.substr(position_);
        for (const auto& skipped : kSkipped) {
            if (rest.starts_with(skipped.begin)) return MoveBehind(skipped.end);
        }
        if (!rest.starts_with("</")) return ReadStartTag();
        // An end tag closes the innermost element without a look at its name. Before the root is
        // found nothing is open, so the end tags of a surrounding page just pass.
        if (!open_.empty()) {
            open_.pop_back();
            isDone_ = open_.empty();
        }
        return MoveBehind(">");
    }

    bool MoveBehind(std::string_view end) {
        const size_t found = source_.find(end, position_);
        // Without an end the position goes to the end of the source, and the false answer stops
        // Read.
        position_ = found == std::string_view::npos ? source_.size() : found + end.size();
        return found != std::string_view::npos;
    }

    bool ReadStartTag() {
        ++position_;
        SvgNode node;
        node.name = base::ToLowerAscii(ReadName());
        // Drops a namespace prefix: "svg:rect" becomes "rect". Without a colon, npos + 1 wraps to
        // 0 and nothing is erased.
        node.name.erase(0, node.name.find(':') + 1);
        const std::optional<bool> isEmpty = ReadAttributes(node);
        if (!isEmpty) return false;
        if (open_.empty() && node.name != "svg") return true;  // around the drawing, such as a page that holds it

        // Parents keep indexes, not pointers, because nodes_ may move its elements as it grows.
        const size_t index = nodes_.size();
        if (!open_.empty()) nodes_[open_.back()].children.push_back(static_cast<int32_t>(index));
        nodes_.push_back(std::move(node));
        if (!*isEmpty) open_.push_back(index);
        // An empty root opens nothing, so reading ends at once.
        isDone_ = open_.empty();
        return true;
    }

    std::string_view ReadName() {
        const size_t start = position_;
        while (position_ < source_.size() && !IsBlank(source_[position_]) && source_[position_] != '=' &&
               source_[position_] != '/' && source_[position_] != '>') {
            ++position_;
        }
        return source_.substr(start, position_ - start);
    }

    void SkipBlanks() {
        while (position_ < source_.size() && IsBlank(source_[position_])) ++position_;
    }

    // Reads attributes up to the end of the tag. Returns whether the element is empty; nothing when the tag does not
    // end.
    std::optional<bool> ReadAttributes(SvgNode& node) {
        while (position_ < source_.size()) {
            SkipBlanks();
            const std::string_view name = ReadName();
            SkipBlanks();
            if (position_ >= source_.size()) break;
            const char next = source_[position_++];
            // The position is already behind the ">", so two back is the character before it.
            // There is one in any case, as the tag began with "<".
            if (next == '>') return source_[position_ - 2] == '/';
            if (next != '=') {
                // Steps back onto the first character of the next name. A slash stays consumed, or
                // ReadName would stop at it again and the loop would never move on.
                if (next != '/') --position_;  // an attribute without a value
                continue;
            }
            SkipBlanks();
            if (const std::optional<std::string_view> value = ReadQuoted()) node.attributes.emplace_back(name, *value);
        }
        return std::nullopt;
    }

    std::optional<std::string_view> ReadQuoted() {
        const char quote = position_ < source_.size() ? source_[position_] : '\0';
        if (quote != '"' && quote != '\'') {
            // A value without quotation marks is passed over, and its attribute is left out.
            ReadName();
            return std::nullopt;
        }
        const size_t start = position_ + 1;
        size_t end = source_.find(quote, start);
        // If no closing mark was found this wraps to 0, and the position is set anew below. It
        // then rests on the ">", where ReadAttributes finds the end of the tag.
        position_ = end + 1;
        // A quotation mark that was forgotten costs the rest of this tag, not of the drawing.
        if (end == std::string_view::npos) position_ = end = std::min(source_.find('>', start), source_.size());
        return source_.substr(start, end - start);
    }

    const std::string_view source_;
    size_t position_ = 0;
    std::vector<SvgNode> nodes_;
    // Indexes into nodes_ of the elements not yet closed, outermost first.
    std::vector<size_t> open_;
    bool isDone_ = false;
};

}  // namespace

std::vector<SvgNode> ReadSvgElements(std::string_view source) {
    return ElementReader(source).Read();
}

SvgTree::SvgTree(std::vector<SvgNode> nodes) : nodes_(std::move(nodes)) {
    for (const SvgNode& node : nodes_) {
        const std::string_view id = GetSvgAttribute(node, "id").value_or("");
        // try_emplace keeps the first of several elements with the same id. The index points into
        // nodes_, so the list must not change afterwards.
        if (!id.empty()) idIndex_.try_emplace(id, &node);
    }
}

const SvgNode* SvgTree::Find(std::string_view id, std::string_view name) const {
    const auto found = idIndex_.find(id);
    // An empty name accepts any element. Otherwise it has to be in lower case, like the stored
    // names.
    return found != idIndex_.end() && (name.empty() || found->second->name == name) ? found->second : nullptr;
}

const SvgNode* SvgTree::HrefTarget(const SvgNode& node) const {
    const std::string_view reference = GetSvgHref(node);
    // Only references within the drawing are followed. A bare "#" finds nothing, since empty ids
    // are not indexed.
    return reference.starts_with('#') ? Find(reference.substr(1)) : nullptr;
}

// Starts with the node itself and stops at the first repeat: if a refers to b and b to a, the
// chain is a, b.
SvgTree::Chain SvgTree::CollectHrefChain(const SvgNode& node) const {
    constexpr size_t kLongestChain = 32;
    Chain chain;
    for (const SvgNode* link = &node; link && chain.size() < kLongestChain; link = HrefTarget(*link)) {
        if (std::ranges::count(chain, link)) break;
        chain.push_back(link);
    }
    return chain;
}

std::string_view GetSvgHref(const SvgNode& node) {
    const auto href = GetSvgAttribute(node, "href");
    // A plain "href" goes before "xlink:href", even when it is empty.
    return base::TrimString(href ? *href : GetSvgAttribute(node, "xlink:href").value_or(""));
}

// The nearest link that has the attribute decides, even with an empty value.
std::string_view ChainAttribute(const SvgTree::Chain& chain, std::string_view name) {
    for (const SvgNode* link : chain) {
        if (const auto value = GetSvgAttribute(*link, name)) return *value;
    }
    return {};
}

std::optional<std::string_view> GetSvgAttribute(const SvgNode& node, std::string_view name) {
    for (const auto& [key, value] : node.attributes) {
        // The comparison is exact, since attribute names, unlike element names, keep their case.
        // Of duplicates the first counts.
        if (key == name) return value;
    }
    return std::nullopt;
}

double GetSvgNumberAttribute(const SvgNode& node, std::string_view name, double fallback) {
    const std::optional<std::string_view> text = GetSvgAttribute(node, name);
    // The fallback serves for a missing attribute and for one that cannot be read as a number.
    return text ? base::ParseReal(base::TrimString(*text)).value_or(fallback) : fallback;
}

}  // namespace tavro
