/*
 * Tests what a screen reader is told about tree rows, painted parts, a drop-down list and edit
 * boxes, and that parts stop answering once they are removed. Listener walks the tree of
 * accessible parts and keeps their numbers; later it puts its questions to those numbers alone, so
 * a part that outlives its control gives itself away by its name. Each test makes its Listener
 * before its TestWindow, so that the reader already runs when the window is made.
 */
#include <QAccessible>
#include <QApplication>
#include <QWidget>
#include <set>

#include "platform/ui/controls.h"
#include "test_window.h"

using namespace desktop::testing;

namespace {

// A screen reader knows parts by their numbers, and asks for them when they may be gone.
class Listener {
  public:
    Listener() { RunScreenReader(true); }
    ~Listener() { RunScreenReader(false); }

    // Looks at everything that there is now.
    void Look() {
        for (QWidget* window : QApplication::topLevelWidgets()) Look(QAccessible::queryAccessibleInterface(window));
    }

    // Asks all that it has ever seen for all that they can tell; gives the names of those that answer.
    std::set<QString> AskAgain() const {
        std::set<QString> names;
        // Numbers are looked up afresh on each call: one whose part is gone gives null or an
        // invalid part and adds no name.
        for (const QAccessible::Id id : known_) {
            const QAccessibleInterface* part = QAccessible::accessibleInterface(id);
            if (!part || !part->isValid()) continue;
            names.insert(part->text(QAccessible::Name));
            // The answers are dropped; the calls are there to reach into whatever a part still
            // refers to.
            part->state(), part->rect(), part->role(), part->text(QAccessible::Description);
            if (const QAccessibleInterface* parent = part->parent()) parent->indexOfChild(part);
            for (int i = 0; i < part->childCount(); ++i) part->child(i);
        }
        return names;
    }

  private:
    void Look(QAccessibleInterface* part) {
        if (!part) return;
        // Keeps the number and not the pointer, since the part may be deleted before AskAgain
        // comes to it.
        known_.insert(QAccessible::uniqueId(part));
        for (int i = 0; i < part->childCount(); ++i) Look(part->child(i));
    }

    std::set<QAccessible::Id> known_;
};

// If made is given, it receives the handle of the new row, which the test needs to hang a leaf
// below the branch and to delete the branch later.
void AddRow(HWND tree, HTREEITEM parent, const char16_t* text, HTREEITEM* made = nullptr) {
    TVINSERTSTRUCTW row;
    row.hParent = parent;
    row.item.mask = TVIF_TEXT;
    row.item.pszText = const_cast<LPWSTR>(text);
    const LRESULT item = SendMessageW(tree, TVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&row));
    if (made) *made = reinterpret_cast<HTREEITEM>(item);
}

TEST(SpokenParts, AreGoneWhenTheyAreGone) {
    Listener listener;
    const auto has = [&](const char* name) { return listener.AskAgain().contains(name); };
    {
        TestWindow window;
        const HWND tree = CreateWindowExW(0, u"SysTreeView32", u"", WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS, 0, 0, 200,
                                          200, window.window, nullptr, nullptr, nullptr);
        HTREEITEM branch = nullptr;
        AddRow(tree, TVI_ROOT, u"branch", &branch);
        AddRow(tree, branch, u"leaf");
        AddRow(tree, TVI_ROOT, u"other");
        const PAINTEDCONTROL button{1, u"button", PaintedRole::Button, false, {}};
        SetPaintedFocus(window.window, &button);
        SetPaintedTabs(window.window, {{2, u"tab", PaintedRole::Tab, true, {}}});
        PAINTEDPAGE page;
        page.name = u"page";
        SetPaintedPage(window.window, &page);
        SetFocus(tree);
        Pump();
        // Runs once, when the parts exist and the focus is set. What is made later, such as the
        // row "new", is not among the known numbers.
        listener.Look();
        for (const char* name : {"branch", "leaf", "other", "button", "tab", "page"}) EXPECT_TRUE(has(name)) << name;

        SendMessageW(tree, TVM_DELETEITEM, 0, reinterpret_cast<LPARAM>(branch));
        SetPaintedTabs(window.window, {});
        // Deleting a row takes its children with it, so the leaf goes too. Nothing is pumped
        // before the question: the parts have to be gone at once.
        EXPECT_FALSE(has("branch") || has("leaf") || has("tab"));
        EXPECT_TRUE(has("other"));
        AddRow(tree, TVI_ROOT, u"new");  // perhaps where an old one lay in memory
        Pump();
        EXPECT_FALSE(has("branch") || has("leaf"));
        DestroyWindow(tree);
        Pump();
        EXPECT_FALSE(has("other"));
    }
    // The listener stands outside the block, so it can still ask for the button and the page after
    // their window has ended.
    EXPECT_FALSE(has("button") || has("page"));
}

TEST(SpokenParts, ADropDownSaysItsNameAndWhatIsChosen) {
    const Listener listener;
    TestWindow window;
    const HWND box = CreateWindowExW(0, u"COMBOBOX", u"", WS_CHILD | WS_VISIBLE | CBS_DROPDOWNLIST, 0, 0, 200, 200,
                                     window.window, nullptr, nullptr, nullptr);
    SetAccessibleName(box, u"Country");
    for (const char16_t* country : {u"Austria", u"Belgium", u"Chile"})
        SendMessageW(box, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(country));
    // Indexes count from 0, so 1 is Belgium; a step down gives 2, Chile, and a step up in the open
    // list leads back to 1.
    SendMessageW(box, CB_SETCURSEL, 1, 0);
    SetFocus(box);
    EXPECT_EQ(SpokenName(box), u"Country");
    EXPECT_EQ(SpokenRow(box), u"Belgium");
    Key(VK_DOWN);
    EXPECT_EQ(SpokenRow(box), u"Chile");
    SendMessageW(box, CB_SHOWDROPDOWN, TRUE, 0);
    Key(VK_UP);
    EXPECT_EQ(SpokenRow(box), u"Belgium") << "in the open list";
}

TEST(SpokenParts, AnEditOfOneLineIsReadToItsLastLetter) {
    const Listener listener;
    TestWindow window;
    const HWND edit = CreateWindowExW(0, u"EDIT", u"", WS_CHILD | WS_VISIBLE, 0, 0, 200, 26, window.window, nullptr,
                                      nullptr, nullptr);
    SetFocus(edit);
    Type(u"Anna");
    // Looks up the focused widget on each call, so the same lambda reads the first box now and the
    // password box after SetFocus(secret).
    const auto seen = [] {
        return QAccessible::queryAccessibleInterface(QApplication::focusWidget())->textInterface();
    };
    int from = -1, to = -1;
    // Asks for the run of equal format around letter 1. It has to span 0 to 4; an end one too
    // small would give "Ann".
    seen()->attributes(1, &from, &to);
    EXPECT_EQ(seen()->text(from, to), "Anna");
    // The end is exclusive: 1 to 3 covers the letters at 1 and 2 of "Anna".
    SendMessageW(edit, EM_SETSEL, 1, 3);
    seen()->selection(0, &from, &to);
    EXPECT_EQ(seen()->text(from, to), "nn");

    const HWND secret = CreateWindowExW(0, u"EDIT", u"secret", WS_CHILD | WS_VISIBLE | ES_PASSWORD, 0, 40, 200, 26,
                                        window.window, nullptr, nullptr, nullptr);
    SetFocus(secret);
    EXPECT_FALSE(seen()->text(0, -1).contains("secret"));
}

}  // namespace
