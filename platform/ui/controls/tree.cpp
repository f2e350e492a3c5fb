// "SysTreeView32".

#include <QHelpEvent>
#include <QToolTip>
#include <QTreeWidget>

#include "platform/ui/controls/control.h"
#include "platform/ui/screen.h"

namespace desktop {
namespace {

// Runs a tree view on a QTreeWidget: TVM_ messages are turned into calls on its items, and the
// widget's signals into TVN_ and NM_ notifications. An HTREEITEM is simply the address of a
// QTreeWidgetItem, so a handle is good until its item or an item above it is deleted, and nothing
// checks it before use. Two fields steer the signals, which arrive while the call that caused them
// is still running: cause_ says what kind of input changes the selection, and quiet_ silences
// changes that come from inserting or deleting.
QTreeWidgetItem* Item(HTREEITEM item) {
    return reinterpret_cast<QTreeWidgetItem*>(item);
}
HTREEITEM Handle(QTreeWidgetItem* item) {
    return reinterpret_cast<HTREEITEM>(item);
}
// The program's own value lies in the item under Qt::UserRole. Null is allowed and gives 0, as a
// selection change may have no item before or after it.
LPARAM DataOf(QTreeWidgetItem* item) {
    return item ? static_cast<LPARAM>(item->data(0, Qt::UserRole).toLongLong()) : 0;
}

class TreeWidget final : public QTreeWidget {
  public:
    using QTreeWidget::QTreeWidget;

  protected:
    // A text that is cut shows whole under the pointer.
    bool viewportEvent(QEvent* event) override {
        if (event->type() != QEvent::ToolTip) return QTreeWidget::viewportEvent(event);
        const auto& help = static_cast<const QHelpEvent&>(*event);
        const QModelIndex index = indexAt(help.pos());
        // The text counts as cut when the row would like more width than it has. An empty tip
        // makes showText hide one that is still up from another row.
        const bool isCut = index.isValid() && sizeHintForIndex(index).width() > visualRect(index).width();
        const QString tip = isCut ? "<qt>" + index.data().toString().toHtmlEscaped() + "</qt>" : QString();
        QToolTip::showText(help.globalPos(), tip, viewport(), visualRect(index));
        return true;
    }

    void changeEvent(QEvent* event) override {
        // The indentation is 16 pixels at 96 DPI and grows with the screen: 24 at 144 DPI.
        if (event->type() == QEvent::FontChange) setIndentation(MulDiv(16, ScreenDpi(), 96));
        QTreeWidget::changeEvent(event);
    }
};

class TreeControl final : public Control {
  public:
    explicit TreeControl(const CreateRequest& request)
        : Control(request), tree_(new TreeWidget(request.parent->widget)) {
        tree_->setHeaderHidden(true);
        tree_->setUniformRowHeights(true);
        tree_->setRootIsDecorated(style & TVS_HASBUTTONS);
        tree_->setTextElideMode(Qt::ElideRight);
        if (!(style & WS_BORDER) && !(exStyle & WS_EX_CLIENTEDGE)) tree_->setFrameShape(QFrame::NoFrame);
        Adopt(tree_, tree_->viewport());
        connect(tree_, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* now, QTreeWidgetItem* before) {
            // Either item may be null here, when nothing was or nothing is now current; its handle
            // and value are then both 0.
            if (quiet_) return;
            NMTREEVIEWW change = {};
            change.action = cause_;
            change.itemOld.hItem = Handle(before);
            change.itemOld.lParam = DataOf(before);
            change.itemNew.hItem = Handle(now);
            change.itemNew.lParam = DataOf(now);
            Notify(change.hdr, TVN_SELCHANGEDW);
        });
        connect(tree_, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) { Expanded(item, TVE_EXPAND); });
        connect(tree_, &QTreeWidget::itemCollapsed, this,
                [this](QTreeWidgetItem* item) { Expanded(item, TVE_COLLAPSE); });
        connect(tree_, &QTreeWidget::itemClicked, this, [this] { Notify(NM_CLICK); });
        connect(tree_, &QTreeWidget::itemDoubleClicked, this, [this] { Notify(NM_DBLCLK); });
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        QTreeWidgetItem* item = Item(reinterpret_cast<HTREEITEM>(lParam));
        switch (message) {
            case TVM_INSERTITEMW:
                return reinterpret_cast<LRESULT>(Insert(*reinterpret_cast<TVINSERTSTRUCTW*>(lParam)));
            case TVM_DELETEITEM:
                quiet_ = true;  // deleting chooses nothing
                // Deleting an item takes its children along, so their handles end too. A null
                // handle empties the whole tree.
                item ? delete item : tree_->clear();
                quiet_ = false;
                return TRUE;
            case TVM_SETITEMW: {
                const auto& values = *reinterpret_cast<const TVITEMW*>(lParam);
                Set(Item(values.hItem), values);
                return TRUE;
            }
            case TVM_GETITEMW: {
                auto& values = *reinterpret_cast<TVITEMW*>(lParam);
                QTreeWidgetItem* wanted = Item(values.hItem);
                // Just the fields named in mask are filled in; for the state, stateMask is not
                // looked at and all three flags are reported.
                if (values.mask & TVIF_TEXT) CopyText(wanted->text(0), values.pszText, values.cchTextMax);
                if (values.mask & TVIF_PARAM) values.lParam = DataOf(wanted);
                if (values.mask & TVIF_STATE) {
                    values.state = (wanted->isExpanded() ? TVIS_EXPANDED : 0) |
                                   (wanted->isSelected() ? TVIS_SELECTED : 0) |
                                   (wanted->font(0).bold() ? TVIS_BOLD : 0);
                }
                return TRUE;
            }
            case TVM_EXPAND:
                item->setExpanded(wParam == TVE_EXPAND);
                return TRUE;
            case TVM_SELECTITEM:
                // quiet_ stays off, so a selection made by message is reported as well, with
                // TVC_UNKNOWN unless it happens while Cause is running.
                tree_->setCurrentItem(item);
                if (!item) tree_->clearSelection();
                return TRUE;
            case TVM_ENSUREVISIBLE:
                tree_->scrollToItem(item);
                return TRUE;
            case TVM_GETNEXTITEM:
                return reinterpret_cast<LRESULT>(Handle(Next(item, wParam)));
            case TVM_SETBKCOLOR:
            case TVM_SETTEXTCOLOR: {
                // Starting from the present palette keeps the other colour when the two are set
                // one after the other.
                QPalette palette = tree_->palette();
                palette.setColor(message == TVM_SETBKCOLOR ? QPalette::Base : QPalette::Text,
                                 ToColor(static_cast<COLORREF>(lParam)));
                tree_->setPalette(palette);
                return 0;
            }
            case WM_RBUTTONUP:
                // The widget handles the release first, so the parent gets NM_RCLICK when the tree
                // is already up to date.
                Control::Default(message, wParam, lParam);
                Notify(NM_RCLICK);
                return 0;
            case WM_KEYDOWN:
                return Cause(TVC_BYKEYBOARD, message, wParam, lParam);
            case WM_CHAR:
                if (wParam == VK_RETURN) Notify(NM_RETURN);
                return Cause(TVC_BYKEYBOARD, message, wParam, lParam);
            case WM_LBUTTONDOWN:
            case WM_LBUTTONUP:
            case WM_RBUTTONDOWN:
                return Cause(TVC_BYMOUSE, message, wParam, lParam);
        }
        return Control::Default(message, wParam, lParam);
    }

