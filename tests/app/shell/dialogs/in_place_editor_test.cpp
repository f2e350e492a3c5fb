/*
 * Opens an InPlaceEditor over a reader window, feeds it keys and text, and checks what it hands
 * back when it ends. The fixture holds one request and one editor; the request's onClose appends
 * to a list, so the length of that list tells how often the editor has ended. Tests fill in the
 * request first and then let Run open the editor as its first step.
 */
#include "app/shell/dialogs/in_place_editor.h"

#include "app/shell/dialogs/messages.h"
#include "platform/ui/window.h"
#include "reader.h"

namespace rireriredor {
namespace {

using Kind = InPlaceEditor::Kind;
using Ending = InPlaceEditor::Ending;

class Editor : public ReaderTest {
  protected:
    Editor() {
        request.box = {300, 300, 420, 330};
        request.area = {200, 200, 600, 500};
        request.text = u"a";
        request.onClose = [this](const InPlaceEditor::Result& result) { results.push_back(result); };
    }
    driver::Step Begin() {
        return [this] { ASSERT_TRUE(editor.Open(request)); };
    }

    InPlaceEditor editor;
    InPlaceEditor::Request request;
    std::vector<InPlaceEditor::Result> results;
};

TEST_F(Editor, EndsOnceInEveryWay) {
    const struct {
        Kind kind;
        driver::Step last;
        Ending ending;
        std::u16string text;
    } cases[] = {{Kind::Line, "key Enter", Ending::Enter, u"ab"},
                 {Kind::Line, "key Esc", Ending::Cancelled, u"ab"},
                 {Kind::Line, "key Shift+Tab", Ending::BackTab, u"ab"},
                 {Kind::Lines, [] { ui_test::Type(u"\nc"), ui_test::Key(VK_RETURN, ui_test::kControl); }, Ending::Enter,
                  u"ab\nc"},
                 {Kind::Lines, LeaveTyping, Ending::FocusLost, u"ab"},
                 {Kind::Combo, [this] { editor.Commit(); }, Ending::Asked, u"ab"}};
    // Set for the Shift+Tab case, which expects that key to end the editor with BackTab.
    request.tabCommits = true;
    for (const auto& one : cases) {
        // Without this the count below would add up over the cases.
        results.clear();
        request.kind = one.kind;
        Run({Begin(), "type b", one.last});
        ASSERT_EQ(results.size(), 1u);
        EXPECT_EQ(std::tie(results[0].ending, results[0].text), std::tie(one.ending, one.text));
        EXPECT_TRUE(results[0].changed && !editor.IsOpen() && GetFocus() == Window());
    }
}

TEST_F(Editor, StaysOpenWhileAnotherProgramIsInFront) {
    // No result may arrive while the reader is behind. The letters a, b and c must end up in one
    // text.
    Run({Begin(), "type b", [] { ui_test::Activate(nullptr); }, "wait 100", [this] { ui_test::Activate(Window()); },
         "type c", "key Enter"});
    ASSERT_EQ(results.size(), 1u);
    EXPECT_EQ(results[0].text, u"abc");
}

TEST_F(Editor, StaysOpenWhenItsTextIsRefused) {
    // The comma runs Warn and then yields false, so the bare "a" is refused with a message and
    // leaves no result; "a1" passes on the second Enter.
    request.accept = [](const InPlaceEditor::Result& result) {
        return result.text == u"a1" || (Warn(u"A digit!"), false);
    };
    Run({Begin(), "key Enter", "expect A digit!", "press OK", "key End", "type 1", "key Enter"});
    ASSERT_EQ(results.size(), 1u);
    EXPECT_EQ(results[0].text, u"a1");
}

TEST_F(Editor, GrowsInItsColoursAndStaysWithinItsArea) {
    request.kind = Kind::Lines;
    request.grows = true;
    request.font.pixels = 30;
    request.colour = RGB(255, 0, 0);
    request.background = RGB(255, 255, 0);
    Run({Begin(), "type  few words that do not fit into one line of the area"});
    EXPECT_EQ(editor.Box().right, request.area.right);
    EXPECT_GT(editor.Box().bottom, 360);
    RECT box = editor.Box();
    // The top goes from 300 to 190, above the area's top of 200. Row 202 must then show the
    // editor, while row 198, though inside its box, must not.
    OffsetRect(&box, 0, -110);  // as when the page scrolls
    editor.Move(box, request.area);
    Run({});
    const ui_test::Pixels pixels = ui_test::Screenshot(Window());
    EXPECT_GT(std::ranges::count(pixels.colours, request.colour), 100);
    EXPECT_EQ(pixels.At(597, 202), request.background);
    EXPECT_NE(pixels.At(597, 198), request.background);
}

TEST_F(Editor, OffersChoices) {
    request.items = {u"one", u"two", u"three"};
    request.chosen = {1};
    for (const Kind kind : {Kind::Choice, Kind::List}) {
        request.kind = kind;
        Run({Begin(), "key Down", "key Enter"});
        ASSERT_FALSE(results.empty());
        // Choices count from zero: 1 is chosen and Down leads to 2. The exchange empties the list
        // for the next kind.
        EXPECT_EQ(std::exchange(results, {})[0].chosen, std::vector{2});
    }
}

}  // namespace
}  // namespace rireriredor
