/*
 * Copies block and heading numbers from tags to the words of the sheets, and keeps them only if
 * they hold up for the document as a whole. ApplyTags looks up each word by page and mark through
 * FindTag, while LineCheck gathers over the sheets how often lines that seem to belong together
 * are tagged apart. The verdict falls once, so either all sheets keep their numbers or all lose
 * them.
 */
#include "engine/content/reading/blocks/sheet_tags.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace tavro {
namespace {

// Whether most lines that go on below each other at full length are tagged as different paragraphs.
class LineCheck {
  public:
    void Add(const PageSheet& sheet) {
        constexpr double kSameEdge = 2, kFarthest = 1.6;
        const SheetWord *first = nullptr, *last = nullptr;  // of the line before
        const SheetWord* start = nullptr;
        for (size_t i = 0; i < sheet.words.size(); ++i) {
            const SheetWord& word = sheet.words[i];
            if (start && std::abs(word.y - start->y) < word.size / 2) continue;
            const SheetWord* end = i > 0 ? &sheet.words[i - 1] : nullptr;
            // Both edges must agree and the step down stay below 1.6 sizes: at size 10, baselines
            // 100 and 112 are compared, 100 and 116 are not.
            if (first && start->y - first->y < kFarthest * start->size && start->y > first->y &&
                std::abs(start->left - first->left) < kSameEdge && std::abs(end->right - last->right) < kSameEdge) {
                ++lines_;
                apart_ += last->tagBlock != start->tagBlock;
            }
            first = start;
            last = end;
            start = &word;
        }
    }
    bool AreLinesApart() const { return 2 * apart_ > lines_; }

  private:
    size_t lines_ = 0, apart_ = 0;
};

}  // namespace

// The binary search needs the tags sorted by page and then by mark.
const ContentTag* FindTag(const std::vector<ContentTag>& tags, int32_t page, int32_t mark) {
    if (mark < 0) return nullptr;
    const auto key = [](const ContentTag& tag) { return std::tuple(tag.page, tag.mark); };
    const auto tag = std::ranges::lower_bound(tags, std::tuple(page, mark), {}, key);
    return tag != tags.end() && key(*tag) == std::tuple(page, mark) ? &*tag : nullptr;
}

void ApplyTags(std::vector<PageSheet>& sheets, const std::vector<ContentTag>& tags) {
    if (tags.empty()) return;
    size_t words = 0, tagged = 0;
    LineCheck check;
    for (PageSheet& sheet : sheets) {
        for (SheetWord& word : sheet.words) {
            ++words;
            const ContentTag* tag = FindTag(tags, sheet.page, word.mark);
            if (!tag) continue;
            word.tagBlock = tag->block;
            word.tagHeading = tag->heading;
            ++tagged;
        }
        check.Add(sheet);
    }
    // Exactly half is not enough: of 10 words, 6 must have a tag.
    if (2 * tagged > words && !check.AreLinesApart()) return;
    for (PageSheet& sheet : sheets) {
        for (SheetWord& word : sheet.words) word.tagBlock = word.tagHeading = 0;
    }
}

}  // namespace tavro
