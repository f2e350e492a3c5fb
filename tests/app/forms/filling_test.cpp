/*
 * Drives the reader as a user would, with clicks, keys and commands, and checks what happens to
 * form fields. Steps are strings or functions that Run performs in order; places on a page are in
 * PDF points from its lower left corner. What is typed sits in a field editor first and reaches
 * the document when it is committed, and then calculated fields follow. The tests compare values
 * of the open document, text and pictures of files that outside tools read, the undo history and
 * the place of the keyboard. Within a test, later steps build on the state that earlier ones left.
 */
#include <regex>

#include "app/forms/active_form.h"
#include "app/forms/field_editor.h"
#include "app/shell/package.h"
#include "engine/tavro.h"
#include "opened_pdf.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "sample_form.h"

namespace rireriredor::forms {
namespace {

using Filling = FormTest;

TEST_F(Filling, PutsEveryValueIntoTheSavedFile) {
    Open(OrderForm());
    FillAll();
    // The total is price times count, and 5 more for the ticked gift: 1000.5 * 2 + 5 = 2006.
    // Behind it follow "l", "a,b" and "0".
    EXPECT_EQ(Value(u"total") + Value(u"size") + Value(u"extras") + Value(u"post"), "2006la,b0");
    // The count takes two digits, so 345 ends as 34 and the total as 1000.5 * 34 + 5 = 34022. The
    // editor is still open when the command comes, so saving has to commit it.
    Run({"page 1 click 100 220", "key Ctrl+A", "type 345", "command save-as", "file " + Path("out.pdf")});

    EXPECT_TRUE(IsSoundPdf(Path("out.pdf")));
    const std::string text = TextOfPdf(Path("out.pdf"));
    // The extracted text ends page 1 with a form feed. What is found before it stands on the first
    // page.
    const size_t secondPage = text.find('\f');
    for (const char* shown : {"Zo\u00EB \u0416\u0443\u043A", "1000.5", "34\n", "Large", "one (1)\n\"two\""}) {
        EXPECT_LT(text.find(shown), secondPage) << shown << " in " << text;
    }
    EXPECT_EQ(text.find("***"), text.npos) << "no stars for a password that is not in the file";
    for (const char* shown : {"\u0416\u0443\u043A", "$34,022.00"}) EXPECT_NE(text.find(shown, secondPage), text.npos);
    // qpdf unpacks the streams, so a password left in one of them would be found as well.
    EXPECT_EQ(Judge({"qpdf", "--qdf", "--object-streams=disable", Path("out.pdf"), "-"}).find("secret"), text.npos);
    EXPECT_EQ(Value(u"total") + Value(u"gift") + Value(u"pin"), "34022Yessecret") << "nobody types it twice";
}

TEST_F(Filling, IsPrintedWithWhatIsBeingTypedAndWithoutTheHighlight) {
    Open(OrderForm());
    // Prints into a file and turns that into pixels, so that two prints can be compared as they
    // look, not by their bytes.
    const auto printed = [this](const std::string& name) {
        Run({"command print", "file " + Path(name)});
        return Judge({"pdftoppm", "-r", "40", Path(name)});
    };
    const std::string empty = printed("empty.pdf");
    FillAll();
    const std::string filled = printed("filled.pdf");
    // The last click leaves the count in its editor, and the next print must have the 34 all the
    // same.
    Run({"page 1 click 100 190", "key Ctrl+A", "key Delete",  // a password would not be in the saved file
         "page 1 click 100 220", "key Ctrl+A", "type 34"});
    const std::string typed = printed("typed.pdf");
    EXPECT_TRUE(filled != empty && typed != filled);
    // Two things are proved by equal pictures: switching the highlight off changes nothing on
    // paper, and the saved value looks like the one that was being typed.
    Run({"command f-form-highlight-fields", "command f-file-save"});
    EXPECT_TRUE(printed("saved.pdf") == typed);
}

TEST_F(Filling, IsPrintedAlsoWhereALookDoesNotSayThatItIsAForm) {
    // The look of the field has a box and a font but no /Subtype/Form, and must be printed
    // nevertheless.
    const std::string font = "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>";
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
                   "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 300 300]>>",
                   "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                   "<</Subtype/Widget/F 4/FT/Tx/T(job)/V(Designer)/Rect[20 20 180 40]/AP<</N 5 0 R>>>>",
                   PdfStreamText("BT /F 12 Tf 2 5 Td (Designer) Tj ET", "/BBox[0 0 160 20]" + font)}));
    Run({"command print", "file " + Path("paper.pdf")});
    EXPECT_NE(TextOfPdf(Path("paper.pdf")).find("Designer"), std::string::npos);
}

