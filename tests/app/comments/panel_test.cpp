/*
 * Checks the comments panel in two ways. The first test passes made-up records to BuildPanelRows
 * and compares the rows as text, without a window. The others use the fixture, which opens a
 * document of 40 pages, shows the panel in the sidebar and clicks rows by their pixel position.
 * They compare the selection with the comments of the page, since rows, page and commands must
 * agree on what is chosen.
 */
#include "app/chrome/sidebar.h"
#include "app/comments/windows/open_notes.h"
#include "app/comments/windows/panel_rows.h"
#include "app/shell/services/tools.h"
#include "platform/ui/controls.h"
#include "platform/ui/window.h"
#include "reviewing.h"

namespace rireriredor::comments {
namespace {

// Puts the rows into one string, headers in brackets with their count, so that order and grouping
// can be compared at once.
std::u16string Outline(std::span<const AnnotInfo> records, CommentSortMode mode) {
    std::u16string text;
    for (const CommentsPanelRow& row : BuildPanelRows(records, mode))
        text += row.IsHeader() ? u"[" + row.title + u" " + row.rightLabel + u"]" : row.text;
    return text;
}

TEST(PanelRows, AreGroupedInEachOrder) {
    std::vector<AnnotInfo> records;
    const auto add = [&](int32_t page, tavro::TAnnotType type, const char16_t* author, const std::u16string& text) {
        AnnotInfo& record = records.emplace_back();
        record.id = static_cast<int32_t>(records.size());
        record.page = page;
        record.type = type;
        record.author = author;
        (type == tavro::kTypeInk ? record.subject : record.contents) = text;
    };
    add(2, tavro::kTypeText, u"Zoe", u"a\rb\r\nc");
    add(2, tavro::kTypeInk, u"", u"2");
    add(10, tavro::kTypeText, u"ann", u"3");
    add(11, tavro::kTypeCaret, u"zoe", u"4");
    // Pages are ordered as numbers, so 2 comes before 10. Line breaks become one space each, also
    // the pair of \r and \n.
    EXPECT_EQ(Outline(records, CommentSortMode::Page), u"[Page 2 2]a b c2[Page 10 1]3[Page 11 1]4");
    // Authors are compared without regard to case: Zoe and zoe share a group, which bears the
    // spelling met first. Comments without an author lead.
    EXPECT_EQ(Outline(records, CommentSortMode::Author), u"[(no author) 1]2[ann 1]3[Zoe 2]a b c4");
    EXPECT_EQ(Outline(records, CommentSortMode::Type), u"[Caret 1]4[Note 2]a b c3[Pencil 1]2");
    records[0].contents.assign(201, u'x');
    // Long texts are cut to 200 characters, that is 199 of the text and the ellipsis. Row 0 is the
    // header.
    EXPECT_EQ(BuildPanelRows(records, CommentSortMode::Page).at(1).text, std::u16string(199, u'x') + u"\u2026");
}

class Panel : public Reviewing {
  protected:
    // A strip of 28 with the sort orders, a group header of 22, and 20 more to land near the
    // middle of the first row. A later group adds another 22, so the row of page 2 is at 70 + 42 +
    // 22 + 42 = 176.
    static constexpr int kFirstRow = 28 + 22 + 20, kRow = 42;

