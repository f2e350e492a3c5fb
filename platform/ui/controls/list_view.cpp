// "SysListView32" in its report form.

#include <QHeaderView>
#include <QTreeWidget>
#include <optional>

#include "platform/ui/controls/control.h"

namespace desktop {
namespace {

// Shows a report list with a QTreeWidget whose top-level items are the rows. Default turns list
// messages into calls on the items, and Qt's signals go back to the owner through Changed and
// Mouse. What the owner gave for a row is kept in the item: its lParam under Qt::UserRole, its box
// as the check state and the image last reported under kImageRole, all in column 0. Columns have
// to be inserted before texts, because SetItem drops a text for a column that does not exist.
constexpr int kShortCell = 10;                // characters
constexpr int kImageRole = Qt::UserRole + 1;  // the state image that its owner heard of last
// Numbers of state images, where 0 means no box. INDEXTOSTATEIMAGEMASK shifts them by 12 bits, so
// they travel as 0x1000 and 0x2000.
constexpr UINT kClear = 1, kTicked = 2;

// A row whose other columns were given no text takes all of them. That is settled for all rows at once: each time that
// it is said of one, the whole list is laid out.
class Rows final : public QTreeWidget {
  public:
    using QTreeWidget::QTreeWidget;
    // A cell counts as given once it holds a value, even an empty text. With a single column there
    // is nothing to span, and the loop does not start.
    void doItemsLayout() override {
        QTreeWidget::doItemsLayout();
        for (int row = 0; columnCount() > 1 && row < topLevelItemCount(); ++row) {
            const QTreeWidgetItem* item = topLevelItem(row);
            bool alone = true;
            for (int column = 1; alone && column < columnCount(); ++column)
                alone = !item->data(column, Qt::DisplayRole).isValid();
            if (alone) setFirstColumnSpanned(row, {}, true);
        }
    }
};

class ListViewControl final : public Control {
  public:
    explicit ListViewControl(const CreateRequest& request) : Control(request), list_(new Rows(request.parent->widget)) {
        // A QTreeWidget starts with one column. It is removed so that the first column inserted
        // gets index 0 and alignment_ has one entry for each column.
        list_->setColumnCount(0);
        list_->setRootIsDecorated(false);
        list_->setUniformRowHeights(true);
        list_->setItemsExpandable(false);
        list_->setHeaderHidden(style & LVS_NOCOLUMNHEADER);
        list_->header()->setStretchLastSection(true);
        list_->header()->setSectionsMovable(false);
        if (!(style & LVS_SINGLESEL)) list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
        if (!(style & WS_BORDER) && !(exStyle & WS_EX_CLIENTEDGE)) list_->setFrameShape(QFrame::NoFrame);
        Adopt(list_, list_->viewport());
        connect(list_->selectionModel(), &QItemSelectionModel::selectionChanged, this,
                [this](const QItemSelection& now, const QItemSelection& before) {
                    for (const QModelIndex& index : before.indexes()) {
                        // The selection holds an index for every column of a row, so column 0
                        // alone is used and each row is reported once.
                        if (index.column() == 0) Changed(index.row(), LVIS_SELECTED, 0);
                    }
                    for (const QModelIndex& index : now.indexes()) {
                        if (index.column() == 0) Changed(index.row(), 0, LVIS_SELECTED);
                    }
                });
        connect(list_, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item, int column) {
            // Qt emits itemChanged for any change of an item, its text included. Comparing with
            // the image last reported leaves only real changes of the box: a tick goes from 1 to 2
            // and is sent as 0x1000 and 0x2000.
            const UINT before = item->data(0, kImageRole).toUInt(), now = Image(item);
            if (column != 0 || before == now) return;
            const int row = RowOf(item);
            {
                // Storing the image is a change of the item too, and the blocker keeps it from
                // coming back here. It ends before Changed, so that what the owner does in reply
                // is heard again.
                const QSignalBlocker quiet(list_);
                item->setData(0, kImageRole, now);
            }
            Changed(row, INDEXTOSTATEIMAGEMASK(before), INDEXTOSTATEIMAGEMASK(now));
        });
        connect(list_, &QTreeWidget::itemClicked, this,
                [this](QTreeWidgetItem* item, int column) { Mouse(NM_CLICK, item, column); });
        connect(list_, &QTreeWidget::itemDoubleClicked, this,
                [this](QTreeWidgetItem* item, int column) { Mouse(NM_DBLCLK, item, column); });
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (IsHeldSpace(message, wParam, lParam)) return 0;
        const int row = static_cast<int>(wParam);
        // Worked out for every message, though not all of them carry a row. A row out of range
        // gives null, and the pointer below is read only where lParam holds an LVITEMW.
        QTreeWidgetItem* item = list_->topLevelItem(row);
        auto* given = reinterpret_cast<LVITEMW*>(lParam);
        switch (message) {
            case LVM_SETEXTENDEDLISTVIEWSTYLE: {
                // A mask of 0 means all bits; otherwise bits outside the mask keep their value.
                // Boxes are given to rows inserted after this, and rows already there stay as they
                // are.
                const DWORD mask = wParam ? static_cast<DWORD>(wParam) : UINT32_MAX;
                extended_ = (extended_ & ~mask) | (static_cast<DWORD>(lParam) & mask);
                list_->setAllColumnsShowFocus(extended_ & LVS_EX_FULLROWSELECT);
                return 0;
            }
            case LVM_INSERTCOLUMNW:
                return InsertColumn(row, *reinterpret_cast<const LVCOLUMNW*>(lParam));
            case LVM_SETCOLUMNWIDTH:
                list_->setColumnWidth(row, LOWORD(lParam));
                return TRUE;
            case LVM_INSERTITEMW:
                return InsertItem(*given);
            case LVM_SETITEMW:
            case LVM_SETITEMTEXTW:
            case LVM_SETITEMSTATE:
                // LVM_SETITEMW names its row inside the structure, the other two in wParam.
                return SetItem(message, message == LVM_SETITEMW ? list_->topLevelItem(given->iItem) : item, *given);
            case LVM_SETSPOKENTEXT:
                if (item) item->setData(0, Qt::AccessibleTextRole, ToQString(reinterpret_cast<LPCWSTR>(lParam)));
                return TRUE;
            case LVM_GETITEMW:
                return GetItem(*given);
            case LVM_GETITEMTEXTW:
                return item ? CopyText(item->text(given->iSubItem), given->pszText, given->cchTextMax) : 0;
            case LVM_GETITEMSTATE:
                return item ? State(item) & static_cast<UINT>(lParam) : 0;
            case LVM_DELETEITEM:
                delete item;
                return item != nullptr;
            case LVM_DELETEALLITEMS:
                list_->clear();
                return TRUE;
            case LVM_GETITEMCOUNT:
                return list_->topLevelItemCount();
            case LVM_GETNEXTITEM:
                // The search begins after the given row, so -1 starts at the top. With rows 1 and
                // 3 selected, repeated calls give 1, 3 and then -1. Without LVNI_SELECTED the next
                // row is the answer.
                for (int next = row + 1; next < list_->topLevelItemCount(); ++next) {
                    if (!(lParam & LVNI_SELECTED) || list_->topLevelItem(next)->isSelected()) return next;
                }
                return -1;
            case LVM_ENSUREVISIBLE:
                list_->scrollToItem(item);
                return TRUE;
            case LVM_SETBKCOLOR:
            case LVM_SETTEXTCOLOR: {
                QPalette palette = list_->palette();
                palette.setColor(message == LVM_SETBKCOLOR ? QPalette::Base : QPalette::Text,
                                 ToColor(static_cast<COLORREF>(lParam)));
                list_->setPalette(palette);
                return TRUE;
            }
            case LVM_SETTEXTBKCOLOR:  // texts have no ground of their own
                return TRUE;
            case WM_RBUTTONUP: {
                Control::Default(message, wParam, lParam);
                const QPoint point(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
                // The point is relative to the whole list, but itemAt counts from the viewport,
                // which begins below the header. Beside the rows there is no item, and the notice
                // carries row -1.
                Mouse(NM_RCLICK, list_->itemAt(list_->viewport()->mapFrom(list_, point)), 0);
                return 0;
            }
            case WM_KEYDOWN:
                if (wParam != VK_APPS) break;
                OpenMenuByKey();
                return 0;
            case WM_CHAR:
                // Return reaches the list because DialogCode claims it while there is a current
                // row.
                if (wParam == VK_RETURN && list_->currentItem()) Mouse(LVN_ITEMACTIVATE, list_->currentItem(), 0);
                break;
        }
        return Control::Default(message, wParam, lParam);
    }

