/*
 * Measures and places the controls of a dialog. LayOutDialog builds a Layout, whose constructor
 * sets the fonts and sorts the items into rows and a footer; NaturalWidth then gives the width and
 * Place moves the windows. Rows share column_, where the controls behind labels begin, and it has
 * to be known before the cells of a row can be worked out. Where the height doesn't suffice,
 * LayOutDialog repeats Place with fewer lines until nothing is hidden or kFewestLines is reached.
 */
#include "app/shell/dialogs/dialog_layout.h"

#include <algorithm>
#include <map>
#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/dialogs/list_view.h"
#include "platform/ui/controls.h"
#include "platform/ui/gdi.h"

namespace rireriredor {
namespace {

using Shape = DialogItem::Shape;

// Lengths before scaling: Px or ScaleToDpi turns them into pixels for the dialog's dpi, so none of
// them may be added to a pixel length as it stands.
constexpr int kTextSize = 12, kMargin = 16, kGap = 8, kGroupInset = 12, kIndent = 21, kFooterInset = 12;
constexpr int kLeastWidth = 340, kWidestNote = 440, kWidestLabel = 220, kFieldWidth = 220, kSharedFieldWidth = 120;
constexpr int kButtonWidth = 80, kButtonPadding = 28, kTickRoom = 28, kComboRoom = 44, kTitleBarRoom = 120;
constexpr int kFewestLines = 3;

HFONT MonospaceFont(int dpi) {
    static auto& fonts = *new std::map<int, HFONT>;  // never freed, like the fonts in it
    // A new key gets a null font, so null means that the font has yet to be made; a failed
    // creation is tried again at the next call.
    HFONT& font = fonts[dpi];
    if (!font) {
        font = CreateFontW(-ScaleToDpi(kTextSize, dpi), 0, 0, 0, FW_NORMAL, FALSE, FALSE, FALSE, DEFAULT_CHARSET,
                           OUT_DEFAULT_PRECIS, CLIP_DEFAULT_PRECIS, CLEARTYPE_QUALITY, FIXED_PITCH, u"Consolas");
    }
    return font;
}

// The size of a text, wrapped at `width` where one is given; a word that is longer makes it wider.
SIZE Measure(const std::u16string& text, HFONT font, int width = 0) {
    const HDC dc = GetDC(nullptr);
    SelectObject(dc, font);
    RECT rect{0, 0, width, 0};
    // Without a width the text breaks only at its own line ends. An empty text is measured as a
    // space, which gives it the height of a line but also a width, so callers have to test for
    // empty labels themselves.
    DrawTextW(dc, text.empty() ? u" " : text.c_str(), -1, &rect,
              DT_CALCRECT | DT_NOPREFIX | (width ? DT_WORDBREAK : 0));
    ReleaseDC(nullptr, dc);
    return {rect.right + 2, rect.bottom};  // glyphs overhang their advance
}

void Move(HWND window, int x, int y, int width, int height) {
    MoveWindow(window, x, y, width, height, TRUE);
}

// Holds pointers to the items and a reference to the groups, so both have to outlive it.
class Layout {
  public:
    Layout(const std::deque<DialogItem>& items, const std::vector<DialogGroup>& groups, int dpi)
        : groups_(groups), dpi_(dpi), font_(ChromeFont(kTextSize, dpi)), line_(Measure(u"", font_).cy) {
        for (const DialogGroup& group : groups) SetFont(group.window, font_);
        for (const DialogItem& item : items) {
            SetFont(item.labelWindow, font_);
            SetFont(item.window, FontOf(item));
            if (item.inFooter) {
                footer_.push_back(&item);
                continue;
            }
            // An item with `beside` joins the row before it, even when footer items came between.
            // The very first starts a row regardless, so no row is empty and row[0] can be read
            // everywhere.
            if (!item.beside || rows_.empty()) rows_.emplace_back();
            rows_.back().push_back(&item);
        }
        for (const Row& row : rows_) {
            if (const int lead = LeadWidth(row)) column_ = std::max(column_, Left(row) + lead);
        }
    }

