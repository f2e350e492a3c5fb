/*
 * Checks that edits, the undo history, the pictures of pages and the tabs stay in step. A change
 * is made inside an EditScope, which marks the document as changed once it ends, and PushUndo adds
 * the functions that take it back and repeat it. The tests then look at the state in App(), at the
 * page store or at a screenshot. Calls that bring up a message run as steps, so that a later step
 * can answer it.
 */
#include "app/shell/documents/editing/edit_scope.h"
#include "app/shell/documents/tabs/binding.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/window/bands.h"
#include "engine/api/annotations.h"
#include "engine/api/pages.h"
#include "platform/ui/window.h"
#include "reader.h"

namespace rireriredor {
namespace {

// What a package does when it changes a document, and taking it back.
TEST(Editing, ChangesCanBeUndoneAndRedone) {
    // Declared before the reader and therefore destroyed after it, so the files outlive the
    // program state that uses them.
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
        // The last value is the page of the step, and after Undo the view must stand on it. The
        // lambdas copy turn, because the step lives on after this block.
        PushUndo({u"Rotate Pages", [=] { return turn(0); }, [=] { return turn(90); }, 3});
    }
    RECT rect;
    // The pages are higher than wide, so a quarter turn shows as a rectangle that is wider than
    // high.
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
    // A failed undo keeps its step in the list, which is why CanUndo still holds afterwards.
    RunSteps({[] { EXPECT_FALSE(Undo()); }, "press OK"});
    EXPECT_TRUE(CanUndo());
    // More steps are pushed than the list may hold, and its size must stop at the limit. Their
    // empty functions are never run.
    for (size_t i = 0; i < kUndoSteps + 5; ++i) PushUndo({u"step", {}, {}, 0});
    EXPECT_EQ(App().document.undo.size(), kUndoSteps);
}

TEST(Editing, WhatOneCommandChangesIsOneStep) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    std::string letters;
    bool isStubborn = false;
    const auto type = [&](char letter) {
        letters += letter;
        // Undo takes a letter away only if it is the last one, so parts that are undone in the
        // wrong order fail. The page follows from the letter: a gives 1, c gives 3.
        PushUndo({u"Type", [&, letter] { return letters.back() == letter && (letters.pop_back(), true); },
                  [&, letter] { return !isStubborn && (letters += letter, true); }, letter - 'a' + 1});
    };
    {
        const UndoStep step(u"Words");
        type('a');
        // A step inside a step adds no entry of its own: a, b and c are undone together, and the b
        // typed after the block is a step by itself. Two undos thus lead from "abcb" over "abc" to
        // "".
        const UndoStep inner(u"Word");
        type('b');
        type('c');
    }
    type('b');
    EXPECT_TRUE(Undo() && Undo());
    EXPECT_EQ(letters, "");
    EXPECT_FALSE(CanUndo());
    EXPECT_TRUE(Redo());
    EXPECT_EQ(letters, "abc");

    // A part that fails leaves the step as a whole undone.
    EXPECT_TRUE(Undo());
    // The entry at the back is the one that was undone last. Its redo is wrapped so that the
    // letters start to refuse just as it runs.
    App().document.redo.back().redo = [redo = App().document.redo.back().redo, &isStubborn] {
        isStubborn = true;
        return redo();
    };
    RunSteps({[] { EXPECT_FALSE(Redo()); }, "press OK"});
    EXPECT_EQ(letters, "");
}

TEST(Editing, ClosingATabBeforeTheActiveOneLeavesThatInFront) {
    const TestFiles files;
    Reader reader;
    for (const char* name : {"a.pdf", "b.pdf", "c.pdf"}) ASSERT_TRUE(OpenDocument(files.Write(name, ThreePages())));
    CloseTab(0);
    EXPECT_EQ(ActiveFileName(), u"c.pdf");
    // Only b and c are left with c in front, so one tab further wraps round to b.
    ActivateNextTab(1);
    EXPECT_EQ(ActiveFileName(), u"b.pdf");
    CloseTab(ActiveTab());
    EXPECT_EQ(ActiveFileName(), u"c.pdf");
    EXPECT_EQ(TabCount(), 1);
}

TEST(Editing, ClosingAsksForUnsavedChanges) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    App().document.dirty = true;
    // Esc at the question keeps the tab, while No below closes it without saving.
    RunSteps({"command close", "expect Save changes to a.pdf?", "key Esc"});
    EXPECT_EQ(TabCount(), 1);
    RunSteps({"command close", "press No"});
    EXPECT_EQ(TabCount(), 0);
}

// Counts the pictures that were made of pages, once the page store has nothing left to do.
uint64_t PicturesMade() {
    RunSteps({[] {}});
    const auto isAtRest = [] { return !App().store->GetStats().inFlight && !App().store->GetStats().queueLength; };
    EXPECT_TRUE(ui_test::PumpUntil([&] { return App().store->GetStats().bitmapsCached >= 6 && isAtRest(); }, 20000));
    // This number counts on, so the difference between two calls is what was drawn between them.
    return App().store->GetStats().bitmapsInserted;
}

