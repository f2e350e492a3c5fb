#include "engine/blocks/paragraphs/item_marks.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/paragraphs/line_aligns.h"
#include "engine/content/reading/characters.h"

namespace tavro {
namespace {

class MarkFinder {
  public:
    explicit MarkFinder(const ColumnLines& column) : column_(column) {}

    std::vector<ItemMark> Find() {
        for (size_t i = 0; i < lines_.size(); ++i) marks_.push_back(MarkOf(i));
        // A number without a wide gap behind it is a mark when its text hangs, or that of another one at this place.
        for (size_t i = 0; i < lines_.size(); ++i) marks_[i].isSure |= marks_[i].isThere && Hangs(i);
        for (size_t i = 0; i < lines_.size(); ++i) {
            const bool isTitle = marks_[i].mark.kind != ListMark::Kind::Bullet && IsCentered(column_, i);
            if (marks_[i].isThere && (!marks_[i].isSure || isTitle)) marks_[i].isThere = HasNeighbour(i);
            if (marks_[i].isThere && !marks_[i].isTagged && IsFirstLineIndented(i)) marks_[i].isThere = false;
        }
        return std::move(marks_);
    }

  private:
    // Whether the tags say that an item of a list begins with this line.
    bool BeginsTaggedItem(size_t i) const {
        const ContentTag* tag = TagOf(sheet_, lines_[i].words[0]);
        const ContentTag* before = i > 0 ? TagOf(sheet_, lines_[i - 1].words.back()) : nullptr;
        return tag && tag->item && !(before && before->item == tag->item);
    }

    ItemMark MarkOf(size_t i) const {
        const SheetLine& line = lines_[i];
        if (line.words.size() < 2) return {};
        const bool isTagged = BeginsTaggedItem(i);
        const std::u16string_view first = FirstWord(sheet_, line);
        std::optional<ListMark> mark = ParseListMark(first);
        const double gap = GapBefore(sheet_, line, 1);
        constexpr double kWide = 0.42;
        // Word processors have an "o" for a bullet.
        const ContentTag* next = TagOf(sheet_, line.words[1]);
        const bool isTaggedSign = isTagged && TagOf(sheet_, line.words[0])->isLabel && !(next && next->isLabel);
        if (!mark && first.size() == 1 && (isTaggedSign || (first == u"o" && gap > kWide * line.size)))
            mark = ListMark{};
        // A row of numbers that end with stops
        const bool isRow = line.words.size() > 3 && line.tabs.size() + 1 == line.words.size();
        if (!mark || isRow) return {};
        const SheetWord& second = column_.WordAt(line, 1);
        const bool isBullet = mark->kind == ListMark::Kind::Bullet;
        const char16_t sign = first[0];
        const bool isPlainDash = sign == u'-' || sign == 0x2013 || sign == 0x2014 || sign == u'*';
        // Within a justified text "12. March" is no item.
        const bool isWider =
            line.words.size() < 3 || std::ranges::count(line.tabs, 1u) || gap > 1.35 * GapBefore(sheet_, line, 2);
        constexpr double kTouching = 0.1;
        const bool isSign = isBullet && !isPlainDash && gap > kTouching * line.size;
        const bool isSure = isTagged || isSign || (gap > kWide * line.size && isWider);
        return {true, isSure, isTagged, *mark, second.left - line.shift};
    }

    bool HasNeighbour(size_t i) const {
        for (size_t k = 0; k < lines_.size(); ++k) {
            if (k != i && marks_[k].isThere && CountsOn(std::min(i, k), std::max(i, k))) return true;
            if (k != i && marks_[k].isThere && marks_[k].isSure && marks_[k].mark.kind == marks_[i].mark.kind &&
                AreAtOnePlace(marks_[k].textLeft, marks_[i].textLeft))
                return true;
        }
        return false;
    }
    // Marks that touch their text leave no room for a list's.
    bool CountsOn(size_t i, size_t next) const {
        constexpr double kTouching = 0.03;  // of the size of letters
        const ListMark &one = marks_[i].mark, &other = marks_[next].mark;
        const auto signOf = [&](size_t k) { return FirstWord(sheet_, lines_[k]).back(); };
        const auto isFree = [&](const SheetLine& line) { return GapBefore(sheet_, line, 1) > kTouching * line.size; };
        return one.kind != ListMark::Kind::Bullet && one.kind == other.kind && one.value + 1 == other.value &&
               signOf(i) == signOf(next) && AreAtOnePlace(lines_[i].left, lines_[next].left) && isFree(lines_[i]) &&
               isFree(lines_[next]);
    }

    // Whether the next lines begin below the text behind a mark, and not just with an indent. Below Chinese and
    // Japanese marks they may begin a little before or behind it.
    bool Hangs(size_t i) const {
        const SheetWord& text = column_.WordAt(lines_[i], 1);
        const bool isWide = IsIdeographic(sheet_.text[text.start]);
        const double reach = isWide ? 1.1 * lines_[i].size : kAtOnePlace;
        const auto hangs = [&](size_t k) { return std::abs(lines_[k].left - marks_[i].textLeft) < reach; };
        return i + 1 < lines_.size() && hangs(i + 1) && lines_[i + 1].left > lines_[i].left + kAtOnePlace &&
               (i + 2 == lines_.size() || hangs(i + 2) || marks_[i + 2].isThere) &&
               column_.sides.right - lines_[i].right < column_.starts[i + 1].need + 0.5;
    }

    // A text that begins with "a." and goes on at the column's side.
    bool IsFirstLineIndented(size_t i) const {
        if (i + 1 == lines_.size() || marks_[i + 1].isThere) return false;
        const SheetLine &line = lines_[i], &next = lines_[i + 1];
        return next.left < line.left - 0.5 * line.size && AreAsLarge(next.size, line.size) &&
               next.y - line.y < kToNextLine * line.size &&
               column_.sides.right - line.right < column_.starts[i + 1].need + 0.5;
    }

    const ColumnLines& column_;
    const PageSheet& sheet_ = column_.sheet;
    const std::vector<SheetLine>& lines_ = column_.lines;
    std::vector<ItemMark> marks_;
};

}  // namespace

std::vector<ItemMark> FindItemMarks(const ColumnLines& column) {
    return MarkFinder(column).Find();
}

}  // namespace tavro