  protected:
    UINT ColourMessage() const override { return 0; }  // LVM_SETBKCOLOR says them
    LRESULT DialogCode(int key) const override {
        return key == VK_RETURN && list_->currentItem() ? DLGC_WANTALLKEYS : 0;
    }

  private:
    int RowOf(const QTreeWidgetItem* item) const { return list_->indexFromItem(item).row(); }  // -1 for none
    static UINT Image(const QTreeWidgetItem* item) {
        const QVariant check = item->data(0, Qt::CheckStateRole);
        // A row without a check state has no box at all, which is different from an empty one.
        if (!check.isValid()) return 0;
        return check.toInt() == Qt::Checked ? kTicked : kClear;
    }
    static UINT State(const QTreeWidgetItem* item) {
        return INDEXTOSTATEIMAGEMASK(Image(item)) | (item->isSelected() ? LVIS_SELECTED : 0);
    }

    LRESULT InsertColumn(int at, const LVCOLUMNW& column) {
        // A place beyond the last column appends.
        const int index = std::clamp(at, 0, list_->columnCount());
        list_->setColumnCount(list_->columnCount() + 1);  // columns are made from left to right
        QTreeWidgetItem* header = list_->headerItem();
        header->setText(index, column.mask & LVCF_TEXT ? ToQString(column.pszText) : QString());
        if (column.mask & LVCF_WIDTH) list_->setColumnWidth(index, column.cx);
        const bool right = (column.mask & LVCF_FMT) && column.fmt == LVCFMT_RIGHT;
        // Inserted at the same index as the column, since SetItem looks the alignment up by column
        // for each cell.
        alignment_.insert(alignment_.begin() + index, Qt::AlignVCenter | (right ? Qt::AlignRight : Qt::AlignLeft));
        header->setTextAlignment(index, alignment_[static_cast<size_t>(index)]);
        return index;
    }