// Typed or pasted, in one line or in several; what the editor holds is on the paper.
TEST_F(Filling, TakesNoMoreThanAFieldShowsThatMustNotScroll) {
    const std::string letters = "abcdefghijklmnopqrstuvwxyzabcdefghijklmnopqrstuvwxyz";
    // In PDF, the flag 8388608 forbids scrolling; 8392704 is the same with 4096 for several lines.
    Open(FormOfRows({Text("a", "", "/Ff 8388608"), Text("b", "", "/Ff 8392704"), Text("c", "", "/Ff 8388608")}));
    Run({"page 1 click 100 280", "type " + letters, "key Tab"});
    const std::string held = Value(u"a");
    // Of the 52 letters more than 25 and fewer than 40 fit, and these must be the first ones
    // without a gap.
    EXPECT_TRUE(letters.starts_with(held) && held.size() > 25 && held.size() < 40) << held;
    CopyText(base::DecodeUtf8(letters));
    // Pasting stops at the same letter as typing. Now the field is full, so a W at its beginning
    // is refused too, instead of pushing out the last letter.
    Run({"page 1 click 100 220", "key Ctrl+V", "key Home", "type W", "key Tab"});
    EXPECT_EQ(Value(u"c"), held);
    // The second field has room for one line. Enter would start another that nobody sees, so
    // neither the break nor the x gets in. Ctrl+Enter commits here, since Enter belongs to the
    // text.
    Run({"page 1 click 100 250", "type one two three four five", "key Enter", "type x", "key Ctrl+Enter", "key Esc"});
    EXPECT_EQ(Value(u"b"), "one two three four five");
    Run({"command save-as", "file " + Path("out.pdf")});
    EXPECT_NE(TextOfPdf(Path("out.pdf")).find(held), std::string::npos);
}

TEST_F(Filling, TabGoesThroughTheWholeForm) {
    Open(OrderForm());
    // One Tab for each stop: name, price, count, password, drop-down, list, notes, box and radio
    // buttons. Arrows choose in the lists and in the group.
    Run({"key Tab", "type Ann", "key Tab", "type 12", "key Tab", "type 3", "key Tab", "type pw", "key Tab", "key Down",
         "key Tab", "key Down", "key Tab", "type a", "key Tab", "key Space", "key Tab", "key Down"});
    EXPECT_EQ(Value(u"buyer.name") + Value(u"price") + Value(u"count") + Value(u"size") + Value(u"notes"), "Ann123sa");
    // 12 * 3 + 5 for the gift is 41, behind "Yes" and the button "1".
    EXPECT_EQ(Value(u"gift") + Value(u"post") + Value(u"total"), "Yes141");
    // The next stop is the same name on page 2, as both places show one field. The read-only total
    // is passed over, so another Tab wraps round to page 1.
    Run({"key Tab", "type Bob"});
    EXPECT_EQ(CurrentPage(), 2);
    Run({"key Tab"});  // to the first field again
    EXPECT_EQ(CurrentPage(), 1);
    EXPECT_EQ(Value(u"buyer.name"), "Bob");
    // Backwards from the first field: the name on page 2, the radio buttons, the gift. Space takes
    // its tick away.
    Run({"key Shift+Tab", "key Shift+Tab", "key Shift+Tab", "key Space", "key Esc"});
    EXPECT_EQ(Value(u"gift"), "Off");
    EXPECT_EQ(EditedField(), 0);
}

TEST_F(Filling, AGroupOfRadioButtonsIsOneStopWhereArrowsChoose) {
    // One button of the group in object 4. Its state is the name of its look, and this is the
    // value that the group gets.
    const auto button = [](int x, const char* state) {
        return "<</Subtype/Widget/F 4/Parent 4 0 R/Rect[" + std::to_string(x) + " 200 " + std::to_string(x + 20) +
               " 220]/AP<</N<</" + state + " 10 0 R/Off 10 0 R>>>>>>";
    };
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[8 0 R 4 0 R 9 0 R]>>>>",
                   "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 300 300]>>",
                   "<</Type/Page/Parent 2 0 R/Annots[8 0 R 5 0 R 6 0 R 7 0 R 9 0 R]>>",
                   "<</FT/Btn/Ff 49152/T(pay)/Kids[5 0 R 6 0 R 7 0 R]>>", button(20, "cash"), button(60, "card"),
                   button(100, "bill"), "<</Subtype/Widget/F 4/FT/Btn/T(new)/Rect[20 250 40 270]>>",
                   "<</Subtype/Widget/F 4/FT/Tx/T(name)/Rect[20 100 180 120]>>",
                   PdfStreamText("", "/BBox[0 0 20 20]")}));
    // The cases go on in one document, each from where the one before stopped.
    const struct {
        std::vector<driver::Step> steps;
        const char *pay, *name;
    } cases[] = {
        {{"key Tab", "key Tab"}, "Off", ""},
        {{"key Space"}, "cash", ""},
        {{"key Up"}, "bill", ""},
        {{"key Left", "key Tab", "type Ann", "key Shift+Tab"}, "card", "Ann"},
        {{"key Right", "key Down"}, "cash", "Ann"},
        {{"key Shift+Tab", "key Down", "key Tab", "key Tab", "type Bob", "key Tab"}, "cash", "Bob"},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(Run(c.steps));
        EXPECT_EQ(Value(u"pay") + Value(u"name"), std::string(c.pay) + c.name) << &c - cases;
    }
}

TEST_F(Filling, KeysForABoxDoNothingElsewhere) {
    Open(OrderForm());
    const float zoom = ViewZoom();
    for (const char* keys : {"page 1 click 30 20", "page 1 click 70 20"}) {
        // Elsewhere 2 and Enter lead to page 2. While a box or radio button has the keyboard they
        // must do nothing, and the plus key must not zoom.
        Run({keys, "type 2", "key Enter"});
        EXPECT_EQ(CurrentPage(), 1);
        EXPECT_EQ(TypedPage(), 0);
        ui_test::Key(VK_ADD);
        EXPECT_EQ(ViewZoom(), zoom);
    }
    // After Esc the same keys lead to the page again.
    Run({"key Esc", "type 2", "key Enter"});
    EXPECT_EQ(CurrentPage(), 2);
}

