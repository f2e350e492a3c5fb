#include "engine/blocks/sheet/sheet_tags.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <string>
#include <tuple>
#include <utility>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

// Whether most lines that go on below each other at full length are tagged as different paragraphs.
class LineCheck {
  public:
    void Add(const PageSheet& sheet) {
        constexpr double kFarthest = 1.6;
        struct Line {
            uint32_t first, last;
        };
        std::optional<Line> before;
        for (uint32_t first = 0, end = 0; first < sheet.words.size(); first = end) {
            const SheetWord& start = sheet.words[first];
            for (end = first + 1; end < sheet.words.size() && AreOnOneLine(sheet.words[end], start);) ++end;
            if (end == sheet.words.size()) return;
            const Line line{first, end - 1};
            if (before) {
                const SheetWord& above = sheet.words[before->first];
                const double pitch = start.y - above.y;
                if (pitch > 0 && pitch < kFarthest * start.size && AreAtOnePlace(start.left, above.left) &&
                    AreAtOnePlace(sheet.words[line.last].right, sheet.words[before->last].right)) {
                    ++lines_;
                    // A line of two columns ends in another paragraph than it begins.
                    const int32_t block = BlockOf(sheet, first);
                    apart_ += BlockOf(sheet, before->last) != block && BlockOf(sheet, before->first) != block;
                }
            }
            before = line;
        }
    }
    bool AreLinesApart() const { return 2 * apart_ > lines_; }

  private:
    size_t lines_ = 0, apart_ = 0;
};

int32_t TableOf(const PageSheet& sheet, uint32_t word) {
    return sheet.tags[word] ? sheet.tags[word]->cell.table : 0;
}

// Some of the words in a cell may have no tags, as an address behind a link that is there for paper alone.
void FillCells(PageSheet& sheet) {
    std::map<int32_t, Rect> boxes;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        if (const int32_t table = TableOf(sheet, i)) {
            const Rect box{word.left, word.y - word.size, word.right, word.y + word.size / 2};
            const auto [place, isNew] = boxes.try_emplace(table, box);
            if (!isNew) place->second = place->second.United(box);
        }
    }
    for (uint32_t i = 1; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        const int32_t before = TableOf(sheet, i - 1);
        if (!sheet.tags[i] && before && boxes[before].Contains({(word.left + word.right) / 2, word.y}))
            sheet.tags[i] = sheet.tags[i - 1];
    }
}

// Programs repeat the first rows of a table on each page without tags.
class HeadingRows {
  public:
    void Find(PageSheet& sheet) {
        std::map<int32_t, Part> parts;
        for (uint32_t i = 0; i < sheet.words.size(); ++i) {
            if (!TableOf(sheet, i)) continue;
            Part& part = parts[TableOf(sheet, i)];
            part.top = std::min<double>(part.top, sheet.words[i].y);
            part.firstRow = std::min(part.firstRow, sheet.tags[i]->cell.row);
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

    static Rows RowsOf(const PageSheet& sheet, int32_t table) {
        Rows rows;
        for (uint32_t i = 0; i < sheet.words.size(); ++i) {
            const ContentTag* tag = sheet.tags[i];
            if (TableOf(sheet, i) == table && tag->cell.row < kMostRows)
                rows[static_cast<size_t>(tag->cell.row)].push_back(
                    {sheet.words[i].left, std::u16string(TextOfWord(sheet, i)), tag});
        }
        return rows;
    }

    static void Repeat(PageSheet& sheet, const Rows& rows, double top) {
        for (const std::vector<Word>& row : rows) {
            std::vector<std::pair<uint32_t, const ContentTag*>> found;
            for (const Word& word : row) {
                for (uint32_t i = 0; i < sheet.words.size(); ++i) {
                    const SheetWord& other = sheet.words[i];
                    if (sheet.tags[i] || other.y >= top || !AreAtOnePlace(other.left, word.left) ||
                        TextOfWord(sheet, i) != word.text)
                        continue;
                    found.emplace_back(i, word.tag);
                    break;
                }
            }
            if (row.empty() || found.size() < row.size()) return;
            for (const auto& [word, tag] : found) sheet.tags[word] = tag;
        }
    }

    std::map<int32_t, Rows> known_;
};

}  // namespace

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
        for (const SheetWord& word : sheet.words) {
            ++words;
            tagged += sheet.tags.emplace_back(FindTag(tags, sheet.page, word.mark)) != nullptr;
        }
        check.Add(sheet);
    }
    if (2 * tagged <= words || check.AreLinesApart()) {
        for (PageSheet& sheet : sheets) sheet.tags.clear();
        return;
    }
    HeadingRows headings;
    for (PageSheet& sheet : sheets) {
        FillCells(sheet);
        headings.Find(sheet);
    }
}

}  // namespace tavro
