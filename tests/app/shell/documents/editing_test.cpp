#include "app/shell/documents/binding.h"
#include "app/shell/documents/edit_scope.h"
#include "app/shell/documents/saving.h"
#include "app/shell/reading/navigation.h"
#include "app/shell/window/layout.h"
#include "reader.h"

namespace rireriredor {
namespace {

// What a package does when it changes a document, and taking it back.
TEST(Editing, ChangesCanBeUndoneAndRedone) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    const auto turn = [](int32_t angle) {
        return tavro::pdfSetPageRotation(tavro::GetPageHandle(App().document.working.document, 3), angle) != 0;
    };
    {
        EditScope scope(u"Rotate Pages", 3);
        ASSERT_TRUE(scope.IsOpen());
        ASSERT_TRUE(turn(90));
        PushUndo({u"Rotate Pages", [=] { return turn(0); }, [=] { return turn(90); }, 3});
    }
    RECT rect;
    const auto isWide = [&] { return PageRectInView(3, rect) && rect.right - rect.left > rect.bottom - rect.top; };
    EXPECT_TRUE(App().document.dirty);
    EXPECT_TRUE(isWide());
    EXPECT_TRUE(Undo());
    EXPECT_FALSE(isWide());
    EXPECT_EQ(App().CurrentPage(), 3);
    EXPECT_FALSE(CanUndo());
    EXPECT_TRUE(Redo());
    EXPECT_TRUE(isWide());

    // A step that fails says so and can be tried again.
    PushUndo({u"Stubborn", [] { return false; }, {}, 0});
    EXPECT_FALSE(CanRedo());
    RunSteps({[] { EXPECT_FALSE(Undo()); }, "press OK"});
    EXPECT_TRUE(CanUndo());
    for (size_t i = 0; i < kUndoSteps + 5; ++i) PushUndo({u"step", {}, {}, 0});
    EXPECT_EQ(App().document.undo.size(), kUndoSteps);
}

TEST(Editing, ClosingAsksForUnsavedChanges) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    App().document.dirty = true;
    RunSteps({"command close", "expect Save changes to a.pdf?", "key Esc"});
    EXPECT_EQ(TabCount(), 1);
    RunSteps({"command close", "press No"});
    EXPECT_EQ(TabCount(), 0);
}

// A message box or a print job keeps the window alive in the middle of an edit.
TEST(Editing, TheWindowCanBePaintedInsideAScope) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    const auto paint = [&] {
        InvalidateWindow();
        UpdateWindow(reader.main);
        return App().store->GetStats();
    };
    {
        EditScope outer(u"Print");
        EditScope(u"Layer visibility").Cancel();
        EXPECT_EQ(paint().workersStarted, 0);
        EXPECT_GT(paint().misses, 0u);  // the view asks this store, and not the one that has gone
        outer.Cancel();
    }
    EXPECT_GT(paint().workersStarted, 0);
    EXPECT_FALSE(App().document.dirty);
}

TEST(Editing, ASavedChangeIsInTheFile) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    const uint64_t edited = DocumentSerial();
    {
        const EditScope scope(u"Delete Pages");
        tavro::pdfDeletePage(ActiveDocument(), 2);
    }
    ASSERT_TRUE(SaveDocument());
    EXPECT_NE(DocumentSerial(), edited);
    EXPECT_EQ(PageCount(), 2);
    EXPECT_FALSE(IsDocumentDirty());
}

TEST(Editing, ADocumentIsReopenedWhereItWas) {
    const TestFiles files;
    const std::u16string other = files.Write("other.pdf", ThreePages()), path = files.Write("a.pdf", ThreePages());
    Reader reader;
    const ApplicationState& app = App();
    ASSERT_TRUE(OpenDocument(other) && OpenDocument(path));
    GoToPage(2);
    ScrollBy(123);
    const int32_t scroll = app.document.scroll;

    files.Write("a.pdf", PagesPdf({{}, {}, {}, {}}));
    ASSERT_TRUE(ReopenActive(path));
    EXPECT_EQ(app.document.working.pageCount, 4);
    EXPECT_EQ(app.document.scroll, scroll);

    EXPECT_FALSE(ReopenActive(path + u".gone"));
    EXPECT_EQ(TabCount(), 2);
    EXPECT_TRUE(app.hasDocument && app.document.path == path);
}

}  // namespace
}  // namespace rireriredor