TEST_F(Filling, WhatIsTypedForAToolThatWasChosenChangesNoField) {
    Open(OrderForm());
    Run({"page 1 click 100 280", "type Ann", "key Enter"});
    for (const char* tool : {"f-tool-typewriter", "f-fs-sign-type", "f-edit-text", "f-tool-pencil"}) {
        Run({std::string("command ") + tool, "type Paul Berger", "key Tab", "key Esc", "key Esc"});
        EXPECT_EQ(Value(u"buyer.name"), "Ann") << tool;
        // Here the box has the keyboard when the tool is chosen. The blank in the typed name would
        // untick it if the keys still went there.
        Run({"page 1 click 30 20", std::string("command ") + tool, "type Paul Berger"});
        EXPECT_EQ(Value(u"gift"), "Yes") << tool;
        // Takes the tick away again as well, so that the click of the next round gives "Yes" once
        // more.
        Run({"key Tab", "key Shift+Tab", "key Space"});
        EXPECT_EQ(Value(u"gift"), "Off") << tool << ": Tab leads back to the box";
        // Puts the tool down and goes back to the name, so that each round starts as the first
        // did.
        Run({"key Esc", "key Esc", "command hand", "page 1 click 100 280", "key Enter"});
    }
    Run({"page 1 click 30 20"});
    // The pixels take in a margin around the box, where the frame of the keyboard is drawn.
    // Choosing a tool must remove it.
    const auto framed = PixelsOf(1, {15, 5, 45, 35}).colours;
    Run({"command f-view-marquee"});
    EXPECT_TRUE(PixelsOf(1, {15, 5, 45, 35}).colours != framed) << "the frame says where keys go";
}

TEST_F(Filling, RedoHasTheWordsThatEscapeGaveUp) {
    Open(OrderForm());
    Run({"page 1 click 100 60", "type many words", "key Esc"});
    EXPECT_EQ(Value(u"notes"), "");
    // Words given up with Esc leave the document unchanged, and yet redo can bring them back.
    EXPECT_FALSE(CanUndo() || IsDocumentDirty());
    Run({"key Ctrl+Y"});
    EXPECT_EQ(Value(u"notes"), "many words");
    // After the undo two more fields are left with Esc, one untouched and one a password. Neither
    // may replace the words that redo still holds.
    Run({Undo, "page 1 click 100 60", "key Esc", "page 1 click 100 190", "type secret", "key Esc", "key Ctrl+Y"});
    EXPECT_EQ(Value(u"notes") + Value(u"pin"), "many words") << "nothing typed, or a password, changes no history";
}

TEST_F(Filling, WhatIsTypedAfterEnterStillGoesIntoTheField) {
    // Enter commits but leaves the field ready: what follows is put behind "Ann", and its 2 is not
    // taken for a page number.
    Open(OrderForm());
    Run({"page 1 click 100 280", "type Ann", "key Enter", "type x 2 öre", "key Enter", "key Tab", "type 12",
         "key Enter"});
    EXPECT_EQ(Value(u"buyer.name") + '|' + Value(u"price"), "Annx 2 öre|12");
    EXPECT_EQ(CurrentPage(), 1);
    // F10 takes the keyboard to the ribbon, so Space must not open the field that had it before.
    Run({"key F10", "key Space", "key Esc"});
    EXPECT_EQ(EditedField(), 0) << "a key of the ribbon types nothing";
    Run({"key Esc", "type 2", "key Enter"});
    EXPECT_EQ(CurrentPage(), 2) << "Esc leaves the form";
    // Esc right after the click is enough as well, though nothing was typed.
    Run({"page 1 click 100 280", "key Esc", "type 2", "key Enter"});
    EXPECT_EQ(CurrentPage(), 2);
}

TEST_F(Filling, ScreenReadersHearOfEachField) {
    Open(OrderForm());
    std::vector<std::u16string> heard;
    // Asks for the name that the window with the keyboard would give to a screen reader.
    const auto hear = [&] { heard.push_back(desktop::testing::SpokenName(GetFocus())); };
    for (int i = 0; i < 9; ++i) {
        Run({"key Tab"});
        hear();
    }
    Run({"key Space"});
    hear();
    Run({"key Esc"});
    // Nine stops and then the same radio button once more: after Space its name also tells that it
    // is checked.
    EXPECT_EQ(heard, (std::vector<std::u16string>{u"buyer.name", u"price", u"count", u"pin", u"size", u"extras",
                                                  u"notes", u"gift", u"post, 0", u"post, 0, checked"}));
    // Once the field is left, the main window no longer speaks its name.
    EXPECT_EQ(desktop::testing::SpokenName(MainWindow()).find(u"post"), std::u16string::npos);
}

TEST_F(Filling, APasswordStaysInItsField) {
    // Two fields share the name, and just the first has 8192, the flag for a password. What is
    // typed there must not reach the file by way of the second.
    const std::string path = Open(FormOfRows({"/FT/Tx/Ff 8192/T(pin)", "/FT/Tx/T(pin)"}));
    Run({"page 1 click 100 280", "type secret", "key Tab", "key Ctrl+S"});
    EXPECT_EQ(TextOfPdf(path).find("secret"), std::string::npos);
    EXPECT_EQ(Judge({"mutool", "show", path, "grep"}).find("secret"), std::string::npos);
}