TEST(Editing, OnlyTheTouchedPageIsDrawnAnewAndNoneGoesBlank) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    const uint64_t before = PicturesMade();
    // The temporary scope ends with this statement. A cancelled one must neither redraw a page nor
    // mark the document as changed.
    EditScope(u"Copy").Cancel();
    EXPECT_EQ(PicturesMade(), before);
    EXPECT_FALSE(IsDocumentDirty());

    const auto colour = [&] {
        // The middle of the square drawn below, which runs from 100 to 140 across and from 600 to
        // 640 up.
        const POINT at = reader.Point(1, 120, 620);
        return ui_test::Screenshot(reader.main).At(at.x, at.y);
    };
    {
        // A message box or a print job keeps the window alive in the middle of an edit.
        const EditScope outer(u"Rectangle", 1);
        {
            const EditScope inner(u"Rectangle", 1);
            tavro::EditPage(ActiveDocument(), 1);
            tavro::pdfSquareAnnot(ActiveDocument(), 100, 600, 40, 40, 1, 0xFF, 0xFF, 0, {}, {}, {});
            tavro::pdfCloseOpenPage(ActiveDocument());
        }
        // UpdateWindow paints at once, so lastFrame tells about a frame from the middle of the
        // edit. The outer scope is still open: page 1 is known to be out of date, yet no page may
        // be missing from the window.
        InvalidateWindow();
        UpdateWindow(reader.main);
        EXPECT_EQ(App().diagnostics.lastFrame.pagesMissing, 0);
        EXPECT_FALSE(IsPictureCurrent(1));
        EXPECT_TRUE(IsPictureCurrent(2));
    }
    // The old picture still serves right after the edit, until the new one replaces it.
    EXPECT_TRUE(App().store->Lookup(1, ViewZoom(), 0).exact);
    EXPECT_TRUE(ui_test::PumpUntil([] { return IsPictureCurrent(1); }, 20000));
    EXPECT_EQ(PicturesMade(), before + 1);
    EXPECT_EQ(colour(), RGB(255, 0, 0));
}

TEST(Editing, PicturesAndTheViewFollowPagesThatMove) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    GoToPage(2);
    PicturesMade();
    // Held over the deletion, to compare with what the store then has for page 1. Page 2 has moved
    // there and should bring its picture along.
    const auto second = App().store->Lookup(2, ViewZoom(), 0).bitmap;
    {
        const EditScope scope(u"Delete Pages", 1);
        tavro::pdfDeletePage(ActiveDocument(), 1);
    }
    EXPECT_EQ(CurrentPage(), 1);
    EXPECT_EQ(App().store->Lookup(1, ViewZoom(), 0).bitmap->pixels, second->pixels);
    EXPECT_FALSE(App().store->Lookup(3, ViewZoom(), 0).bitmap);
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

    // The file gets a fourth page on disk, and the scroll position must survive that.
    files.Write("a.pdf", PagesPdf({{}, {}, {}, {}}));
    ASSERT_TRUE(ReopenActive(path));
    EXPECT_EQ(app.document.working.pageCount, 4);
    EXPECT_EQ(app.document.scroll, scroll);

    // A path that cannot be opened must leave the tab and its document as they were.
    EXPECT_FALSE(ReopenActive(path + u".gone"));
    EXPECT_EQ(TabCount(), 2);
    EXPECT_TRUE(app.hasDocument && app.document.path == path);
}

TEST(Undoing, EverythingLeavesNothingToSave) {
    const TestFiles files;
    const Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    const auto change = [](bool hasStep) {
        const EditScope scope(u"Change", 1);
        if (hasStep) PushUndo({u"Change", [] { return true; }, [] { return true; }, 1});
    };
    change(true);
    change(true);
    EXPECT_TRUE(Undo() && IsDocumentDirty());
    EXPECT_EQ(AppHost()->GetState().fileName, u"a.pdf*");
    EXPECT_TRUE(Undo() && !IsDocumentDirty());
    EXPECT_EQ(AppHost()->GetState().fileName, u"a.pdf");
    EXPECT_TRUE(Redo() && IsDocumentDirty());
    // This change has no undo step, so undoing everything else cannot bring back the saved state
    // and the document stays dirty.
    change(false);  // recognised text, say
    change(true);
    while (CanUndo()) ASSERT_TRUE(Undo());
    EXPECT_TRUE(IsDocumentDirty());
}

TEST(Tabs, ClosingOneInTheBackgroundLeavesTheOtherInFront) {
    const TestFiles files;
    const Reader reader;
    for (const char* name : {"a.pdf", "b.pdf", "c.pdf", "d.pdf"}) OpenDocument(files.Write(name, ThreePages()));
    ActivateTab(0);
    { const EditScope scope(u"Change", 1); }
    ActivateTab(2);
    RunSteps({[] { CloseTab(0); }, "expect Save changes to a.pdf?", "press Cancel"});
    EXPECT_TRUE(TabCount() == 4 && ActiveFileName() == u"c.pdf");
    RunSteps({[] { CloseTab(0); }, "press No"});
    EXPECT_TRUE(TabCount() == 3 && ActiveFileName() == u"c.pdf");
}

}  // namespace
}  // namespace rireriredor