    void SetUp() override {
        Reviewing::SetUp();
        std::vector<ReviewPage> pages(40, {{kRedBox}});
        pages[0].annotations.push_back(kNote);
        Open(ReviewedPdf(pages));
        Run({"command f-comments-panel"});
    }
    // The panel's place is taken when the step is built, before any step of the same run, so it
    // must already be shown and in its final place.
    std::string ClickPanel(int x, int y, const std::string& how = "") const {
        const RECT panel = PlaceOf(AppSidebar().ActivePanelWindow());
        return Click(panel.left + x, panel.top + y, how);
    }
};

TEST_F(Panel, KeysWalkTheRowsAndThePagesFollow) {
    Run({ClickPanel(80, kFirstRow), "key Up"});
    EXPECT_EQ(SelectedComment(), First().id);
    // Page 1 has two rows, the box and the note, so two steps down lead to the box of page 2.
    Run({"key Down", "key Down"});
    EXPECT_EQ(SelectedComment(), First(2).id);
    Run({"key End", "key Down"});
    EXPECT_EQ(SelectedComment(), First(40).id);
    EXPECT_TRUE(IsCommentInView(First(40)));
    const int height = PlaceOf(AppSidebar().ActivePanelWindow()).bottom - PlaceOf(AppSidebar().ActivePanelWindow()).top;
    Run({"key Esc", ClickPanel(80, height - 20), "key Delete"});  // the list has scrolled to its end
    EXPECT_TRUE(OnPage(40).empty());
    // The place is kept behind the last row after the deletion, so once the comment is back a
    // single Up reaches it.
    Run({"key Ctrl+Z", "key Up"});
    EXPECT_EQ(SelectedComment(), First(40).id);
    Run({"key Up", "key Delete", "key Down"});
    EXPECT_EQ(SelectedComment(), First(40).id) << "the arrows go on where the comment was";
}

TEST_F(Panel, CtrlSelectsFurtherRows) {
    Run({ClickPanel(80, kFirstRow), ClickPanel(80, kFirstRow + kRow, " Ctrl+")});
    EXPECT_EQ(SelectedComments(), (std::vector{First().id, OnPage(1).at(1).id}));
    Run({"key Delete"});
    EXPECT_TRUE(OnPage(1).empty());
    Run({"key Ctrl+Z"});
    EXPECT_EQ(OnPage(1).size(), 2u);
}

TEST_F(Panel, LockedAndHiddenCommentsStayAndThatIsTold) {
    // 132 is 128 + 4, locked and print, and 2 is hidden.
    const std::string box = "/Subtype/Square/Rect[30 30 130 100]", locked = box + "/F 132", hidden = box + "/F 2";
    Open(ReviewedPdf({{{locked, kNote, hidden}}}), "locked.pdf");
    const auto select = [&](int first, int second) {
        Run({ClickPanel(80, kFirstRow + first * kRow), ClickPanel(80, kFirstRow + second * kRow, " Ctrl+")});
    };
    select(0, 2);
    Run({"key Delete", "expect hidden", "press OK"});
    EXPECT_EQ(OnPage(1).size(), 3u);
    // Of the locked box and the note only the note can go. The message must come all the same,
    // because a part of the selection stays.
    select(0, 1);
    Run({"key Delete", "expect Some of these are locked or hidden", "press OK"});
    EXPECT_EQ(OnPage(1).size(), 2u);
}

TEST_F(Panel, WhatIsChosenThereIsWhatEveryCommandMeans) {
    const int32_t note = OnPage(1).at(1).id, box = First().id;
    // The click on the page selects the note, and the row must replace that selection for the
    // tools as well. Otherwise Cut would take the note.
    Run({"page 1 click 50 170", ClickPanel(80, kFirstRow)});
    EXPECT_EQ(tools::SelectedShapeHandles(), std::vector{box});
    Run({"command f-edit-cut"});
    ASSERT_EQ(OnPage(1).size(), 1u);
    EXPECT_EQ(First().id, note);
    Run({"key Ctrl+Z", "page 1 click 50 170", ClickPanel(80, kFirstRow + kRow + 22 + kRow), "command f-edit-cut"});
    EXPECT_EQ(OnPage(1).size(), 2u);
    EXPECT_TRUE(OnPage(2).empty());
    // Rows on several pages, too.
    Run({"key Ctrl+Z", ClickPanel(80, kFirstRow), ClickPanel(80, kFirstRow + kRow + 22 + kRow, " Ctrl+"),
         "command f-edit-cut"});
    EXPECT_EQ(OnPage(1).size() + OnPage(2).size(), 1u);
    Run({"key Ctrl+Z", ClickPanel(80, kFirstRow), "key Esc"});
    EXPECT_FALSE(IsEnabled("f-edit-cut"));
}

TEST_F(Panel, ACrossIsOneRowAndOneThingToDelete) {
    Run({"command f-fs-cross", "page 1 click 300 200", "key Esc", "key Esc"});
    // The cross consists of two annotations, which makes four with the box and the note. Its one
    // row deletes both, and one undo brings both back.
    ASSERT_EQ(OnPage(1).size(), 4u);
    Run({ClickPanel(80, kFirstRow + 2 * kRow), "key Delete"});
    EXPECT_EQ(OnPage(1).size(), 2u);
    Run({"key Ctrl+Z"});
    EXPECT_EQ(OnPage(1).size(), 4u);
}

TEST_F(Panel, SortsAndOpensAComment) {
    Run({ClickPanel(100, 14), ClickPanel(80, kFirstRow, " double")});  // by author, Ann's note is the first
    EXPECT_TRUE(IsNotePopupOpen(OnPage(1).at(1).id));
    EXPECT_TRUE(Popup());
}

TEST_F(Panel, SmallTurnsOfTheWheelAddUp) {
    const HWND panel = AppSidebar().ActivePanelWindow();
    // Three times 40 make one notch of 120. Without scrolling, the click below at 70 + 22 = 92
    // would hit the note of page 1, whose row begins there.
    for (int i = 0; i < 3; ++i) ui_test::Wheel(panel, 50, 100, -40);
    Run({ClickPanel(80, kFirstRow + 22)});
    EXPECT_EQ(SelectedComment(), First(2).id);
    SendMessageW(panel, WM_VSCROLL, SB_TOP, 0);
    Run({ClickPanel(80, kFirstRow)});
    EXPECT_EQ(SelectedComment(), First().id);
}

TEST_F(Panel, FillsUpWithTheCommentsOfALongDocument) {
    Open(ReviewedPdf(std::vector<ReviewPage>(200, {std::vector(10, kNote)})), "long.pdf");
    // End must reach the last of 2000 comments, although the pages are read bit by bit.
    Run({ClickPanel(80, kFirstRow), "key End"});
    EXPECT_EQ(SelectedComment(), OnPage(200).back().id);
}

TEST_F(Panel, ShowsTheActiveDocumentAsItIsNow) {
    Open(ReviewedPdf({{}, {{kNote}}}), "other.pdf");
    // This document has a single row, so the click lands below it and must not select anything
    // from the rows of the former tab.
    Run({ClickPanel(80, kFirstRow + kRow)});
    EXPECT_EQ(SelectedComment(), kNoComment);
    Run({[] {
             const EditScope scope(u"Delete");
             // The note moves from page 2 to page 1. The click follows in the same run, so the
             // rows have to be up to date by then.
             tavro::pdfDeletePage(ActiveDocument(), 1);
         },
         ClickPanel(80, kFirstRow)});
    ASSERT_EQ(SelectedComment(), First().id);
    EXPECT_EQ(FindComment(SelectedComment())->page, 1);
}

}  // namespace
}  // namespace rireriredor::comments