TEST_F(Filling, WhatIsTypedFastReachesItsField) {
    Open(OrderForm());
    Run({"key Tab"});
    // The Tabs are part of the string, so the letters behind each have to end up in the field that
    // it opens.
    desktop::testing::TypeAhead(u"Ann\t12\t3\t");
    EXPECT_EQ(Value(u"buyer.name") + '|' + Value(u"price") + '|' + Value(u"count"), "Ann|12|3");
}

TEST_F(Filling, TheWheelAndPageKeysLeaveADropDownAlone) {
    Open(OrderForm());
    const POINT field = Reader::Point(1, 100, 160);
    const auto wheel = [&] { return "wheel " + std::to_string(field.x) + " " + std::to_string(field.y) + " -120"; };
    // The low window leaves the page something to scroll. Typing L chooses an entry, whose stored
    // value is "l".
    Run({"size 800 420", "page 1 click 100 160", "type L", "key Enter"});
    ASSERT_EQ(Value(u"size"), "l");
    const int32_t before = ScrollY();
    // With the pointer over the field, a turn of the wheel has to move the page and not the
    // choice.
    Run({wheel(), "key PageDown"});
    EXPECT_GT(ScrollY(), before);
    EXPECT_EQ(Value(u"size"), "l");
    Run({"page 1 click 100 160", "key Esc", wheel(), "key PageDown",
         "key Esc"});  // its list is closed, the editor open
    EXPECT_EQ(Value(u"size"), "l");
}

TEST_F(Filling, WhatIsTypedIsTheValue) {
    // The flags 393216 make a drop-down that also takes typed text. Its entries start with digits
    // that the cases type, so a completion would show.
    const std::string count = "/FT/Ch/Ff 393216/Opt[(10)(20)(50)]/T(count)", click = "page 1 click 100 280";
    const std::string digits(28, '8');
    const struct {
        std::string field;
        std::vector<driver::Step> steps;
        const char* value;
    } cases[] = {
        {count, {click, "type 1", "key Tab"}, "1"},
        {count, {click, "type 1", "key Enter"}, "1"},
        {count, {click, "key Esc", "type 2", LeaveTyping}, "2"},
        {count + "/V(20)", {click, "key Ctrl+A", "type 25", "key Tab"}, "25"},
        {count + "/V(20)", {click, "key End", "key Backspace", "key Tab"}, "2"},
        {count + "/V(20)", {click, "key Ctrl+A", "key Delete", "type 7", "key Tab"}, "7"},
        {count, {click, "key Down", "key Down", "key Enter"}, "20"},
        {"/FT/Ch/Opt[(a)(b)]/T(list)", {"key Tab", "key Down", "key Enter"}, "a"},
        {Text("short", "", "/MaxLen 3"), {click, "type 😀😀", "key Enter"}, "😀"},
        {Text("lines", "", "/MaxLen 3/Ff 4096"), {click, "type 😀😀", "key Ctrl+Enter"}, "😀"},
        // As long as the box is between its edges, in one line or in the only one of several
        {Text("full", "", "/Ff 8388608"), {click, "type " + digits + "9", "key Tab"}, digits.c_str()},
        {Text("lines", "", "/Ff 8392704"), {click, "type " + digits + "9", "key Ctrl+Enter"}, digits.c_str()},
    };
    for (const auto& c : cases) {
        const std::string name = "case" + std::to_string(&c - cases) + ".pdf";
        // The second field gives Tab somewhere to go. The first is then read by its position, as
        // the names differ from case to case.
        Open(FormOfRows({c.field, Text("next")}), name);
        ASSERT_TRUE(Run(c.steps)) << name;
        const FormModel& model = *EnsureFormModel();
        EXPECT_EQ(base::EncodeUtf8(FieldValueText(model, model.fields.front())), c.value) << name;
    }
}

TEST_F(Filling, AResetThatIsUndoneBringsBackWhatWasBeingTyped) {
    Open(OrderForm());
    // The reset comes while the name is still in the editor. It is committed as a step of its own
    // first, or undoing the reset would bring back an empty field.
    Run({"page 1 click 100 280", "type Ann", "command f-form-reset"});
    EXPECT_EQ(Value(u"buyer.name"), "");
    Run({"key Ctrl+Z"});
    EXPECT_EQ(Value(u"buyer.name"), "Ann");
}

TEST_F(Filling, AClickCountsWhereItLands) {
    Open(OrderForm());
    // The click lands behind the 2 that the field holds, also at double zoom, so the 9 makes 29
    // and not 92.
    Run({[] { SetZoom(2); }, "page 1 click 100 220", "type 9", "key Enter"});
    EXPECT_EQ(Value(u"count"), "29") << "behind the text that was there";
    // Two heights in the same list: each click chooses the entry that lies under it.
    const std::pair<const char*, const char*> rows[] = {{"page 1 click 60 130", "a"}, {"page 1 click 60 107", "c"}};
    for (const auto& [click, chosen] : rows) {
        Run({click, "key Enter"});
        EXPECT_EQ(Value(u"extras"), chosen);
    }
}