    int NaturalWidth(const std::u16string& title) const {
        int width = std::max(Px(kLeastWidth), Measure(title, font_).cx + Px(kTitleBarRoom));
        for (const Row& row : rows_) {
            width = std::max(width, Left(row) + RowWidth(row) + RightInset(row));
            if (HasLabelAbove(row)) width = std::max(width, Left(row) + NoteWidth(row[0]->label) + RightInset(row));
        }
        for (const DialogGroup& group : groups_) {
            width = std::max(width, Measure(group.title, font_).cx + 2 * Px(kMargin + 2 * kGroupInset));
        }
        int footer = 2 * Px(kMargin) + Px(kGap);
        for (const DialogItem* button : footer_) footer += Width(*button, false) + Px(kGap);
        return std::max(width, footer);
    }

    DialogMeasures Place(int width, int mostHeight, int mostLines) {
        mostLines_ = mostLines;
        int y = Px(kMargin), groupTop = 0;
        for (size_t i = 0; i < rows_.size(); ++i) {
            const int group = rows_[i][0]->group;
            // Only a row's first item decides its group, and a box spans rows that follow each
            // other. The rows of one group must therefore stand together, or its window would end
            // up around the last run of them.
            if (group >= 0 && (i == 0 || rows_[i - 1][0]->group != group)) {
                groupTop = y;
                y += line_ + Px(kGap);
            }
            y = PlaceRow(rows_[i], y, width) + Px(kGap);
            if (group >= 0 && (i + 1 == rows_.size() || rows_[i + 1][0]->group != group)) {
                // The row has already left a kGap below it; the difference makes that kGroupInset,
                // so the box ends 12 below its last control before scaling.
                y += Px(kGroupInset - kGap);
                Move(groups_[static_cast<size_t>(group)].window, Px(kMargin), groupTop, width - 2 * Px(kMargin),
                     y - groupTop);
                y += Px(kGap + 2);
            }
        }
        const int bodyHeight = y + Px(kMargin - kGap);
        const int footerHeight = footer_.empty() ? 0 : LineHeight() + 2 * Px(kFooterInset);
        // The footer follows the body unless that would pass mostHeight. With a body of 900, a
        // footer of 56 and 800 to fill, it stands at 744 and the remaining 156 count as hidden;
        // with enough room hidden is 0.
        const int footerTop = std::min(bodyHeight, mostHeight - footerHeight);
        PlaceFooter(footerTop + Px(kFooterInset), width);
        return {{width, footerTop + footerHeight}, footerTop, bodyHeight - footerTop};
    }

  private:
    using Row = std::vector<const DialogItem*>;

    static void SetFont(HWND window, HFONT font) {
        SendMessageW(window, WM_SETFONT, reinterpret_cast<WPARAM>(font), FALSE);
    }
    int Px(int length) const { return ScaleToDpi(length, dpi_); }
    HFONT FontOf(const DialogItem& item) const { return item.monospace ? MonospaceFont(dpi_) : font_; }
    int LineHeight() const { return line_ + Px(11); }
    int NoteWidth(const std::u16string& text) const { return Measure(text, font_, Px(kWidestNote)).cx; }
    int RightInset(const Row& row) const { return Px(kMargin + (row[0]->group >= 0 ? kGroupInset : 0)); }
    int Left(const Row& row) const { return RightInset(row) + (row[0]->indented ? Px(kIndent) : 0); }
    int LabelWidth(const DialogItem& item) const {
        // A measured label is never 0 wide, so 0 stands for no label. The gap behind the label is
        // included.
        return item.label.empty() ? 0 : Measure(item.label, font_).cx + Px(kGap);
    }
    bool HasLabelAbove(const Row& row) const {
        const DialogItem& first = *row[0];
        return !first.label.empty() &&
               (first.labelAbove || first.shape == Shape::Area || first.label.find(u'\n') != std::u16string::npos ||
                LabelWidth(first) > Px(kWidestLabel));
    }
    // A box to tick stands for the label of a field beside it that has none.
    bool IsLedByTick(const Row& row) const {
        // The limit on the width keeps a long tick text from pushing the column, and with it the
        // controls of other rows, to the right.
        return row.size() > 1 && row[0]->shape == Shape::Tick && row[1]->label.empty() &&
               (row[1]->shape == Shape::Line || row[1]->shape == Shape::Note) &&
               Width(*row[0], true) <= Px(kWidestLabel);
    }
    // What the row needs of the column of labels.
    int LeadWidth(const Row& row) const {
        if (IsLedByTick(row)) return Width(*row[0], true) + Px(kGap);
        return HasLabelAbove(row) ? 0 : LabelWidth(*row[0]);
    }
    static bool IsStacked(const Row& row, size_t index) {
        // In a row of an area and several buttons, the first button stands beside the area and
        // those that follow it go below one another.
        return index > 1 && row[0]->shape == Shape::Area && row[index]->shape == Shape::Button &&
               row[index - 1]->shape == Shape::Button;
    }
    static bool Fills(const DialogItem& item) {
        return item.fills && item.shape != Shape::Tick && item.shape != Shape::Button;
    }

