#include "engine/blocks/sheet/sheet_tags.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>

#include "engine/api/geometry.h"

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
            if (first && start->y - first->y < kFarthest * start->size && start->y > first->y &&
                std::abs(start->left - first->left) < kSameEdge && std::abs(end->right - last->right) < kSameEdge) {
                ++lines_;
                // A line of two columns ends in another paragraph than it begins.
                apart_ += BlockOf(*last) != BlockOf(*start) && BlockOf(*first) != BlockOf(*start);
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

// Some of the words in a cell may have no tags, as an address behind a link that is there for paper alone.
void FillCells(PageSheet& sheet) {
    std::map<int32_t, Rect> boxes;
    for (const SheetWord& word : sheet.words) {
        if (!word.tag || !word.tag->cell.table) continue;
        const Rect box{word.left, word.y - word.size, word.right, word.y + word.size / 2};
        const auto [place, isNew] = boxes.try_emplace(word.tag->cell.table, box);
        if (!isNew) place->second = place->second.United(box);
    }
    for (size_t i = 1; i < sheet.words.size(); ++i) {
        SheetWord& word = sheet.words[i];
        const ContentTag* before = sheet.words[i - 1].tag;
        if (!word.tag && before && before->cell.table &&
            boxes[before->cell.table].Contains({(word.left + word.right) / 2, word.y}))
            word.tag = before;
    }
}

// Programs repeat the first rows of a table on each page without tags.
class HeadingRows {
  public:
    void Find(PageSheet& sheet) {
        std::map<int32_t, Part> parts;
        for (const SheetWord& word : sheet.words) {
            if (!word.tag || !word.tag->cell.table) continue;
            Part& part = parts[word.tag->cell.table];
            part.top = std::min<double>(part.top, word.y);
            part.firstRow = std::min(part.firstRow, word.tag->cell.row);
        }
        for (const auto& [table, part] : parts) {
            if (part.firstRow > 0) {
                Repeat(sheet, known_[table], part.top);
            } else {
                known_.try_emplace(table, RowsOf(sheet, table));
            }
        }
    }

  private:
    static constexpr int32_t kMostRows = 4;
    struct Part {
        double top = HUGE_VAL;
        int32_t firstRow = INT32_MAX;
    };
    struct Word {
        double left;
        std::u16string text;
        const ContentTag* tag;
    };
    using Rows = std::array<std::vector<Word>, kMostRows>;

    static std::u16string_view TextOf(const PageSheet& sheet, const SheetWord& word) {
        return std::u16string_view(sheet.text).substr(word.start, word.end - word.start);
    }

    static Rows RowsOf(const PageSheet& sheet, int32_t table) {
        Rows rows;
        for (const SheetWord& word : sheet.words) {
            if (word.tag && word.tag->cell.table == table && word.tag->cell.row < kMostRows)
                rows[static_cast<size_t>(word.tag->cell.row)].push_back(
                    {word.left, std::u16string(TextOf(sheet, word)), word.tag});
        }
        return rows;
    }

    static void Repeat(PageSheet& sheet, const Rows& rows, double top) {
        constexpr double kSamePlace = 2;
        for (const std::vector<Word>& row : rows) {
            std::vector<std::pair<SheetWord*, const ContentTag*>> found;
            for (const Word& word : row) {
                const auto same = std::ranges::find_if(sheet.words, [&](const SheetWord& other) {
                    return !other.tag && other.y < top && std::abs(other.left - word.left) < kSamePlace &&
                           TextOf(sheet, other) == word.text;
                });
                if (same != sheet.words.end()) found.emplace_back(&*same, word.tag);
            }
            if (row.empty() || found.size() < row.size()) return;
            for (const auto& [word, tag] : found) word->tag = tag;
        }
    }

    std::map<int32_t, Rows> known_;
};

}  // namespace

int32_t BlockOf(const SheetWord& word) {
    return word.tag ? word.tag->block : 0;
}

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
            word.tag = FindTag(tags, sheet.page, word.mark);
            tagged += word.tag != nullptr;
        }
        check.Add(sheet);
    }
    if (2 * tagged <= words || check.AreLinesApart()) {
        for (PageSheet& sheet : sheets) {
            for (SheetWord& word : sheet.words) word.tag = nullptr;
        }
        return;
    }
    HeadingRows headings;
    for (PageSheet& sheet : sheets) {
        FillCells(sheet);
        headings.Find(sheet);
    }
}

}  // namespace tavro