TEST_F(Filling, AFieldInsideAFrameOrUnderAHighlightIsFilled) {
    Open(OrderForm());
    // Puts a comment on page 1 as one undoable edit. The page has to be opened for it and closed
    // after it.
    const auto comment = [](const auto& make) {
        EditScope scope(u"Comment", 1);
        tavro::EditPage(ActiveDocument(), 1);
        make(ActiveDocument());
        tavro::pdfCloseOpenPage(ActiveDocument());
    };
    Run({[&] {
             comment([](tavro::Handle doc) {
                 // The frame runs around the price from y 235 to 265, and the highlight covers the
                 // count. Clicks inside both must still reach the fields.
                 tavro::pdfSquareAnnot(doc, 10, 235, 180, 30, 1, tavro::kNoColor, 0, 0, u"", u"", u"");
                 tavro::HighlightAnnot(doc, tavro::kTypeHighlight, 10, 205, 180, 30, 0xFFFF, u"", u"", u"");
             });
         },
         "page 1 click 100 250", "type 7", "page 1 click 100 220", "key Ctrl+A", "type 2", "key Enter"});
    EXPECT_EQ(Value(u"price") + Value(u"count"), "72");
    // With the frame selected, its panel closes at the next press and the pages move.
    Run({"page 1 click 100 265", "page 1 click 100 250", "key Ctrl+A", "type 8", "key Enter"});
    EXPECT_EQ(Value(u"price"), "8");
    Run({"page 1 click 100 265", "key Delete"});
    EXPECT_EQ(tavro::pdfGetPageAnnots(ActiveDocument(), 1).size(), 11u) << "the frame is picked at its line";
}

TEST_F(Filling, ATotalWhosePageOfNumbersIsGoneStays) {
    Open(OrderForm());
    Run({"page 1 click 100 250", "type 7", "key Enter"});
    ASSERT_EQ(Value(u"total"), "14");
    // The former second page is now the first. Committing the name would calculate the total anew,
    // but its price and count went with the deleted page, so 14 stays.
    Run({[] {
             const EditScope scope(u"Delete");
             tavro::pdfDeletePage(ActiveDocument(), 1);
         },
         "page 1 click 110 205", "type A", "key Enter"});
    EXPECT_EQ(Value(u"buyer.name") + Value(u"total"), "A14");
}

// Paper doesn't scroll.
TEST_F(Filling, SaysBesideATotalThatThePageHasNoRoomForIt) {
    // The total is as many letters as the count says, which makes its length easy to choose.
    Open(FormOfRows(
        {Text("count"), Text("total", Script("C", "event.value = 'x'.repeat(getField('count').value)"), "/Ff 1")}));
    // The strip just under the total, where nothing is drawn as long as its text fits.
    const auto below = [] { return PixelsOf(1, {20, 200, 180, 235}).colours; };
    Run({"page 1 click 100 280", "type 20", "key Enter"});
    const auto nothing = below();
    Run({"page 1 click 100 280", "key Ctrl+A", "type 60", "key Enter"});
    // 20 letters fit and 60 do not, so something now appears in the strip. The value itself keeps
    // all 60.
    EXPECT_FALSE(below() == nothing);
    EXPECT_EQ(Value(u"total").size(), 60u);
}

TEST_F(Filling, ADeletedPageLeavesTotalsAsTheyAreUntilTheNextAnswer) {
    const auto text = [](const std::string& name, const std::string& more = "") {
        return "<</Subtype/Widget/F 4/FT/Tx/T(" + name + ")/V(20)/Rect[20 270 180 290]" + more + ">>";
    };
    // One term stands on page 1 with the sum, the other on page 2, and page 3 has no field.
    // Deleting page 3 therefore needs no warning about calculated fields.
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[6 0 R 7 0 R 8 0 R]/CO[8 0 R]>>>>",
                   "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]/MediaBox[0 0 300 300]>>",
                   "<</Type/Page/Parent 2 0 R/Annots[6 0 R 8 0 R]>>", "<</Type/Page/Parent 2 0 R/Annots[7 0 R]>>",
                   "<</Type/Page/Parent 2 0 R>>", text("a"), text("b"),
                   "<</Subtype/Widget/F 4/FT/Tx/T(sum)/V(40)/Rect[20 20 180 40]/AA<<" +
                       Script("C", "AFSimple_Calculate('SUM', 'a, b')") + ">>>>"}));
    EXPECT_FALSE(AreCalculatedElsewhere({3}));
    Run({"command f-pages-delete", "set Pages = 2", "press Delete",
         "expect Calculated fields on other pages will keep what they say.", "press Yes"});
    // Deleting the page does not calculate: 20 + 20 stays. The next commit does, and with the
    // second term gone the sum is 5.
    EXPECT_EQ(Value(u"sum"), "40");
    Run({"page 1 click 100 280", "key Ctrl+A", "type 5", "key Enter"});
    EXPECT_EQ(Value(u"sum"), "5");
}

TEST_F(Filling, WhatIsPastedIntoOneLineBecomesOne) {
    Open(FormOfRows({Text("zip", "", "/MaxLen 5"), Text("street")}));
    // The break at the end must not count against the limit of five characters, nor stay in the
    // value.
    CopyText(u"12345\r\n");
    Run({"page 1 click 100 280", "key Ctrl+V", "key Tab"});
    // A break inside becomes a blank, and the one at the end goes.
    CopyText(u"Main St 5\nGraz\n");
    Run({"key Ctrl+V", "key Enter"});
    EXPECT_EQ(Value(u"zip") + "|" + Value(u"street"), "12345|Main St 5 Graz");
}

