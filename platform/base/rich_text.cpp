/*
 * Flattens a parsed rich text into plain text and keeps, byte for byte, the element each character
 * came from. PlainText walks the tree recursively in document order and appends to one buffer,
 * while a parallel vector of owners follows it. Line ends are put off: the end of a block only
 * sets a flag, and the next block or the next visible word writes the break, so the last paragraph
 * leaves no empty line behind it. Trimming touches the text alone, and the owners are cut to its
 * length later.
 */
#include "platform/base/rich_text.h"

#include <algorithm>
#include <utility>

#include "platform/base/text.h"

namespace base {
namespace {

constexpr std::string_view kBlanks = " \t\r\n";
constexpr std::string_view kBlocks[] = {"p", "div", "li", "ul", "ol", "h1", "h2", "h3", "h4", "h5", "h6"};

class PlainText {
  public:
    void Add(const XmlElement& element) {
        const XmlElement* const around = std::exchange(owner_, &element);
        const bool isBlock = std::ranges::count(kBlocks, element.name) > 0;
        if (isBlock) BeginBlock();
        size_t done = 0;
        // A child's offset is its place in the parent's text. With the text "ab cd" and a child at
        // 3, "ab " comes first, then the child, then "cd".
        for (const XmlElement& child : element.children) {
            AddWords(std::string_view(element.text).substr(done, child.offset - done));
            done = child.offset;
            Add(child);
            owner_ = &element;
        }
        AddWords(std::string_view(element.text).substr(done));
        if (element.name == "br") {
            BreakLine();
            isBehindBreak_ = true;
        }
        if (isBlock) EndBlock();
        owner_ = around;
    }

    OwnedText Take() {
        TrimLine();
        // TrimLine may have shortened the text, and both must leave here with equal lengths.
        owners_.resize(text_.size());
        return {std::move(text_), std::move(owners_)};
    }

  private:
    void BeginBlock() {
        // The first block, and one that already stands at the start of a line, needs no break.
        if (isBlockDone_ || (!text_.empty() && text_.back() != '\n')) BreakLine();
    }

    // A <br/> at the end of a paragraph gives no line of its own.
    void EndBlock() {
        // The last character is the break of the <br/> itself, since blanks behind a line end are
        // not appended.
        if (isBehindBreak_) text_.pop_back();
        isBehindBreak_ = false;
        isBlockDone_ = true;
    }

    void BreakLine() {
        TrimLine();
        Append('\n', nullptr);
        isBlockDone_ = isBehindBreak_ = false;
    }

    void Append(char c, const XmlElement* owner) {
        owners_.resize(text_.size());  // what was taken back from the text
        text_ += c;
        owners_.push_back(owner);
    }

    // With nothing but blanks, or no text, the search gives npos, and npos + 1 is 0, so the whole
    // text goes.
    void TrimLine() { text_.erase(text_.find_last_not_of(' ') + 1); }

    // A run of blanks counts as one, and as none at the edges of a line.
    void AddWords(std::string_view words) {
        // Blanks between two blocks are mere layout and must not open a line.
        if (isBlockDone_ && words.find_first_not_of(kBlanks) != words.npos) BreakLine();
        for (const char c : words) {
            const bool isBlank = kBlanks.find(c) != kBlanks.npos;
            if (!isBlank) {
                Append(c, owner_);
                isBehindBreak_ = false;
            } else if (!text_.empty() && text_.back() != ' ' && text_.back() != '\n') {
                Append(' ', owner_);
            }
        }
    }

    std::string text_;
    std::vector<const XmlElement*> owners_;
    const XmlElement* owner_ = nullptr;
    bool isBlockDone_ = false;    // what follows stands on a new line
    bool isBehindBreak_ = false;  // nothing followed a <br/> yet
};

}  // namespace

std::string PlainTextOf(const XmlElement& richText) {
    return TextWithOwners(richText).text;
}

OwnedText TextWithOwners(const XmlElement& richText) {
    PlainText text;
    text.Add(richText);
    return text.Take();
}

std::u16string PlainTextOfRichText(std::u16string_view source) {
    const std::optional<XmlElement> body = ParseXml(EncodeUtf8(source));
    return body ? DecodeUtf8(PlainTextOf(*body)) : std::u16string();
}

}  // namespace base
