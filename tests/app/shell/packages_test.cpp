/*
 * Runs the reader with hand-made sets of feature hooks and checks when each hook is called and
 * which package gets a command, a key or a click. The hooks of the first test add words to one
 * shared string, which is emptied at each comparison, so the expected text gives both the calls
 * and their order. SetPackages has to come before a Reader built with Packages::AsSet. The other
 * tests cover values kept per tab or per document, typing that is committed when another document
 * opens, and bands reserved along the window's sides.
 */
#include "app/chrome/command_names.h"
#include "app/shell/package.h"
#include "app/shell/services/pages.h"
#include "reader.h"

namespace rireriredor {
namespace {

std::string heard;
// Lets second.onDocChanged tell a change to another document from an edit within the same one.
DocumentWatch watch;

// Two packages that both know the command Underline and the key K.
std::vector<FeatureHooks> TwoPackages() {
    FeatureHooks first{.name = "first"}, second{.name = "second"};
    first.init = [] { heard += "init "; };
    first.createPanels = [] { heard += "panels "; };
    first.onDestroy = [] { heard += "destroy "; };
    first.commands = {
        {cmd::kToolUnderline, [](int32_t argument) { heard += "first" + std::to_string(argument) + " "; }}};
    // Claims Ctrl+W alone; for other keys it returns false, and they go on to whoever is asked
    // next.
    first.onKey = [](const KeyPress& press) { return press.key == 'W' && press.control; };
    first.onMouse = [](const MouseInput& mouse) {
        // The comma operator makes the right side true once the word is added, so a right click
        // counts as handled.
        return mouse.action == MouseAction::RightClick && (heard += "menu ", true);
    };
    const auto run = [] { heard += "second "; };
    // Cut has a second callback that returns false, which greys it: Ctrl+X must leave no word
    // although a package knows the command.
    second.commands = {{cmd::kToolUnderline, run},
                       {cmd::kToolStrikeout, run},
                       {cmd::kCut, run, [] { return false; }},
                       {cmd::kReadingBookmark, run}};
    second.onEdited = [](const EditedPages& edited) {
        heard += "edited";
        for (const int32_t page : edited.pages) heard += std::to_string(page);
        heard += " ";
    };
    second.onDocChanged = [] { heard += watch.Changed() ? "other " : "same "; };
    return {first, second};
}

TEST(Packages, AreAskedInTheirOrderAndHearNothingAfterTheEnd) {
    const TestFiles files;
    const auto since = [] { return std::exchange(heard, {}); };
    features::SetPackages(TwoPackages());
    Reader reader(Reader::Packages::AsSet);
    ui_test::PumpUntil([] { return App().window.panelsCreated; });
    EXPECT_EQ(since(), "init panels ");
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    {
        // The two scopes close at the same brace, yet one report must come for both, with the
        // pages in ascending order: "edited12", not "edited2 edited1".
        EditScope outer(u"Layer", 2), inner(u"Layer", 1);
        outer.KeepClean();
        inner.KeepClean();
    }
    EXPECT_FALSE(IsDocumentDirty());
    // "other" comes from opening a.pdf, "same" from the edit.
    EXPECT_EQ(since(), "other edited12 same ");

    // Both packages know Underline, but the first one takes it and the second is not asked;
    // Strikeout falls through to the second.
    AppHost()->Execute(cmd::kToolUnderline, 7);
    AppHost()->Execute(cmd::kToolStrikeout, 0);
    EXPECT_EQ(since(), "first7 second ");
    EXPECT_FALSE(AppHost()->IsEnabled(cmd::kToolPolygon));  // nobody's
    ui_test::Key('W', ui_test::kControl);                   // does not come to the shell, which would close the tab
    ui_test::Key('X', ui_test::kControl);                   // greyed
    ui_test::Key('B', ui_test::kControl);
    const POINT page = reader.Point(1, 300, 700);
    ui_test::Click(reader.main, page.x, page.y, ui_test::Button::Right);
    EXPECT_EQ(since(), "second menu ");
    EXPECT_EQ(TabCount(), 1);

    reader.Close();
    EXPECT_EQ(since(), "destroy ");
}

PerTab<std::shared_ptr<int>> ofTab;
PerDocument<int> ofDocument;

TEST(Packages, KeepStateThatGoesWithTheTabOrWithItsDocument) {
    const TestFiles files;
    Reader reader;
    // One count is held here and one by the tab's slot, so a count of 1 at the end shows that
    // closing the tab dropped its value.
    const auto kept = std::make_shared<int>();
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    *ofTab = kept;
    *ofDocument = 5;
    const uint64_t tab = TabSerial(), document = DocumentSerial();

    ASSERT_TRUE(OpenDocument(files.Write("b.pdf", ThreePages())));
    EXPECT_EQ(*ofTab, nullptr);
    // At(0) reads the value of the first tab while the second one is active.
    EXPECT_EQ(ofDocument.At(0), 5);
    ASSERT_TRUE(ActivateTab(0));
    EXPECT_EQ(DocumentSerial(), document);

    ASSERT_TRUE(ReopenActive(ActivePath()));
    EXPECT_EQ(TabSerial(), tab);
    // Reopening keeps the tab and its PerTab value but makes a new document, with a serial above
    // that of b.pdf, so the PerDocument value starts again at 0.
    EXPECT_GT(DocumentSerial(), Tabs()[1].serial);
    EXPECT_EQ(*ofTab, kept);
    EXPECT_EQ(*ofDocument, 0);
    CloseTab(0);
    EXPECT_EQ(kept.use_count(), 1);
}

std::u16string typedInto;

TEST(Packages, CommitWhatIsTypedIntoItsOwnDocumentBeforeAnotherIsShown) {
    const TestFiles files;
    FeatureHooks typing{.name = "typing"};
    typing.init = [] { pages::HasUnreadPages.Offer([] { return true; }); };
    typing.commitTyping = [] {
        // Each call overwrites the path. The call made by opening b.pdf must still find a.pdf
        // active, or the typing would land in the wrong document.
        typedInto = ActivePath();
        return true;
    };
    features::SetPackages({typing});
    Reader reader(Reader::Packages::AsSet);
    const std::u16string first = files.Write("a.pdf", ThreePages());
    ASSERT_TRUE(OpenDocument(first));
    ASSERT_TRUE(OpenDocument(files.Write("b.pdf", ThreePages())));
    EXPECT_EQ(typedInto, first);
    EXPECT_TRUE(pages::HasUnreadPages());
    reader.Close();
    EXPECT_FALSE(pages::HasUnreadPages());
}

TEST(Packages, ShareTheSidesOfTheWindow) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    const RECT before = DocumentArea();
    ReserveBand("format", Side::Right, 100);
    ReserveBand("ruler", Side::TopRuler, 20);
    ReserveBand("stamps", Side::Right, 50);
    ReserveBand("bar", Side::Top, 30);
    EXPECT_EQ(BandRect("stamps").right, BandRect("format").left);
    // Top lies outside TopRuler even though it was reserved later; on the right, the band reserved
    // first is the outer one.
    EXPECT_EQ(BandRect("bar").bottom, BandRect("ruler").top);
    EXPECT_EQ(DocumentArea().right, before.right - 150);
    EXPECT_EQ(DocumentArea().top, before.top + 50);
    // A width of 0 gives the band back: of 100 + 50 on the right, 50 remain.
    ReserveBand("format", Side::Right, 0);
    EXPECT_EQ(DocumentArea().right, before.right - 50);
}

}  // namespace
}  // namespace rireriredor