// One office program writes its forms so.
TEST_F(Filling, ABoxIsTickedThatNamesItsOnlyLookWrongly) {
    // The box has the looks "on" and "Off", while its value and state are whatever the caller
    // passes.
    const auto form = [](const std::string& state) {
        return SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
                         "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 300 300]>>",
                         "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                         "<</Subtype/Widget/F 4/FT/Btn/T(call)/Rect[20 20 40 40]/V/" + state + "/AS/" + state +
                             "/AP<</N<</on 5 0 R/Off 6 0 R>>>>>>",
                         PdfStreamText("0 0 20 20 re f", "/Subtype/Form/BBox[0 0 20 20]"),
                         PdfStreamText("", "/Subtype/Form/BBox[0 0 20 20]")});
    };
    // "Yes" has no look of its own, so the box counts as ticked with the one that there is, and a
    // click takes the tick away. "Off" must not be taken for it.
    Open(form("Yes"));
    EXPECT_EQ(Value(u"call"), "on");
    const uint32_t ticked = PixelAt(1, 30, 30);
    Run({"page 1 click 30 30", "key Esc"});
    EXPECT_EQ(Value(u"call"), "Off");
    EXPECT_NE(PixelAt(1, 30, 30), ticked);
    Open(form("Off"), "off.pdf");
    EXPECT_EQ(Value(u"call"), "Off");
}

TEST_F(Filling, IsUndoneOnEveryPageThatItTouched) {
    const tavro::Rect total{100, 100, 260, 120};
    Open(OrderForm());
    // A click beside the fields first, so that both pictures are taken with page 1 shown.
    Run({"page 1 click 250 250"});
    const auto before = PixelsOf(2, total).colours;
    Run({"page 1 click 100 250", "type 7", "key Enter"});
    const auto after = PixelsOf(2, total).colours;
    EXPECT_FALSE(after == before);
    // One undo takes back the price and the total that followed from it on the other page.
    Run({"key Ctrl+Z"});
    EXPECT_TRUE(PixelsOf(2, total).colours == before);
    EXPECT_EQ(Value(u"price") + Value(u"total"), "");
    Run({"key Ctrl+Y"});
    EXPECT_TRUE(PixelsOf(2, total).colours == after);

    // The reset goes back to default values: count 1, no button, total 0. Undo restores the three
    // at once, where "2014" is 2, "0" and 14.
    Run({"page 1 click 70 20", "command f-form-reset"});
    EXPECT_EQ(Value(u"count") + Value(u"post") + Value(u"total"), "1Off0");
    Run({"key Ctrl+Z"});
    EXPECT_EQ(Value(u"count") + Value(u"post") + Value(u"total"), "2014");
}

TEST_F(Filling, ChangesNothingUntilSomethingIsCommitted) {
    Open(OrderForm());
    // None of these is a change: the 2 that was there typed again, a 9 given up with Esc, a list
    // opened and closed, and a click on a field that cannot be edited.
    Run({"page 1 click 100 220", "key Ctrl+A", "type 2", "key Tab", "page 1 click 100 250", "type 9", "key Esc",
         "page 1 click 100 160", "key Esc", "page 2 click 150 110"});
    EXPECT_EQ(EditedField(), 0) << "the total is read-only";
    EXPECT_FALSE(IsDocumentDirty() || CanUndo());
}

TEST_F(Filling, KeepsARefusedValueForCorrection) {
    Open(OrderForm());
    Run({"page 1 click 100 250", "type x", "key Enter", "expect This field takes a number.", "press OK"});
    reader->WaitForFocus();
    // Opening the same file anew keeps the refused text in its editor, still marked as changed.
    EXPECT_TRUE(ReopenActive(ActivePath()) && IsFieldEditorChanged()) << "as before a signature";
    Run({"key Ctrl+A", "type 9000", "page 1 click 30 20", "expect from 0 to 5000", "press OK"});
    reader->WaitForFocus();
    EXPECT_FALSE(IsDocumentDirty());
    // One digit less makes 900, which is in the range. The total is 2 * 900 without the 5 for the
    // gift: the click that brought up the message did not also tick the box.
    Run({"key End", "key Backspace", "key Enter"});
    EXPECT_EQ(Value(u"total"), "1800");
}

TEST_F(Filling, ARefusedValueKeepsTheKeyboardWhateverToolIsSetDown) {
    Open(OrderForm());
    const auto annotations = [] { return tavro::pdfGetPageAnnots(ActiveDocument(), 1).size(); };
    const size_t before = annotations();
    for (const char* tool : {"typewriter", "callout", "note"}) {
        // The tool is chosen while the refused value is open, and the drag elsewhere on the page
        // is what tries to leave it. The message must come, and no comment may be made.
        Run({"page 1 click 100 250", "key Ctrl+A", "type 9000", std::string("command f-tool-") + tool,
             "page 1 drag 210 60 280 30", "expect from 0 to 5000", "press OK"});
        reader->WaitForFocus();
        // The keyboard is still with the field after the message, so that saving is refused for
        // the same reason and Backspace can then correct the value.
        Run({"key Ctrl+S", "expect from 0 to 5000", "press OK"});
        reader->WaitForFocus();
        Run({"key End", "key Backspace", "key Enter", "key Esc", "key Esc", "command hand"});
        EXPECT_EQ(Value(u"price"), "900") << tool;
        EXPECT_EQ(annotations(), before) << tool;
    }
}

