/*
 * Decides for each hyphen at the end of a line whether it only divides a word or belongs to it,
 * and marks the second kind with kWordHyphen. HyphenFinder first collects the joints, then counts
 * how their words are written elsewhere in the document, and writes its verdicts into the text of
 * the sheets last. RestoreHyphens later turns such a mark at the very end of a paragraph back into
 * a plain hyphen.
 */
#include "engine/content/reading/blocks/divided_words.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/base/text.h"

namespace tavro {
namespace {

bool IsHyphen(char16_t unit) {
    return unit == u'-' || unit == kWordHyphen;
}

// The letters from the first to the last one, with hyphens between them.
std::u16string_view Bare(std::u16string_view word) {
    while (!word.empty() && !base::IsLetterOrDigit(word.front())) word.remove_prefix(1);
    while (!word.empty() && !base::IsLetterOrDigit(word.back())) word.remove_suffix(1);
    return word;
}

struct Joint {
    // Points into the text of a sheet, which must not change its length while joints are kept.
    char16_t* hyphen;
    std::u16string word;  // as one
};
// How often a word stands in the document within a line.
struct Uses {
    size_t whole = 0, hyphened = 0;
};

class HyphenFinder {
  public:
    void Find(std::vector<PageSheet>& sheets) {
        for (PageSheet& sheet : sheets) FindJoints(sheet);
        if (joints_.empty()) return;
        // Counting comes after all joints are found, since only words of joints are counted, and
        // before any hyphen is rewritten.
        for (const PageSheet& sheet : sheets) CountUses(sheet);
        size_t divided = 0, hyphened = 0;
        for (const Joint& joint : joints_) {
            const Uses& uses = uses_[joint.word];
            divided += uses.whole > uses.hyphened;
            hyphened += uses.hyphened > uses.whole;
        }
        // Whether lines end with hyphens more often than words with hyphens come about.
        constexpr size_t kLeastPart = 50, kLeastKnown = 3;  // one line in so many
        // With three or more joints decided by their words, the majority speaks for the rest, and
        // a tie means divided. With fewer, their share of line ends decides: over 1000 line ends,
        // 21 joints count as divisions and 20 don't.
        const bool areDivided =
            divided + hyphened >= kLeastKnown ? divided >= hyphened : kLeastPart * joints_.size() > lines_;
        for (const Joint& joint : joints_) {
            const Uses& uses = uses_[joint.word];
            // The word's own uses come first. The general verdict serves only where both spellings
            // are equally frequent, or neither occurs.
            const bool isDivided = uses.whole == uses.hyphened ? areDivided : uses.whole > uses.hyphened;
            *joint.hyphen = isDivided ? u'-' : kWordHyphen;
        }
    }

  private:
    static std::u16string_view TextOf(const PageSheet& sheet, const SheetWord& word) {
        return std::u16string_view(sheet.text).substr(word.start, word.end - word.start);
    }

    void FindJoints(PageSheet& sheet) {
        for (size_t i = 0; i + 1 < sheet.words.size(); ++i) {
            const SheetWord &word = sheet.words[i], &next = sheet.words[i + 1];
            // Two neighbors whose heights differ by less than half the size stand in one line, so
            // no line ends between them.
            if (std::abs(word.y - next.y) < word.size / 2) continue;
            ++lines_;
            const std::u16string_view text = TextOf(sheet, word), after = TextOf(sheet, next);
            // A joint needs a letter before the hyphen and a small letter after it, which leaves
            // out dashes, number ranges and most names.
            if (text.size() < 2 || !IsHyphen(text.back()) || !base::IsLetter(text[text.size() - 2]) ||
                !base::IsLowerCase(after[0]))
                continue;
            std::u16string whole = base::Folded(Bare(text)) + base::Folded(Bare(after));
            // Inner hyphens go too, so that both spellings share one key: "mother-in-" and "law"
            // give "motherinlaw".
            std::erase_if(whole, IsHyphen);
            joints_.push_back({&sheet.text[word.end - 1], std::move(whole)});
            uses_.try_emplace(joints_.back().word);
        }
    }

    void CountUses(const PageSheet& sheet) {
        for (const SheetWord& word : sheet.words) {
            // Bare cuts a hyphen at the end, so the first half of a divided word doesn't count as
            // a use with a hyphen.
            const std::u16string_view text = Bare(TextOf(sheet, word));
            const size_t hyphen = text.find_first_of(u"-\u2010");
            std::u16string whole = base::Folded(text);
            std::erase_if(whole, IsHyphen);
            const auto uses = uses_.find(whole);
            if (uses != uses_.end()) ++(hyphen == text.npos ? uses->second.whole : uses->second.hyphened);
        }
    }

    std::vector<Joint> joints_;
    std::unordered_map<std::u16string, Uses> uses_;
    size_t lines_ = 0;
};

}  // namespace

void FindWordHyphens(std::vector<PageSheet>& sheets) {
    HyphenFinder().Find(sheets);
}

void RestoreHyphens(DocumentBlocks& document) {
    const auto restore = [](ParagraphBlock& text) {
        // Only the last character of the last piece matters, as no line of the same paragraph
        // follows it. The paragraphs in table cells are treated alike.
        if (!text.pieces.empty() && text.pieces.back().text.ends_with(kWordHyphen))
            text.pieces.back().text.back() = u'-';
    };
    for (DocumentSection& section : document.sections) {
        for (DocumentBlock& block : section.blocks) {
            if (auto* text = std::get_if<ParagraphBlock>(&block)) restore(*text);
            auto* table = std::get_if<TableBlock>(&block);
            if (!table) continue;
            for (TableRowBlock& row : table->rows) {
                for (TableCellBlock& cell : row.cells) std::ranges::for_each(cell.paragraphs, restore);
            }
        }
    }
}

}  // namespace tavro