  protected:
    UINT ColourMessage() const override { return 0; }  // TVM_SETBKCOLOR says them

  private:
    // The selection changes inside Control::Default, and the currentItemChanged handler reads
    // cause_ there. It has to be set before that call and put back after it, or a later change by
    // message would pass for the user's.
    LRESULT Cause(UINT cause, UINT message, WPARAM wParam, LPARAM lParam) {
        cause_ = cause;
        const LRESULT result = Control::Default(message, wParam, lParam);
        cause_ = TVC_UNKNOWN;
        return result;
    }

    HTREEITEM Insert(const TVINSERTSTRUCTW& insert) {
        auto* item = new QTreeWidgetItem;
        Set(item, insert.item);
        QTreeWidgetItem* above = insert.hParent ? Item(insert.hParent) : tree_->invisibleRootItem();
        // Without hInsertAfter the item goes last. After a sibling at index 2 it gets place 3, and
        // those behind it move down.
        const int place =
            insert.hInsertAfter ? above->indexOfChild(Item(insert.hInsertAfter)) + 1 : above->childCount();
        quiet_ = true;
        above->insertChild(place, item);
        // Expansion is kept by the view, so it can be set only once the item is in the tree.
        // quiet_ holds back the itemExpanded signal, since the caller does not have the handle
        // yet.
        item->setExpanded((insert.item.mask & TVIF_STATE) && (insert.item.state & TVIS_EXPANDED));
        quiet_ = false;
        return Handle(item);
    }

    // Fields outside mask keep their values. Of the state just bold is taken, and only if
    // stateMask names it; expansion is left to Insert and TVM_EXPAND. The font is copied and
    // changed, so its other traits stay.
    static void Set(QTreeWidgetItem* item, const TVITEMW& values) {
        if (values.mask & TVIF_TEXT) item->setText(0, ToQString(values.pszText));
        if (values.mask & TVIF_PARAM) item->setData(0, Qt::UserRole, static_cast<qlonglong>(values.lParam));
        if ((values.mask & TVIF_STATE) && (values.stateMask & TVIS_BOLD)) {
            QFont bold = item->font(0);
            bold.setBold(values.state & TVIS_BOLD);
            item->setFont(0, bold);
        }
    }

    QTreeWidgetItem* Next(QTreeWidgetItem* item, WPARAM which) const {
        // For a top-level item parent() is null, though its siblings hang on the invisible root;
        // that root is used for finding them and is not handed out as a parent.
        QTreeWidgetItem* above = item && item->parent() ? item->parent() : tree_->invisibleRootItem();
        switch (which) {
            case TVGN_ROOT:
                return tree_->topLevelItem(0);
            case TVGN_CHILD:
                return item ? item->child(0) : tree_->topLevelItem(0);
            case TVGN_NEXT:
                // Past the last sibling child() gives null, which ends a walk: with three
                // children, the one at index 2 asks for index 3.
                return above->child(above->indexOfChild(item) + 1);
            case TVGN_PARENT:
                return item ? item->parent() : nullptr;
            case TVGN_CARET:
                return tree_->currentItem();
        }
        return nullptr;
    }

    // Serves both directions, with action telling them apart. The item goes into itemNew, and
    // itemOld stays zero.
    void Expanded(QTreeWidgetItem* item, WPARAM action) {
        if (quiet_) return;
        NMTREEVIEWW change = {};
        change.action = static_cast<UINT>(action);
        change.itemNew.hItem = Handle(item);
        change.itemNew.lParam = DataOf(item);
        Notify(change.hdr, TVN_ITEMEXPANDEDW);
    }

    QTreeWidget* tree_;
    UINT cause_ = TVC_UNKNOWN;
    // While set, neither selection changes nor expansions are notified. It is a plain flag and
    // does not count, so stretches that set it must not be nested: the inner one would end the
    // silence early.
    bool quiet_ = false;
};

}  // namespace

void RegisterTree() {
    RegisterControl<TreeControl>(u"SysTreeView32");
}

}  // namespace desktop