    int Width(const DialogItem& item, bool sharesRow) const {
        switch (item.shape) {
            case Shape::Note:
                return item.width ? Px(item.width) : NoteWidth(WindowText(item.window));
            case Shape::Tick:
                return Measure(item.text, font_).cx + Px(kTickRoom);
            case Shape::Button:
                return std::max(Px(kButtonWidth), Measure(item.text, font_).cx + Px(kButtonPadding));
            default:
                break;
        }
        int width = Px(item.width ? item.width : sharesRow && !item.browse ? kSharedFieldWidth : kFieldWidth);
        for (const std::u16string& choice : item.choices) {
            width = std::max(width, std::min(Measure(choice, font_).cx + Px(kComboRoom), Px(kWidestNote)));
        }
        if (item.table) width = std::max(width, item.table->NaturalWidth());
        if (item.shape == Shape::Area && item.monospace) {
            width = std::max(width, Measure(WindowText(item.window), FontOf(item)).cx + Px(kComboRoom));
        }
        return width;
    }

    int Height(const DialogItem& item, int width) const {
        // mostLines_ is 0 until Place sets it, so heights can't be asked for before that; widths
        // don't depend on it.
        const int lines = std::min(item.lines, mostLines_);
        switch (item.shape) {
            case Shape::Note:
                return Measure(WindowText(item.window), font_, width).cy;
            case Shape::Tick:
                return std::max(line_, Px(16)) + Px(2);
            case Shape::Area:
                if (item.className == u"EDIT") return lines * Measure(u"", FontOf(item)).cy + Px(12);
                return (item.table ? (lines + 1) * (line_ + Px(8)) : lines * (line_ + Px(6))) + Px(4);
            case Shape::Fixed:
                return Px(item.height);
            default:
                return LineHeight();
        }
    }

    // The room before each control, which its label has, and the control's own width.
    struct Cell {
        int before, width;
    };
    std::vector<Cell> Cells(const Row& row) const {
        std::vector<Cell> cells;
        for (size_t i = 0; i < row.size(); ++i) {
            const int label = LabelWidth(*row[i]);
            cells.push_back({i == 0 ? 0 : Px(label ? 2 * kGap : kGap) + label, Width(*row[i], row.size() > 1)});
        }
        if (IsLedByTick(row)) {
            // The tick is stretched to end a gap short of column_, and the next cell brings that
            // gap, so the control beside it starts exactly at column_.
            cells[0].width = column_ - Left(row) - Px(kGap);
        } else if (LeadWidth(row)) {
            cells[0].before = column_ - Left(row);
        }
        for (size_t i = row.size() - 1; i > 0; --i) {
            // Going from the end carries the widest button up to the first of the stack, while the
            // others drop to zero and take no room in the row: 80, 95 and 110 become 110, 0 and 0.
            if (IsStacked(row, i)) cells[i - 1].width = std::max(cells[i - 1].width, std::exchange(cells[i], {}).width);
        }
        return cells;
    }
    int RowWidth(const Row& row) const {
        int width = 0;
        for (const Cell& cell : Cells(row)) width += cell.before + cell.width;
        return width;
    }