    LRESULT InsertItem(const LVITEMW& values) {
        auto* item = new QTreeWidgetItem;
        if (extended_ & LVS_EX_CHECKBOXES) {
            // Set before the item joins the list, so the box it starts with is not reported as a
            // change. The image is stored with it, so the first tick is reported as 1 to 2.
            item->setCheckState(0, Qt::Unchecked);
            item->setData(0, kImageRole, kClear);
        }
        const int row = std::clamp(values.iItem, 0, list_->topLevelItemCount());
        // The item must be in the list before SetItem runs, because selecting it and making it
        // current work through the list.
        list_->insertTopLevelItem(row, item);
        SetItem(LVM_SETITEMW, item, values);
        return row;
    }

    LRESULT SetItem(UINT message, QTreeWidgetItem* item, const LVITEMW& values) {
        const bool all = message == LVM_SETITEMW;
        // Item -1 stands for every one of them.
        if (!item && message == LVM_SETITEMSTATE) {
            for (int i = 0; i < list_->topLevelItemCount(); ++i) SetState(list_->topLevelItem(i), values);
            return TRUE;
        }
        if (!item) return FALSE;
        // LVM_SETITEMTEXTW carries a text whatever its mask says; LVM_SETITEMW needs the flag.
        const bool text = message == LVM_SETITEMTEXTW || (all && (values.mask & LVIF_TEXT));
        if (text && values.iSubItem >= 0 && values.iSubItem < list_->columnCount()) {
            const QString cell = ToQString(values.pszText);
            item->setText(values.iSubItem, cell);
            // Once another column has a text, the first must give back the room that doItemsLayout
            // let it take.
            if (values.iSubItem > 0 && item->isFirstColumnSpanned()) item->setFirstColumnSpanned(false);
            // Its column may cut it short. The tip is rich text, so the cell's own "<" must not count as a tag.
            if (cell.size() > kShortCell) item->setToolTip(values.iSubItem, "<p>" + cell.toHtmlEscaped() + "</p>");
            item->setTextAlignment(values.iSubItem, alignment_[static_cast<size_t>(values.iSubItem)]);
        }
        // Stored before the state is set, because selecting the row sends a notice at once and
        // Changed reads the lParam from here. It belongs to the row, so the column given does not
        // matter.
        if (all && (values.mask & LVIF_PARAM)) item->setData(0, Qt::UserRole, static_cast<qlonglong>(values.lParam));
        if (message == LVM_SETITEMSTATE || (all && (values.mask & LVIF_STATE))) SetState(item, values);
        return TRUE;
    }

