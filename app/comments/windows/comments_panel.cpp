/*
 * Draws a scrolling list of comments under a bar of sort buttons and hands what the user does to
 * the host. RebuildRows turns the host's comments into rows, Layout turns these into their tops,
 * and ScrollTo fits the scroll position to them; painting, hit tests and keys rely on that order,
 * as they index both vectors alike. Buttons and rows share one numbering of items, buttons first.
 * The panel keeps one selected id for keys and speech, while the host is asked which comments are
 * selected and does the deleting and opening.
 */
#include "app/comments/windows/comments_panel.h"

#include <algorithm>

#include "app/chrome/control_input.h"
#include "app/chrome/theme.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/windows/comment_colours.h"
#include "app/shell/window/bands.h"
#include "engine/api/annotation_codes.h"
#include "platform/base/numbers.h"

namespace rireriredor::comments {
namespace {

// Measures at 96 dpi.
constexpr int kBarHeight = 28, kHeaderHeight = 22, kRowHeight = 42, kMargin = 10, kIconSize = 16, kKeyPage = 200,
              kLeastName = 56, kLeastType = 30;
constexpr int kSemibold = 600;
// In the order of CommentSortMode, since the index of a button is cast to it.
constexpr const char16_t* kSortNames[] = {u"Page", u"Author", u"Type"};

Font TitleFont() {
    return ChromeFont(11, WindowDpi(), kSemibold);
}

Font BodyFont() {
    return ChromeFont(11, WindowDpi());
}

Font SmallFont() {
    return ChromeFont(10, WindowDpi());
}

void PaintEmptyHint(const Painter& painter, int width) {
    painter.Paragraph(
        u"This document has no comments.\n\nNotes and markup added from the Comment tab are listed here.",
        {Scaled(12), Scaled(kBarHeight) + Scaled(16), width - Scaled(12), Scaled(kBarHeight) + Scaled(120)}, BodyFont(),
        BasePalette().secondaryText);
}

}  // namespace

CommentsPanel::CommentsPanel(PanelHost& host)
    : ChildWindow(u"TavroCommentsPanel", {.scrollBar = true, .doubleClicks = true}), host_(host) {
    tooltip_.Create(Window());
}

void CommentsPanel::RebuildRows() {
    rows_ = BuildPanelRows(host_.Comments(), sortMode_);
    commentCount_ = std::ranges::count_if(rows_, [](const CommentsPanelRow& row) { return !row.IsHeader(); });
    Layout();
}

void CommentsPanel::Layout() {
    const int header = Scaled(kHeaderHeight), comment = Scaled(kRowHeight);
    // Keeps the leading 0 and adds the bottom of each row, so there is one entry more than rows.
    // At 96 dpi a header and a comment give 0, 22, 64.
    tops_.resize(1);
    for (const CommentsPanelRow& row : rows_) tops_.push_back(tops_.back() + (row.IsHeader() ? header : comment));
    ScrollTo(scrollPos_);
}

void CommentsPanel::Select(int32_t id, bool scrollIntoView) {
    selected_ = id;
    const size_t row = SelectedRow();
    // Scrolls as little as is needed. With a view of 100 at position 0, a row from 126 to 168
    // gives 68. A row above the view gives its own top, which also wins when the row is higher
    // than the view.
    if (scrollIntoView && row < rows_.size())
        ScrollTo(std::min(std::max(scrollPos_, tops_[row + 1] - ViewHeight()), tops_[row]));
    Repaint();
}

int CommentsPanel::ViewHeight() const {
    return std::max(ClientRect().bottom - Scaled(kBarHeight), 1);
}

size_t CommentsPanel::RowAt(int y) const {
    // A point in the bar counts as the top of the view, so that RowAt(0) is the first row to
    // paint. With tops 0, 22, 64, a place of 30 gives row 1; one below the last row gives
    // rows_.size(), which callers must test.
    const int inList = std::max(y - Scaled(kBarHeight), 0) + scrollPos_;
    return static_cast<size_t>(std::ranges::upper_bound(tops_, inList) - tops_.begin()) - 1;
}

size_t CommentsPanel::SelectedRow() const {
    // rows_.size() stands for no selection; an id whose row is gone ends there as well.
    if (selected_ == kNoComment) return rows_.size();
    return static_cast<size_t>(std::ranges::find(rows_, selected_, &CommentsPanelRow::id) - rows_.begin());
}

RECT CommentsPanel::RowRect(size_t row) const {
    const int offset = Scaled(kBarHeight) - scrollPos_;
    return {0, tops_[row] + offset, ClientRect().right, tops_[row + 1] + offset};
}

void CommentsPanel::ScrollTo(int position) {
    // Fewer rows or a higher window may leave the old position too far down; this pulls it back
    // for every caller.
    scrollPos_ = std::clamp(position, 0, std::max(tops_.back() - ViewHeight(), 0));
    SetScroll({.content = tops_.back(), .position = scrollPos_, .line = Scaled(kRowHeight), .page = ViewHeight()});
    Repaint();
}

// Whether the bar is too narrow for all words. Then the number of comments takes the place of the word before the
// buttons.
bool CommentsPanel::IsBarNarrow() const {
    // Must add up to what LayoutSortButtons lays out: 40 is the room before the first button, 16
    // the 12 of padding and 4 of gap for each.
    int width = Scaled(40) + Scaled(kMargin) + TextWidth(base::IntToWide(commentCount_), SmallFont());
    for (const char16_t* name : kSortNames) width += Scaled(16) + TextWidth(name, SmallFont());
    return width > ClientRect().right;
}

std::array<RECT, CommentsPanel::kSortButtons> CommentsPanel::LayoutSortButtons() const {
    std::array<RECT, kSortButtons> buttons;
    int left = IsBarNarrow() ? Scaled(4) : Scaled(40);
    for (size_t i = 0; i < buttons.size(); ++i) {
        const int right = left + Scaled(12) + TextWidth(kSortNames[i], SmallFont());
        buttons[i] = {left, Scaled(4), right, Scaled(kBarHeight) - Scaled(4)};
        left = right + Scaled(4);
    }
    return buttons;
}

void CommentsPanel::Paint(const Painter& painter) {
    const RECT client = ClientRect();
    painter.Fill(client, BasePalette().background);
    // While more comments are to come, an empty list proves nothing, so the hint waits.
    if (rows_.empty() && !host_.AreMoreToCome()) PaintEmptyHint(painter, client.right);
    for (size_t row = RowAt(0); row < rows_.size() && RowRect(row).top < client.bottom; ++row)
        rows_[row].IsHeader() ? PaintHeader(painter, row) : PaintComment(painter, row);
    PaintSortBar(painter);  // over a row that is partly scrolled out
}

void CommentsPanel::PaintSortBar(const Painter& painter) const {
    const Palette& colours = BasePalette();
    const int width = ClientRect().right, height = Scaled(kBarHeight);
    painter.Fill({0, 0, width, height}, colours.background);
    painter.Fill({0, height - 1, width, height}, colours.border);
    if (!IsBarNarrow())
        painter.Text(u"Sort:", {Scaled(kMargin), 0, Scaled(40), height}, SmallFont(), colours.secondaryText);
    const std::array<RECT, kSortButtons> buttons = LayoutSortButtons();
    for (int i = 0; i < kSortButtons; ++i) {
        const RECT& button = buttons[static_cast<size_t>(i)];
        const bool isChosen = i == static_cast<int>(sortMode_);
        if (isChosen || i == HoveredItem()) painter.Fill(button, isChosen ? colours.pressedFill : colours.hoverFill);
        painter.Text(kSortNames[i], button, SmallFont(), colours.text, TextAlign::Centre);
    }
    painter.Text(base::IntToWide(commentCount_), {buttons.back().right, 0, width - Scaled(kMargin), height},
                 SmallFont(), colours.secondaryText, TextAlign::Right);
}

void CommentsPanel::PaintHeader(const Painter& painter, size_t row) const {
    const RECT r = RowRect(row);
    const int labelLeft = r.right - Scaled(40);
    painter.Fill(r, IsDarkMode() ? 0x322C2C : 0xF3F0F0);
    painter.Text(rows_[row].title, {Scaled(kMargin), r.top, labelLeft, r.bottom}, TitleFont(), BasePalette().text);
    painter.Text(rows_[row].rightLabel, {labelLeft, r.top, r.right - Scaled(kMargin), r.bottom}, SmallFont(),
                 BasePalette().secondaryText, TextAlign::Right);
}

void CommentsPanel::PaintComment(const Painter& painter, size_t row) const {
    const Palette& colours = BasePalette();
    const CommentsPanelRow& comment = rows_[row];
    const RECT r = RowRect(row);
    // The host is asked, since several comments may be selected; `selected_` holds just one id.
    if (host_.IsSelected(comment.id)) {
        painter.Fill(r, colours.pressedFill);
        painter.Fill({0, r.top + Scaled(4), Scaled(3), r.bottom - Scaled(4)}, CurrentChromeColours().accent);
    } else if (HoveredItem() - kSortButtons == static_cast<int>(row)) {
        painter.Fill(r, colours.hoverFill);
    }
    constexpr int kDeepest = 3;
    const int margin = Scaled(kMargin), size = Scaled(kIconSize),
              indented = margin + std::min(comment.depth, kDeepest) * Scaled(14);
    const RECT icon{indented, r.top + Scaled(6), indented + size, r.top + Scaled(6) + size};
    if (comment.color != tavro::kNoColor) painter.Fill(icon, TintColor(comment.color, IsDarkMode()));
    painter.Icon(AppIcons().GetIcon(comment.iconName, size), icon, size);

    const int left = icon.right + Scaled(8), right = r.right - margin, top = r.top + Scaled(4),
              middle = r.top + Scaled(21);
    // The label gets at least the last 44 before the edge, and more when its text is wider. With a
    // right edge of 300 at 96 dpi, a text of 60 starts at 228, one of 20 at 256.
    const int labelLeft =
        std::min(r.right - Scaled(44), right - TextWidth(comment.rightLabel, SmallFont()) - Scaled(2));
    const std::u16string behindName = u"  \u00B7  " + comment.type;
    const int room = labelLeft - left - Scaled(2), besideType = room - TextWidth(behindName, TitleFont());
    const int nameWidth = comment.title.empty() ? 0 : std::min(TextWidth(comment.title, TitleFont()) + 1, room);
    // Where not even a short name has room beside the type, it goes first: the icon tells the type as well.
    const bool isTypeWhole = besideType >= std::min(nameWidth, Scaled(kLeastName));
    // At 96 dpi, with room for 200 and a type of 60, a name of 180 is cut to 140. With room for
    // 100, only 40 are left beside the type, less than 56: the name takes all 100 and the type is
    // left out.
    const int typeLeft = left + (isTypeWhole ? std::min(nameWidth, besideType) : nameWidth);
    if (nameWidth) painter.Text(comment.title, {left, top, typeLeft, middle}, TitleFont(), colours.text);
    if (isTypeWhole || labelLeft - typeLeft >= Scaled(kLeastType))
        painter.Text(nameWidth ? behindName : comment.type, {typeLeft, top, labelLeft, middle}, TitleFont(),
                     colours.text);
    painter.Text(comment.rightLabel, {labelLeft, top, right, middle}, SmallFont(), colours.secondaryText,
                 TextAlign::Right);
    const std::u16string text = TextOf(comment);
    painter.Text(text.empty() ? u"(no text)" : text, {left, middle, right, r.bottom - Scaled(3)}, BodyFont(),
                 text.empty() ? colours.secondaryText : colours.text);
    painter.Fill({margin, r.bottom - 1, right, r.bottom}, colours.border);
}

std::u16string CommentsPanel::TextOf(const CommentsPanelRow& comment) const {
    // Words under a mark are fetched here, for a row that is painted or spoken, rather than for
    // the whole list in RebuildRows. Where there are none, the row's own text serves.
    const std::u16string words = comment.isBareMark ? FlattenRowText(host_.WordsUnder(comment.id)) : u"";
    return words.empty() ? comment.text : words;
}

std::optional<ChildWindow::SpokenRow> CommentsPanel::FocusedRow() {
    const size_t row = SelectedRow();
    // With nothing selected the list speaks by its count, as "no comments" or "1 comment".
    if (row >= rows_.size()) {
        const std::u16string count = commentCount_ ? base::IntToWide(commentCount_) : u"no";
        return SpokenRow{kNoComment, count + (commentCount_ == 1 ? u" comment" : u" comments"), ClientRect()};
    }
    const CommentsPanelRow& comment = rows_[row];
    std::u16string name = comment.type;
    for (const std::u16string& part : {comment.title, TextOf(comment), comment.rightLabel})
        if (!part.empty()) name += u", " + part;
    return SpokenRow{comment.id, name, RowRect(row)};
}

// Gives the index of a button, kSortButtons plus the row for a comment, or -1 for a header or an
// empty place. Whoever uses a row takes the same offset off again.
int CommentsPanel::ItemAt(POINT point) const {
    if (point.y >= Scaled(kBarHeight)) {
        const size_t row = RowAt(point.y);
        return row < rows_.size() && !rows_[row].IsHeader() ? kSortButtons + static_cast<int>(row) : -1;
    }
    const std::array<RECT, kSortButtons> buttons = LayoutSortButtons();
    const auto hit =
        std::ranges::find_if(buttons, [&](const RECT& r) { return point.x >= r.left && point.x < r.right; });
    return hit == buttons.end() ? -1 : static_cast<int>(hit - buttons.begin());
}

void CommentsPanel::OnClick(int item) {
    // A click on an empty place only takes the focus, and one on the chosen button does not sort
    // again.
    TakeFocus();
    if (item >= kSortButtons) {
        host_.SelectComment(rows_[static_cast<size_t>(item - kSortButtons)].id);
    } else if (item >= 0 && item != static_cast<int>(sortMode_)) {
        sortMode_ = static_cast<CommentSortMode>(item);
        RebuildRows();
    }
}

void CommentsPanel::UpdateSortTooltip(int item) const {
    if (item < 0 || item >= kSortButtons) return tooltip_.Clear();
    tooltip_.Set(LayoutSortButtons()[static_cast<size_t>(item)], std::u16string(u"Sort by ") + kSortNames[item]);
}

// `from` itself is not chosen: -1 with step 1 finds the first comment, rows_.size() with step -1
// the last. Where only headers are left in that direction, the selection stays.
void CommentsPanel::StepSelection(ptrdiff_t from, int step) {
    for (ptrdiff_t row = from + step; row >= 0 && row < std::ssize(rows_); row += step) {
        const CommentsPanelRow& next = rows_[static_cast<size_t>(row)];
        if (next.IsHeader()) continue;
        emptied_.reset();
        Select(next.id, true);
        return host_.SelectComment(selected_);
    }
}

bool CommentsPanel::OnKey(const KeyPress& press) {
    // The reader's shortcuts go on working: above all undo, right after a row was deleted.
    if (press.control || (press.key >= kKeyF1 && press.key <= kKeyF24 && press.key != kKeyF2)) return false;
    // Both are taken before the key acts, so that Delete can store where the row was.
    const ptrdiff_t count = std::ssize(rows_), current = static_cast<ptrdiff_t>(SelectedRow());
    const bool isNone = current == count;
    const Emptied emptied = emptied_.value_or(Emptied{0, 0});
    switch (press.key) {
        case kKeyEnter:
        case kKeyF2:
            host_.ActivateComment(selected_);
            break;
        case kKeyDelete:
            host_.DeleteSelected();
            // The place is remembered only when the selection is gone afterwards; a deletion that
            // did not happen leaves the comment in its row.
            if (!isNone && SelectedRow() == rows_.size()) emptied_ = {current, count};
            break;
        case kKeyEscape:
            host_.SelectComment(kNoComment);
            break;
        case kKeyPageUp:
            ScrollTo(scrollPos_ - Scaled(kKeyPage));
            break;
        case kKeyPageDown:
            ScrollTo(scrollPos_ + Scaled(kKeyPage));
            break;
        case kKeyHome:
            StepSelection(-1, 1);
            break;
        case kKeyEnd:
            StepSelection(count, -1);
            break;
        case kKeyUp:
            // When row 5 of 9 was deleted and 8 are left, Up starts at 5 and tries 4. With 9
            // again, as after undo, it starts at 6 and tries 5, the row that came back. Without a
            // deletion it starts behind the end and finds the last comment.
            StepSelection(isNone && emptied_ ? std::min(emptied.row + (count >= emptied.rows), count) : current, -1);
            break;
        case kKeyDown:
            // Starts one before the deleted row, so that the one which moved into its place comes
            // next. Without a deletion that is -1, and the first comment is found.
            StepSelection(isNone ? emptied.row - 1 : current, 1);
            break;
    }
    return true;
}

void CommentsPanel::OnWheel(int delta) {
    // Two rows for each notch, which is 84 at 96 dpi.
    ScrollTo(scrollPos_ + wheel_.Notches(delta) * 2 * Scaled(kRowHeight));
}

bool CommentsPanel::OnMouse(const MouseInput& mouse) {
    const int item = ItemAt(mouse.at);
    if (mouse.action == MouseAction::Move && item != HoveredItem()) UpdateSortTooltip(item);
    if (mouse.action == MouseAction::Wheel) OnWheel(mouse.wheel);
    // With Ctrl a press adds a row to the selection or takes it out. It returns true so as not to
    // count as a plain click too, which would select that comment alone.
    if (mouse.action == MouseAction::Press && mouse.control && item >= kSortButtons) {
        TakeFocus();
        host_.ToggleComment(rows_[static_cast<size_t>(item - kSortButtons)].id);
        return true;
    }
    if (mouse.action == MouseAction::DoubleClick) {
        OnClick(item);
        // The place is looked up again, as the click may have moved the rows.
        if (ItemAt(mouse.at) >= kSortButtons) host_.ActivateComment(selected_);
    }
    return mouse.action == MouseAction::Wheel || mouse.action == MouseAction::DoubleClick;
}

}  // namespace rireriredor::comments
