/*
 * Computes where the buttons of one tab go at a given width and dpi. The button table is cut into
 * groups, each group is placed in columns from left to right, and whole groups that don't fit move
 * from the right end into an overflow list behind a "more" button. Text widths decide the button
 * widths, so labels are measured, and broken into two lines, before anything is placed.
 */
#include "app/chrome/ribbon_layout.h"

#include <algorithm>
#include <cstring>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

constexpr int kLeft = 13, kTop = 5;
constexpr int kLargeHeight = 80, kLargeWidth = 54, kLargePadding = 6;
constexpr int kSmallHeight = 26, kSmallPitch = 27, kSmallRows = 3, kSmallPadding = 7, kSmallGap = 6;
constexpr int kColumnGap = 2, kGroupGap = 7;
constexpr int kMenuArrow = 12;
constexpr int kOneLineWithArrow = 70;  // wider labels of drop-downs are broken
constexpr int kMoreWidth = 54;

Font LabelFont(int dpi) {
    return ChromeFont(12, dpi);
}

// Text is measured at the real dpi already, so only the fixed parts are scaled. A large button is
// at least 54 wide at 96 dpi: text of 30 gives 54, text of 60 gives 60 + 2 * 6 = 72.
int ButtonWidth(const RibbonButton& button, int dpi) {
    if (button.isSmall) {
        const int text = TextWidth(base::DecodeUtf8(LabelOf(button)), LabelFont(dpi));
        return ScaleToDpi(kSmallPadding + kSmallIcon + kSmallGap + kSmallPadding + (*button.menuId ? kMenuArrow : 0),
                          dpi) +
               text;
    }
    int text = 0;
    for (const std::u16string& line : LabelLines(button, dpi)) text = std::max(text, TextWidth(line, LabelFont(dpi)));
    return std::max(ScaleToDpi(kLargeWidth, dpi), text + 2 * ScaleToDpi(kLargePadding, dpi));
}

// One group from `left` on, large buttons as columns of their own, small ones three in a column. Returns its right
// edge.
int PlaceGroup(std::span<const RibbonButton> group, int left, int top, int dpi, std::vector<PlacedButton>& placed) {
    const auto px = [&](int length) { return ScaleToDpi(length, dpi); };
    int x = left, columnRight = left, row = 0;
    for (const RibbonButton& button : group) {
        if (!button.isSmall || row == kSmallRows) {
            // The first button stays at `left`, as columnRight equals x then. After a large button
            // from 13 to 67, the next column starts at 69.
            x = columnRight > x ? columnRight + px(kColumnGap) : x;
            row = 0;
        }
        const int y = top + px(kTop) + row * px(kSmallPitch), width = ButtonWidth(button, dpi);
        placed.push_back({&button, {x, y, x + width, y + px(button.isSmall ? kSmallHeight : kLargeHeight)}});
        columnRight = std::max(columnRight, x + width);
        // A large button fills its column, so that a small one after it starts a new one. Three
        // small rows end at 2 * 27 + 26 = 80, level with a large button.
        row = button.isSmall ? row + 1 : kSmallRows;
    }
    return columnRight;
}

// Small buttons of one column are equally wide, so that their marks line up.
void AlignColumns(std::vector<PlacedButton>& placed, size_t first) {
    // An equal left edge means the same column. Starting at `first` leaves earlier groups alone,
    // and no button grows past the right edge that PlaceGroup returned.
    for (size_t i = first; i < placed.size(); ++i) {
        for (size_t j = first; j < placed.size(); ++j) {
            if (placed[i].rect.left == placed[j].rect.left) {
                placed[i].rect.right = std::max(placed[i].rect.right, placed[j].rect.right);
            }
        }
    }
}

// A group is a run of neighbours in the table with the same tab and group; entries kept apart
// there form separate groups.
std::vector<std::span<const RibbonButton>> GroupsOf(const char* tab) {
    std::vector<std::span<const RibbonButton>> groups;
    const std::span<const RibbonButton> all = RibbonButtons();
    for (size_t i = 0; i < all.size();) {
        size_t end = i + 1;
        while (end < all.size() && !std::strcmp(all[end].tab, all[i].tab) && all[end].group == all[i].group) ++end;
        if (!std::strcmp(all[i].tab, tab)) groups.push_back(all.subspan(i, end - i));
        i = end;
    }
    return groups;
}

}  // namespace

std::vector<std::u16string> LabelLines(const RibbonButton& button, int dpi) {
    const std::u16string label = base::DecodeUtf8(LabelOf(button));
    const int whole = TextWidth(label, LabelFont(dpi));
    if (*button.menuId && whole <= ScaleToDpi(kOneLineWithArrow, dpi)) return {label};
    std::vector<std::u16string> best{label};
    int narrowest = whole;
    for (size_t blank = label.find(u' '); blank != label.npos; blank = label.find(u' ', blank + 1)) {
        const std::u16string first = label.substr(0, blank), second = label.substr(blank + 1);
        const int width = std::max(TextWidth(first, LabelFont(dpi)), TextWidth(second, LabelFont(dpi)));
        // On a tie the later blank wins. With a whole width of 90, breaks into 30 and 57 or 60 and
        // 27 compare as 57 and 60, so the first is kept.
        if (width > narrowest) continue;
        narrowest = width;
        best = {first, second};
    }
    return best;
}

RibbonLayout LayOutTab(const char* tab, int width, int top, int dpi) {
    const auto px = [&](int length) { return ScaleToDpi(length, dpi); };
    RibbonLayout layout;
    const std::vector<std::span<const RibbonButton>> groups = GroupsOf(tab);
    std::vector<size_t> ends;  // buttons placed after each group
    std::vector<int> rights;
    int x = px(kLeft);
    for (const std::span<const RibbonButton>& group : groups) {
        const size_t first = layout.buttons.size();
        const int right = PlaceGroup(group, x, top, dpi, layout.buttons);
        AlignColumns(layout.buttons, first);
        ends.push_back(layout.buttons.size());
        rights.push_back(right);
        x = right + 2 * px(kGroupGap) + 1;
    }
    const int margin = px(kGroupGap), room = width - margin;
    size_t fitting = groups.size();
    if (!rights.empty() && rights.back() > room) {
        // Room for the "more" button is taken off only when something doesn't fit. With a width of
        // 800, room is 793; groups ending at 300, 600 and 850 then have to stay within 793 - 69 =
        // 724, so two remain.
        const int reserved = px(kMoreWidth) + 2 * px(kGroupGap) + 1;
        while (fitting > 0 && rights[fitting - 1] > room - reserved) --fitting;
    }
    // The last group that fits gets a separator too when the "more" button follows it.
    for (size_t group = 0; group + 1 < groups.size() && group < fitting; ++group) {
        layout.separators.push_back(rights[group] + px(kGroupGap));
    }
    if (fitting == groups.size()) return layout;
    const size_t kept = fitting ? ends[fitting - 1] : 0;
    // The overflow has to be copied before resize drops these buttons.
    for (size_t i = kept; i < layout.buttons.size(); ++i) layout.overflow.push_back(layout.buttons[i].button);
    layout.buttons.resize(kept);
    const int left = fitting ? rights[fitting - 1] + 2 * px(kGroupGap) + 1 : px(kLeft);
    layout.more = {left, top + px(kTop), left + px(kMoreWidth), top + px(kTop) + px(kLargeHeight)};
    return layout;
}

}  // namespace rireriredor