TEST_F(Filling, APressThatOpensADialogEndsTheField) {
    Open(OrderForm());
    // The press commits and closes the field before the dialog opens, and cancelling that does not
    // open it again.
    Run({"page 1 click 100 250", "command f-tool-file-attach", "page 1 click 210 60", "press Cancel"});
    EXPECT_EQ(EditedField(), 0);
}

TEST_F(Filling, ARefusedValueStopsWhatWouldGoOnWithoutIt) {
    const std::u16string third = Write("third.pdf", ThreePages());
    Open(ThreePages(), "other.pdf");
    Open(OrderForm());
    // The tick is a committed step, so undo would have something to take back if the refused value
    // did not stop it.
    Run({"page 1 click 30 20", "page 1 click 100 250", "type 9000"});
    const uint64_t document = DocumentSerial();
    // Commands that save, close, print, export, import or change the document, and closing the
    // window: all of them have to wait for the value.
    const std::vector<driver::Step> attempts = {"command f-file-save",
                                                "command save-as",
                                                "command close",
                                                "command f-edit-undo",
                                                "command f-form-import",
                                                "command print",
                                                "command f-export-excel 2",
                                                "command f-comments-import",
                                                "command f-pages-rotate",
                                                "command f-edit-text",
                                                "close"};
    for (const driver::Step& attempt : attempts) {
        ASSERT_TRUE(Run({attempt, "expect from 0 to 5000", "press OK"})) << &attempt - attempts.data();
        reader->WaitForFocus();
        // The same document is open with its editor, and the tick is still there, so the attempt
        // had no effect.
        ASSERT_TRUE(DocumentSerial() == document && EditedField() && Value(u"gift") == "Yes")
            << &attempt - attempts.data();
    }
    Run({"key End", "key Backspace", "command f-file-save"});
    // With 900 the save goes through: 2 * 900 + 5 = 1805.
    EXPECT_NE(TextOfPdf(Path("document.pdf")).find("$1,805.00"), std::string::npos);
}

TEST_F(Filling, ARefusedValueWaitsInItsTab) {
    const std::u16string third = Write("third.pdf", ThreePages());
    Open(ThreePages(), "other.pdf");
    Open(OrderForm());
    // Left puts the caret before the last 0, which shows at the end whether its place is kept,
    // too.
    Run({"page 1 click 100 250", "type 9000", "key Left"});
    // Another tab, and another file, may be opened without a correction. The value waits, changed
    // and uncommitted, until its tab is active again.
    const std::vector<driver::Step> ways = {[] { ActivateTab(0); }, [&] { OpenDocument(third); }};
    for (const driver::Step& away : ways) {
        ASSERT_TRUE(Run({away}));
        ASSERT_FALSE(EditedField());
        Run({[] { ActivateTab(1); }});
        ASSERT_TRUE(EditedField() && IsFieldEditorChanged());
    }
    // Closing the window is different: it brings the tab with the refused value to the front and
    // asks there.
    Run({[] { ActivateTab(0); }, "close", "expect from 0 to 5000", "press OK"});
    EXPECT_EQ(ActiveTab(), 1) << "nothing that was typed goes with the window";
    reader->WaitForFocus();
    // Delete takes the 0 behind the caret. Had the caret come back at the end, 9000 would have
    // stayed and been refused.
    Run({"key Delete", "key Enter"});
    EXPECT_EQ(Value(u"price"), "900");
}

TEST_F(Filling, HalfADateIsTypedOnAfterASaveOrAnotherTab) {
    Open(ThreePages(), "other.pdf");
    Open(FormOfRows(
        {Text("day", Script("K", "AFDate_KeystrokeEx('dd.mm.yyyy')") + Script("F", "AFDate_FormatEx('dd.mm.yyyy')"))}));
    // "24.12" is just part of a date in the format of the field. After a save or a change of tabs
    // the editor no longer counts as changed, but the next letters must still go behind what was
    // typed.
    const auto typesOnAfter = [](const driver::Step& away) {
        Run({"page 1 click 100 280", "key Ctrl+A", "type 24.12", away});
        EXPECT_FALSE(IsFieldEditorChanged());
        Run({"type .2019", "key Enter"});
        EXPECT_EQ(Value(u"day"), "24.12.2019");
    };
    typesOnAfter("key Ctrl+S");
    typesOnAfter([] { ActivateTab(0), ActivateTab(1); });
    // A password makes the next save take the way on which the document is read again.
    Run({"command f-protect-password", "set #204 = on", "set #205 = pw", "set #206 = pw", "press Apply on Save",
         "press OK"});
    typesOnAfter("key Ctrl+S");  // which opens the file anew
}