    // Gives the row's bottom.
    int PlaceRow(const Row& row, int top, int dialogWidth) const {
        int x = Left(row);
        const int room = dialogWidth - x - RightInset(row);
        if (HasLabelAbove(row)) {
            const int height = Measure(row[0]->label, font_, room).cy;
            Move(row[0]->labelWindow, x, top, room, height);
            top += height + Px(kGap / 2);
        }
        const std::vector<Cell> cells = Cells(row);
        const int filling = static_cast<int>(std::ranges::count_if(row, [](auto* item) { return Fills(*item); }));
        // Shared evenly, the remainder being dropped: 500 of room for a row of 380 with two
        // filling controls gives each 60 more. It is not negative, since LayOutDialog never goes
        // below NaturalWidth.
        const int spare = filling ? (room - RowWidth(row)) / filling : 0;
        // Texts and ticks are centred on the fields and buttons beside them.
        const bool hasField = std::ranges::any_of(
            row, [](auto* item) { return item->shape == Shape::Line || item->shape == Shape::Button; });
        const int firstLine = hasField ? LineHeight() : line_;
        int bottom = top;
        RECT last;
        for (size_t i = 0; i < row.size(); ++i) {
            const DialogItem& item = *row[i];
            if (IsStacked(row, i)) {
                // The button keeps the left edge and width of the one above and moves down by a
                // button's height and a gap; x stays as it is.
                OffsetRect(&last, 0, LineHeight() + Px(kGap));
            } else {
                x += cells[i].before;
                // The room before a cell includes its label, so a later label ends a gap before
                // its control, while the first one starts at the row's edge, wherever the column
                // is.
                if (const int label = LabelWidth(item); label && (i > 0 || !HasLabelAbove(row))) {
                    Move(item.labelWindow, i == 0 ? Left(row) : x - label, top + (firstLine - line_) / 2,
                         label - Px(kGap), line_);
                }
                const int width = cells[i].width + (Fills(item) ? spare : 0), height = Height(item, width);
                const int y = top + std::max(0, (firstLine - height) / 2);
                last = {x, y, x + width, y + height};
                x += width;
            }
            Move(item.window, last.left, last.top, last.right - last.left, last.bottom - last.top);
            // A combo box keeps a height of its own.
            if (RECT own; GetClientRect(item.window, &own) && own.bottom != last.bottom - last.top) {
                Move(item.window, last.left, (last.top + last.bottom - own.bottom) / 2, own.right, own.bottom);
            }
            bottom = std::max(bottom, last.bottom);
        }
        return bottom;
    }

    void PlaceFooter(int top, int dialogWidth) const {
        const auto isRight = [](const DialogItem* button) {
            return button->id == kAnswerOk || button->id == kAnswerCancel || button->id == kAnswerYes;
        };
        // `right` starts a gap beyond the margin, as each button takes off a gap but the last
        // needs none behind it. In a width of 400, two buttons of 80 start at 392 - 176 = 216 and
        // end at 384, the margin.
        int left = Px(kMargin), right = dialogWidth - Px(kMargin) + Px(kGap);
        for (const DialogItem* button : footer_) right -= isRight(button) ? Width(*button, false) + Px(kGap) : 0;
        for (const DialogItem* button : footer_) {
            int& x = isRight(button) ? right : left;
            Move(button->window, x, top, Width(*button, false), LineHeight());
            x += Width(*button, false) + Px(kGap);
        }
    }

    const std::vector<DialogGroup>& groups_;
    // font_ needs dpi_ and line_ needs font_. Members are initialised in the order of their
    // declaration, so these three must stay in it.
    const int dpi_;
    const HFONT font_;
    const int line_;
    std::vector<Row> rows_;
    Row footer_;
    int column_ = 0;  // where the controls behind labels begin
    int mostLines_ = 0;
};

}  // namespace

DialogMeasures LayOutDialog(const std::deque<DialogItem>& items, const std::vector<DialogGroup>& groups,
                            const std::u16string& title, int dpi, int leastWidth, int mostHeight) {
    Layout layout(items, groups, dpi);
    const int width = std::max(leastWidth, layout.NaturalWidth(title));
    int lines = kFewestLines;
    for (const DialogItem& item : items) lines = std::max(lines, item.lines);
    DialogMeasures measures = layout.Place(width, mostHeight, lines);
    while (measures.hidden && lines > kFewestLines) measures = layout.Place(width, mostHeight, --lines);
    return measures;
}

}  // namespace rireriredor