    void SetState(QTreeWidgetItem* item, const LVITEMW& values) {
        if (values.stateMask & LVIS_STATEIMAGEMASK) {
            // Undoes the shift by 12: 0x2000 gives 2, a ticked box, any other image an empty one,
            // and 0 takes the box away. The itemChanged handler then tells the owner.
            const UINT image = (values.state & LVIS_STATEIMAGEMASK) >> 12;
            item->setData(0, Qt::CheckStateRole,
                          image ? QVariant(image == kTicked ? Qt::Checked : Qt::Unchecked) : QVariant());
        }
        if (values.stateMask & LVIS_SELECTED) item->setSelected(values.state & LVIS_SELECTED);
        // Focus can be given this way but not taken. NoUpdate leaves the selection as it is, which
        // setCurrentItem would otherwise change.
        if ((values.stateMask & values.state & LVIS_FOCUSED)) {
            list_->setCurrentItem(item, 0, QItemSelectionModel::NoUpdate);
        }
    }

    // Fills in just the fields that the mask asks for. The text goes into the caller's own buffer,
    // and the state is limited to the bits in stateMask.
    LRESULT GetItem(LVITEMW& values) const {
        const QTreeWidgetItem* item = list_->topLevelItem(values.iItem);
        if (!item) return FALSE;
        if (values.mask & LVIF_TEXT) CopyText(item->text(values.iSubItem), values.pszText, values.cchTextMax);
        if (values.mask & LVIF_PARAM) values.lParam = static_cast<LPARAM>(item->data(0, Qt::UserRole).toLongLong());
        if (values.mask & LVIF_STATE) values.state = State(item) & values.stateMask;
        return TRUE;
    }

    void Changed(int row, UINT before, UINT now) {
        NMLISTVIEW change = {};
        change.iItem = row;
        change.uOldState = before;
        change.uNewState = now;
        change.uChanged = LVIF_STATE;
        // For a row that does not exist lParam stays 0.
        if (const QTreeWidgetItem* item = list_->topLevelItem(row)) {
            change.lParam = static_cast<LPARAM>(item->data(0, Qt::UserRole).toLongLong());
        }
        Notify(change.hdr, LVN_ITEMCHANGED);
    }

    // The mouse may be anywhere when the key is pressed, so the middle of the current row is
    // passed as the point. Without a current row the notice has row -1 and the top left corner of
    // the viewport.
    void OpenMenuByKey() {
        QTreeWidgetItem* item = list_->currentItem();
        const QRect row = item ? list_->visualItemRect(item) : QRect();
        Mouse(NM_RCLICK, item, 0, list_->viewport()->mapTo(list_, row.center()));
    }

    void Mouse(UINT code, QTreeWidgetItem* item, int column, std::optional<QPoint> at = {}) {
        NMLISTVIEW click = {};
        click.iItem = RowOf(item);
        click.iSubItem = column;
        // Without a given point the present place of the mouse is used. Either way it is relative
        // to the whole list, header included.
        const QPoint point = at.value_or(list_->mapFromGlobal(QCursor::pos()));
        click.ptAction = {point.x(), point.y()};
        Notify(click.hdr, code);
    }

    QTreeWidget* list_;
    // The extended style as the owner set it. LVS_EX_CHECKBOXES is read when a row is inserted.
    DWORD extended_ = 0;
    std::vector<Qt::Alignment> alignment_;  // of the columns
};

}  // namespace

void RegisterListView() {
    RegisterControl<ListViewControl>(u"SysListView32");
}

}  // namespace desktop