TEST_F(Filling, UndoTakesBackTheFirstValueWhileItIsTyped) {
    Open(OrderForm());
    // With no earlier value, undo closes the editor and leaves no step behind. Redo then commits
    // the 900 that was typed, and the total follows.
    ASSERT_TRUE(Run({"page 1 click 100 250", "type 900", "command f-edit-undo"}));
    EXPECT_TRUE(!EditedField() && !CanUndo());
    EXPECT_NE(Value(u"total"), "1800");
    Run({"command f-edit-redo"});
    EXPECT_EQ(Value(u"total"), "1800");
    // 40 is committed, the 9 makes 409, and undo takes back just the 9. The 7 is then put behind
    // 40.
    Run({"page 1 click 100 250", "key Ctrl+A", "type 40", "key Enter", "type 9", "command f-edit-undo", "type 7",
         "key Enter"});
    EXPECT_EQ(Value(u"price"), "407") << "the next letters go there, too";
    // The editor holds a change of its own, so Ctrl+Z ends with 407 there and the committed step
    // stays.
    Run({"page 1 click 100 250", "key Ctrl+A", "type 8", "key Ctrl+Z"});
    ASSERT_TRUE(EditedField());
    Run({"key Enter"});
    EXPECT_EQ(Value(u"price"), "407") << "what is being typed comes first";
    Run({"page 1 click 100 250", "key Ctrl+Z"});
    EXPECT_EQ(Value(u"price"), "40") << "then what was typed before";
    // After a save Ctrl+Z leaves the 40 alone, and the 5 is put behind it.
    Run({"page 1 click 100 250", "key Ctrl+S", "key Ctrl+Z", "type 5", "key Enter"});
    EXPECT_EQ(Value(u"price"), "405") << "there was nothing to undo";
}

TEST_F(Filling, LeavesTheMouseToAToolThatBeginsOnAField) {
    Open(OrderForm());
    // Both drags begin on a field, the first on the box and the second on the name. They must go
    // to the tool, without a tick or an open editor.
    Run({"command f-view-marquee", "command f-home-snapshot", "page 1 drag 30 20 90 60", "expect has been copied",
         "press OK", "command f-sign-place", "page 1 drag 100 280 200 240", "expect Appearance", "press Cancel"});
    EXPECT_FALSE(IsDocumentDirty());
}

TEST_F(Filling, ReachesBothPagesOfASpread) {
    Open(OrderForm());
    Run({"command f-view-facing", "page 2 click 110 205", "type A", "page 1 click 30 20"});
    EXPECT_EQ(Value(u"buyer.name") + Value(u"gift"), "AYes");
}

TEST_F(Filling, LosesNoValueToAScriptThatFails) {
    // The first script fails at each key, yet the 3 is taken, and the second script still runs and
    // writes into the notes. Its quotation mark tests that the value reaches it whole.
    Open(OrderForm(Script("K", "missing()") + Script("V", "getField('notes').value = 'seen \"' + event.value")));
    Run({"page 1 click 100 250", "type 3", "key Enter"});
    EXPECT_EQ(Value(u"total") + Value(u"notes"), "6seen \"3");

    // This one asks for memory without end. It is stopped with a message, and the 4 is kept as
    // typed.
    Open(OrderForm(Script("V", "var all = []; for (;;) all.push('x'.repeat(1e6))")), "greedy.pdf");
    Run({"page 1 click 100 250", "type 4", "key Enter", "expect was stopped", "press OK"});
    EXPECT_EQ(Value(u"price"), "4");
}

TEST_F(Filling, FindsFieldsOnTurnedPagesAndFollowsThePagesAround) {
    Open(OrderForm());
    RotateView(90);
    Run({"page 2 click 110 205", "type A"});
    Open(ThreePages(), "other.pdf");
    // Resetting needs a form in the active document, while the highlight can be switched without
    // one.
    EXPECT_FALSE(IsEnabled("f-form-reset"));
    EXPECT_TRUE(IsEnabled("f-form-highlight-fields"));
    Run({"key Ctrl+Tab"});
    EXPECT_EQ(Value(u"buyer.name"), "A");

    {
        // The second page goes to the front, so the box of the first is now to be found on page 2
        // at the same place.
        const EditScope scope(u"Move Page");
        tavro::pdfMovePage(ActiveDocument(), 2, 1);
    }
    Run({"page 2 click 30 20"});
    EXPECT_EQ(Value(u"gift"), "Yes");
}

TEST(FormModel, DoesNotMultiplyWhatFieldsShare) {
    constexpr size_t kFields = 2000;
    std::string widgets;
    // Every widget points to the same string of 4 MiB. Copied for each of the 2000, it would take
    // almost 8 GiB, so just a few of them may become fields.
    for (size_t i = 0; i < kFields; ++i) widgets += "<</Subtype/Widget/FT/Tx/T(a)/V 4 0 R>>";
    const OpenedPdf file(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Annots[" + widgets + "]>>", "(" + std::string(4 << 20, 'x') + ")"}));
    const size_t count = ReadFormFields(file.document).fields.size();
    EXPECT_TRUE(count > 0 && count < 20) << count;
}

TEST_F(Filling, HighlightsTheFieldsUntilToldNotTo) {
    Open(OrderForm());
    Run({"page 1 click 250 250"});
    // A place in the price field against one beside it on the blank page.
    EXPECT_NE(PixelAt(1, 150, 250), PixelAt(1, 250, 250));
    // The total on page 2 cannot be filled in and looks like the paper around it.
    EXPECT_EQ(PixelAt(2, 200, 110), PixelAt(2, 200, 150));
    Run({"command f-form-highlight-fields"});
    // The choice has to outlast the program, so the form is opened again after a restart.
    Restart();
    Open(OrderForm());
    Run({"page 1 click 250 250"});
    EXPECT_EQ(PixelAt(1, 150, 250), PixelAt(1, 250, 250));
}

}  // namespace
}  // namespace rireriredor::forms
